import { Component, Fragment, type ReactNode } from "react";
import { AdministrationPageBody } from "../../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
  Figure,
  FigureGroup,
  Pill,
} from "../../../app/admin-pages/page-frame";
import { localEndpointKey } from "../../../app/connections/connection-endpoints";
import { type ConnectionDetails, errorText } from "../../../base";
import { Assets, Label } from "../../../controls";
import { isUnanswered } from "../../../main/documents/opening/offline-page";
import { ShellInterface, type ShellInterfaceSqlEditor } from "../../../messaging";
import { queryValues } from "../../../messaging/shell/query-records";
import {
  ageText,
  hostAndPort,
  type RowValue,
  type ServerValues,
  shownSections,
  uptimeText,
  variablesToKeep,
  versionText,
} from "./status-rows";
import "./server-status.css";

export interface ServerStatusProperties {
  backend: Pick<ShellInterfaceSqlEditor, "executeService">;
  connectionDetails: ConnectionDetails;
  runStatus: "running" | "offline";
  /** What was found at the address of a server that is down. */
  offlineProbeStatus?: string;
}

interface ServerStatusState {
  values: ServerValues;
  /** When the values of a server that is down were kept. */
  cachedAt?: number | string | Date;
  /** The server has not answered, although the session seemed to be there. */
  isUnreachable?: boolean;
  /** Why a server that can be reached tells nothing. */
  refusal?: string;
}

const nothing: ServerValues = { variables: new Map(), status: new Map(), plugins: new Map() };

/** Who the server is, what it has and how it stands. While it is down, as far as that was kept. */
export class ServerStatus extends Component<ServerStatusProperties, ServerStatusState> {
  override state: ServerStatusState = { values: nothing };

  private reading = new AbortController();

  override componentDidMount(): void {
    void this.read();
  }

  override componentDidUpdate({ backend, connectionDetails, runStatus }: ServerStatusProperties) {
    const { props } = this;
    const isOther = props.connectionDetails.id !== connectionDetails.id;
    if (isOther) this.setState({ values: nothing, cachedAt: undefined });
    if (isOther || props.backend !== backend || props.runStatus !== runStatus) void this.read();
  }

  override componentWillUnmount(): void {
    this.reading.abort();
  }

  override render(): ReactNode {
    const { offlineProbeStatus, runStatus } = this.props;
    const { isUnreachable, refusal, values } = this.state;
    const isRunning = runStatus === "running" && !isUnreachable;
    // Until it has told something, it must not look like a server that has nothing.
    const isKnown = values.variables.size > 0;
    return (
      <AdministrationPageFrame>
        <AdministrationPageHeading
          id="serverStatusOverview"
          icon={Assets.misc.ostraLogoIcon}
          heading="Server Status"
          subtitle={offlineProbeStatus}
          status={
            isRunning ? (
              isKnown && <Pill text="running" tone="positive" />
            ) : (
              <Pill text="offline" tone="warning" />
            )
          }
        >
          <FigureGroup caption="Host:Port">
            <Figure value={hostAndPort(values)} />
          </FigureGroup>
          <FigureGroup caption="Version">
            <Figure value={versionText(values)} />
          </FigureGroup>
          <FigureGroup caption="Uptime">
            <Figure value={uptimeText(values)} />
          </FigureGroup>
        </AdministrationPageHeading>
        <AdministrationPageBody>
          {!isRunning && this.renderBanner()}
          {refusal && <p className="pageNotice">{refusal}</p>}
          <div id="statusBoxHost">
            {shownSections(values, isRunning && isKnown).map(({ id, rows, title }) => (
              <section key={id} id={id} className="statusSection">
                <h2>{title}</h2>
                <dl className="detailRows">
                  {rows.map(({ label, value }) => (
                    <div key={label}>
                      <dt>{label}</dt>
                      <dd>{value && renderValue(value)}</dd>
                    </div>
                  ))}
                </dl>
              </section>
            ))}
          </div>
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }

  private renderBanner(): ReactNode {
    const age = ageText(this.state.cachedAt);
    return (
      <div className="offlineStrip" role="status">
        <b>Offline or unreachable server.</b> No live Ostra connection is available.
        <br />
        {age ? (
          <>
            Showing cached server status data from <b>{age}</b>.
          </>
        ) : (
          "Cached server status data is not available."
        )}
      </div>
    );
  }

  private async read(): Promise<void> {
    this.reading.abort();
    this.reading = new AbortController();
    const { signal } = this.reading;
    const isLive = this.props.runStatus === "running";
    try {
      await (isLive ? this.readServer(signal) : this.readCache(signal));
    } catch (error) {
      if (signal.aborted) return;
      console.error(error);
      // What has come so far stays.
      if (!isLive || this.state.values.variables.size > 0) return;
      if (!isUnanswered(error)) {
        this.setState({ refusal: errorText(error) });
        return;
      }
      this.setState({ isUnreachable: true });
      await this.readCache(signal).catch((problem) => console.error(problem));
    }
  }

  /** Each answer fills its part of the page at once. */
  private async readServer(signal: AbortSignal): Promise<void> {
    const { backend } = this.props;
    const take = (part: Partial<ServerValues>) => {
      signal.throwIfAborted();
      this.setState(({ values }) => ({
        values: { ...values, ...part },
        isUnreachable: false,
        refusal: undefined,
      }));
    };
    const variables = await queryValues(backend, "show variables");
    take({ variables });
    this.keep(variables);
    take({ status: await queryValues(backend, "show global status") });
    take({ plugins: await queryValues(backend, "show plugins") });
  }

  private async readCache(signal: AbortSignal): Promise<void> {
    const { connectionDetails } = this.props;
    const key = localEndpointKey(connectionDetails);
    this.setState({ values: nothing, cachedAt: undefined, refusal: undefined });
    if (!key) return;
    const kept = await ShellInterface.dbConnections.getServerStatusCache(connectionDetails.id, key);
    signal.throwIfAborted();
    if (!kept) return;
    const entries = (kept.sysvars ?? []) as Array<{ name: string; value: string }>;
    const variables = new Map(entries.map(({ name, value }) => [name, value]));
    this.setState({ values: { ...nothing, variables }, cachedAt: kept.updatedAt });
  }

  private keep(variables: ReadonlyMap<string, string>): void {
    const { connectionDetails } = this.props;
    const key = localEndpointKey(connectionDetails);
    if (!key) return;
    ShellInterface.dbConnections
      .updateServerStatusCache(connectionDetails.id, key, variablesToKeep(variables))
      .catch((error) => console.error(error));
  }
}

function renderValue({ state, stateText, text, warning }: RowValue): ReactNode {
  return (
    <>
      {state && <Pill text={stateText ?? state} tone={state === "on" ? "positive" : "neutral"} />}
      {text && <span>{text.split(/(?<=[/\\,])/).map(breakable)}</span>}
      {warning && <Label className="statusWarning" caption={warning} />}
    </>
  );
}

/** Paths and lists go on in the next line between two of their names. */
const breakable = (part: string, place: number): ReactNode => (
  <Fragment key={place}>
    {place > 0 && <wbr />}
    {part}
  </Fragment>
);
