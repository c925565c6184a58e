import type { ReactNode } from "react";
import {
  MigrationConnectivity,
  MigrationSubStepId,
  MigrationType,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { classNames } from "../../base";
import { Assets } from "../../controls";
import { findSubStep } from "../plan/step-tree";
import { type MigrationState, stepData } from "../state";
import { Accordion } from "../window/accordion";
import { redrawnFor } from "../window/redrawn-for";
import { AnimatedDashedArrow, type ArrowProperties } from "./animated-dashed-arrow";
import { HostCard, ResourceCard } from "./cards";
import "./migration-overview.css";

export interface MigrationOverviewProperties {
  /** Empty unless the source stays in use. */
  type: MigrationConnectivity;
  region: string;
  compartmentName: string;
  connectionCaption: string;
  sourceVersion: string;
  sourceIp: string;
  remoteIp?: string;
  jumpHostIp?: string;
  vantorName: string;
  vantorVersion?: string;
  exportInProgress: boolean;
  importInProgress: boolean;
  replicationInProgress: boolean;
}

/** The diagram of the window's migration as far as it is known. */
export const Overview = redrawnFor(
  ({ backendState, databaseSource, formGroupValues, planStepData, summaryInfo, tiles }) => [
    backendState,
    databaseSource,
    formGroupValues.type,
    formGroupValues.connectivity,
    planStepData,
    summaryInfo,
    tiles,
  ],
  KnownOverview,
);

function KnownOverview({ state }: { state: MigrationState }): ReactNode {
  const { databaseSource, formGroupValues, planStepData, summaryInfo: summary, tiles } = state;
  const { host, port } = databaseSource;
  const { serverInfo } = stepData(state, MigrationSubStepId.SOURCE_SELECTION) ?? {};
  const isRunning = (id: MigrationSubStepId) =>
    findSubStep(tiles, id)?.workStage?.status === MigrationWorkStatus.IN_PROGRESS;
  return (
    <MigrationOverview
      type={
        formGroupValues.type === MigrationType.HOT
          ? ((formGroupValues.connectivity ?? "") as MigrationConnectivity)
          : MigrationConnectivity.NOT_SET
      }
      region={summary.region ?? ""}
      compartmentName={lastName(planStepData.compartmentPath)}
      connectionCaption={databaseSource.name}
      // The work tells of its source only once it has begun.
      sourceVersion={summary.sourceVersion ?? serverInfo?.version ?? ""}
      sourceIp={`${summary.sourceHost ?? host}:${summary.sourcePort ?? port}`}
      remoteIp={summary.dbSystemIP}
      jumpHostIp={summary.jumpHostPublicIP}
      vantorName={summary.dbSystemName ?? ""}
      vantorVersion={summary.dbSystemVersion}
      exportInProgress={isRunning(MigrationSubStepId.DUMP)}
      importInProgress={isRunning(MigrationSubStepId.LOAD)}
      replicationInProgress={
        isRunning(MigrationSubStepId.CREATE_CHANNEL) ||
        isRunning(MigrationSubStepId.MONITOR_CHANNEL)
      }
    />
  );
}

/** The path comes with markup, whose own slashes don't count. */
function lastName(compartmentPath = ""): string {
  const { body } = new DOMParser().parseFromString(compartmentPath, "text/html");
  return body.textContent.split("/").at(-1)?.trim() ?? "";
}

export function MigrationOverview(properties: MigrationOverviewProperties): ReactNode {
  return (
    <aside className="overview">
      <Accordion
        id="migration-overview"
        sections={[
          {
            key: "overview",
            caption: "Overview",
            content: <Diagram {...properties} />,
            expanded: true,
          },
        ]}
      />
    </aside>
  );
}

const { backward, forward } = {
  backward: { animateDirection: "backward" },
  forward: { animateDirection: "forward" },
} as const;

function Diagram(properties: MigrationOverviewProperties): ReactNode {
  const { compartmentName, connectionCaption, region, sourceIp, sourceVersion } = properties;
  const { jumpHostIp, remoteIp } = properties;
  const { exportInProgress, importInProgress, replicationInProgress, type } = properties;
  const { vantorName, vantorVersion = "" } = properties;
  const pictures = Assets.nimbraArchitecture;
  const isDirect = type === MigrationConnectivity.SITE_TO_SITE;
  const grey = "#767676";
  return (
    <div className="databaseDiagram">
      <div className="location cloud">
        <h3>Nimbra {region}</h3>
        <p>Compartment: {compartmentName}</p>
        <div className="row">
          <ResourceCard icon={pictures.bucketIcon} title="Object Storage" />
          <div className="column">
            <HostCard
              className="production"
              icon={pictures.ostraDbSystemIcon}
              title={vantorName || "TBD"}
              version={`Ostra Vantor ${vantorVersion}`}
              address={remoteIp || "..."}
            />
            <HostCard
              icon={pictures.computeIcon}
              title="Jump Host"
              version=""
              address={jumpHostIp || "..."}
            />
          </div>
          <Arrow
            {...{ x1: 110, y1: 102, x2: 110, y2: 78, color: "#49688cff", ...backward }}
            moves={importInProgress}
          />
          <Arrow
            {...{ x1: 90, y1: 135, x2: 52, y2: 135, color: grey, ...forward }}
            moves={importInProgress}
          />
          <Arrow
            {...{ x1: 46, y1: 260, x2: 100, y2: 166, color: "#498c68ff", ...backward }}
            moves={importInProgress}
          />
          <Arrow
            {...{ x1: 32, y1: 254, x2: 32, y2: 165, color: grey, ...backward }}
            moves={exportInProgress}
          />
          {type && (
            <Arrow
              {...{ y1: 76, y2: 246, color: grey, ...backward }}
              {...(isDirect ? { x1: 290, x2: 290, curve: -50 } : { x1: 260, x2: 260, curve: -1 })}
              moves={replicationInProgress}
            />
          )}
        </div>
      </div>
      {type && <Connectivity isDirect={isDirect} moves={replicationInProgress} />}
      <div className="location premises">
        <h3>On Premises</h3>
        <div className="row">
          <ResourceCard icon={Assets.modules.moduleShellIcon} title="Migration Assistant" />
          <HostCard
            className="source"
            icon={pictures.databaseIcon}
            title={connectionCaption}
            version={`Ostra ${sourceVersion}`}
            address={sourceIp || "..."}
          />
          <Arrow
            {...{ x1: 52, y1: 35, x2: 88, y2: 35, color: "#49688cff", ...forward }}
            moves={exportInProgress}
          />
        </div>
      </div>
    </div>
  );
}

/** How the target reaches the source. */
function Connectivity({ isDirect, moves }: { isDirect: boolean; moves: boolean }): ReactNode {
  const { encryptionIcon, siteToSiteVPNIcon } = Assets.nimbraArchitecture;
  const arrow = { x1: 159, x2: 159, arrowSize: 6, strokeWidth: 1, color: "#312D2A", ...backward };
  return (
    <div className="connectivity">
      <Arrow {...arrow} y1={12} y2={2} moves={moves} />
      <ResourceCard
        icon={isDirect ? siteToSiteVPNIcon : encryptionIcon}
        title={isDirect ? "Site-to-Site VPN" : "SSH tunnel"}
        width={14}
        height={14}
      />
      <Arrow {...arrow} y1={38} y2={53} moves={moves} />
    </div>
  );
}

/** Its dots move while the work goes on that it stands for. */
function Arrow({ moves, ...arrow }: ArrowProperties & { moves: boolean }): ReactNode {
  return (
    <AnimatedDashedArrow
      className={classNames("arrow", arrow.y1 === arrow.y2 && "level")}
      arrowSize={3}
      {...arrow}
      animated={moves}
      variant={moves ? "dotted" : "solid"}
    />
  );
}
