import type { ReactNode } from "react";
import {
  type MigrationPreview,
  MigrationSubStepId,
  MigrationType,
} from "../../../protocol/migration-records";
import { Icon, IconGlyph } from "../../controls";
import { stepData } from "../state";
import { Markup } from "../window/markup";
import type { SubStepViewProperties } from "../window-part";
import { plannedSteps } from "./planned-steps";
import "./preview.css";

/** What the migration will do and make, before it starts. */
export function PlanPreview({ state }: SubStepViewProperties): ReactNode {
  const preview = stepData(state, MigrationSubStepId.PREVIEW_PLAN);
  const { options } = preview ?? {};
  if (!options?.targetOstraOptions || !options.targetHostingOptions) {
    // What is missing, once the backend has been asked.
    const { errors = [] } = state.backendState[MigrationSubStepId.PREVIEW_PLAN] ?? {};
    return errors.map(({ message, title }) => <p key={message}>{`${message}. ${title}`}</p>);
  }
  return (
    <div className="explanation migration-plan">
      <p className="ready-notice">
        Your Ostra database migration to a new Halvex Cloud Ostra Vantor instance is ready to be
        executed. Click <strong>Start Migration Process</strong> to start.
      </p>
      <h3>Migration Plan</h3>
      <p>
        The following steps will be executed when you start. Exact execution order may differ as
        some steps are executed in parallel.
      </p>
      <ol>
        {plannedSteps(options).map((step) => (
          <li key={step}>{step}</li>
        ))}
      </ol>
      <div>
        The following Halvex Cloud resources will be created in region{" "}
        <strong>{options.region}</strong> and compartment{" "}
        <Markup className="compartment-path" text={state.planStepData.compartmentPath ?? ""} />:
      </div>
      <table className="migration-preview-table">
        <tbody>
          {previewRows(preview as MigrationPreview).map(([label, value], index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows have a fixed order.
            <tr key={index}>
              {value === undefined ? (
                <th colSpan={2}>{label}</th>
              ) : (
                <>
                  <td>{label}</td>
                  <td>{value}</td>
                </>
              )}
            </tr>
          ))}
        </tbody>
      </table>
      <p className="footnote">
        * Temporary resources necessary for the migration. May be deleted afterwards.
      </p>
    </div>
  );
}

/** Titles have no value. */
type PreviewRow = [label: ReactNode, value?: ReactNode];

function previewRows(preview: MigrationPreview): PreviewRow[] {
  const { channelInfo, computeResolutionNotice, options } = preview;
  const { migrationType, targetHostingOptions: hosting, targetOstraOptions: database } = options;
  const star = <sup>*</sup>;
  const rows: PreviewRow[] = [
    ["DB System"],
    ["Name", database.name],
    ["Shape", database.shapeName],
    ["Initial Storage Size", `${database.storageSizeGB} GB`],
    ["Auto-Expand Storage", enabled(database.autoExpandStorage)],
    ["Ostra Version", database.ostraVersion],
    [
      database.ostraVersion.startsWith("8.0") ? "Vantor" : "Vantor (with TarnPool)",
      enabled(database.enableVantor),
    ],
  ];
  if (database.enableVantor) {
    const { vantorClusterSize, vantorShapeName } = database;
    rows.push(["", `Shape: ${vantorShapeName}, Nodes: ${vantorClusterSize}`]);
  }
  rows.push(["High Availability", enabled(database.enableHA)]);
  if (migrationType === MigrationType.HOT && channelInfo) {
    const { replicateIgnoreDb, replicateIgnoreTable, replicateWildIgnoreTable } = channelInfo;
    rows.push(
      [<>Inbound Replication Channel{star}</>],
      ["Replication User", channelInfo.sourceUser],
      ["Ignored Schemas", nameList(replicateIgnoreDb)],
      ["Ignored Tables", nameList([...replicateIgnoreTable, ...replicateWildIgnoreTable])],
    );
  }
  rows.push(
    [<>Compute Instance (jump host){star}</>],
    [
      "Name",
      <>
        {hosting.computeName}
        {hosting.computeId
          ? " (reusing existing compute)"
          : computeResolutionNotice && (
              <>
                {"\u00a0"}
                <Icon
                  src={IconGlyph.Info}
                  className="notice"
                  data-tooltip={computeResolutionNotice}
                />
              </>
            )}
      </>,
    ],
    ["Shape", hosting.shapeName],
    ["CPUs", hosting.cpuCount],
    ["Memory", `${hosting.memorySizeGB} GB`],
    [<>Object Storage{star}</>],
    ["Bucket", hosting.bucketName],
  );
  // A value that is not set makes no title.
  return rows.map((row) => (row.length === 1 ? row : [row[0], row[1] ?? ""]));
}

function enabled(value: boolean): string {
  return value ? "Enabled" : "Disabled";
}

function nameList(names: readonly string[]): ReactNode {
  return names.length > 0 ? <code>{names.join(", ")}</code> : "-";
}
