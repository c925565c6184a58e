import { Component, createRef, type ReactNode } from "react";
import { errorText, HelpLinkList, isDesktopHost, isEmbedded, ui } from "../../base";
import {
  Assets,
  Button,
  Container,
  ContentAlignment,
  ContentWrap,
  Dialog,
  Divider,
  Grid,
  GridCell,
  helpLinks,
  Label,
  Orientation,
} from "../../controls";
import { type BackendInformation, requisitions, ShellInterface } from "../../messaging";
import { buildId, releaseNumber } from "./release";
import "./about-box.css";

export interface AboutBoxProperties {
  /** The product's name in the copied text. */
  title?: string;
  additionalInfo?: Array<readonly [label: string, value: string]>;
  showLinks?: boolean;
  onClose(): void;
}

/** Tells the versions of the application and its backend, to read and to copy. */
export class AboutBox extends Component<AboutBoxProperties, { data?: BackendInformation }> {
  override state: { data?: BackendInformation } = {};

  private readonly dialogRef = createRef<Dialog>();

  override componentDidMount(): void {
    ShellInterface.core.backendInformation.then(
      (data) => this.setState({ data }),
      (error) => void ui.showErrorMessage(`Backend Error: ${errorText(error)}`),
    );
  }

  show(): void {
    this.dialogRef.current?.open();
  }

  copyVersionInfo = (): Promise<void> =>
    requisitions.writeToClipboard(versionText(this.props.title, this.state.data));

  override render(): ReactNode {
    const { additionalInfo = [], onClose, showLinks = true } = this.props;

    return (
      <Dialog
        ref={this.dialogRef}
        caption="Ostra Davenloft"
        onClose={() => onClose()}
        content={
          <Container
            className="aboutBox"
            orientation={Orientation.TopDown}
            crossAlignment={ContentAlignment.Center}
          >
            <img id="pellinaLogo" src={Assets.modules.appIcon} alt="Ostra Davenloft" />
            <Container id="heading">
              <Label id="headingLabel" heading caption="Ostra Davenloft" />
            </Container>
            {showLinks && (
              <Container id="aboutBoxLinks" wrap={ContentWrap.Wrap}>
                <HelpLinkList helpUrlMap={helpLinks} />
              </Container>
            )}
            <Grid id="versionGrid" columns={["auto", "auto"]} rowGap={10} columnGap={12}>
              {this.renderVersions()}
            </Grid>
            {additionalInfo.length > 0 && (
              <Grid id="additionalInfoGrid" columns={5} rowGap={10} columnGap={12}>
                <Heading caption="Additional Product Information" columnSpan={5} />
                {additionalInfo.map(([label, value]) => (
                  <Row key={label} label={label} value={value} className="small" columnSpan={4} />
                ))}
              </Grid>
            )}
            <Button id="copyVersionInfo" caption="Copy" onClick={this.copyVersionInfo} />
          </Container>
        }
      />
    );
  }

  private renderVersions(): ReactNode {
    const { data } = this.state;
    if (!data) return null;
    return (
      <>
        <Row
          label="Version:"
          value={
            <span>
              {releaseNumber} <span className="buildHash">({buildId})</span>
            </span>
          }
        />
        <Heading caption="Build Information" columnSpan={2} />
        {buildRows(data).map(([label, , value]) => (
          <Row key={label} label={`${label}:`} value={value} className="shellBuildInfo" />
        ))}
      </>
    );
  }
}

function Heading(properties: { caption: string; columnSpan: number }): ReactNode {
  const { caption, columnSpan } = properties;
  return (
    <>
      <GridCell className="heading" columnSpan={columnSpan}>
        <Label caption={caption} />
      </GridCell>
      <GridCell columnSpan={columnSpan}>
        <Divider thickness={1} />
      </GridCell>
    </>
  );
}

function Row(properties: {
  label: string;
  value: ReactNode;
  className?: string;
  columnSpan?: number;
}): ReactNode {
  const { className = "", columnSpan, label, value } = properties;
  return (
    <>
      <GridCell className={`left title ${className}`}>{label}</GridCell>
      <GridCell className={`right selectable ${className}`} columnSpan={columnSpan}>
        {value}
      </GridCell>
    </>
  );
}

/** What the box calls each fact, what the copied text calls it, and the fact. */
function buildRows(
  data: BackendInformation,
): Array<[label: string, copied: string, value: string]> {
  const { architecture, major, minor, patch, platform, serverDistribution } = data;
  const { serverMajor, serverMinor, serverPatch } = data;
  return [
    ["Powered by Ostra Shell", "Ostra Shell Version", `${major}.${minor}.${patch}`],
    ["Platform/Architecture", "Platform/Architecture", `${platform}/${architecture}`],
    ["Distribution", "Ostra Distribution", serverDistribution],
    ["libostraclient", "libostraclient", `${serverMajor}.${serverMinor}.${serverPatch}`],
  ];
}

function versionText(title?: string, data?: BackendInformation): string {
  const product = title ?? (isDesktopHost() || isEmbedded() ? "Ostra Davenloft" : "Ostra Shell");
  const runtime = window.hostBridge?.desktopShellVersion;
  return [
    `${product} Version: ${releaseNumber}`,
    `Build: ${buildId}`,
    ...(runtime ? [`Desktop Shell Version: ${runtime}`] : []),
    ...(data ? buildRows(data).map(([, label, value]) => `${label}: ${value}`) : []),
  ].join("\n");
}
