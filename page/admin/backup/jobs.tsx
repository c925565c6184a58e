/*
 * Shows backup jobs: the columns of the job list, a text for what a job covers, and a panel for
 * the selected job with its start buttons. The panel keeps no state and starts nothing itself; it
 * reports clicks through its properties, and the owner says through mayStart and mayShowMenu what
 * is possible. hasDestination adds the one condition that depends on the job, and is exported so
 * that others can ask the same question.
 */
import type { ReactNode } from "react";
import type { BackupProfileEntry } from "../../../protocol/backup-records";
import { Button, type ColumnDefinition, cellElement, IconButton, IconGlyph } from "../../controls";
import { twoLines } from "./row-list";
import { parseBooleanText } from "./schedules";

export const jobColumns: readonly ColumnDefinition[] = [
  {
    title: "Profile",
    field: "label",
    minWidth: 120,
    formatter: (cell) => {
      const { label, type } = cell.getData() as BackupProfileEntry;
      return twoLines(cellElement("jobName ellipsis", label), type);
    },
  },
  ...(
    [
      ["latest", "Latest", 146],
      ["nextFull", "Next full", 146],
      ["nextIncremental", "Next incremental", 164],
    ] as const
  ).map(([field, title, width]) => ({
    field,
    title,
    width,
    // A missing time becomes an empty cell; String alone would print "null" or "undefined".
    formatter: (cell: { getValue(): unknown }) =>
      cellElement("ellipsis", String(cell.getValue() ?? "")),
  })),
];

/** What a job backs up. */
export function profileTypeText(profile: BackupProfileEntry | undefined): string {
  if (!profile) return "Unknown";
  // For a partial job with includeTables "a", excludeTables "b" and usingTts "1", the result is
  // "include a; exclude b; TTS". With both expressions empty and usingTts missing it is "selected
  // objects".
  if (!parseBooleanText(profile.partial)) return "Full instance";
  const { excludeTables, includeTables, usingTts = "0" } = profile;
  const filters = [
    includeTables && `include ${includeTables}`,
    excludeTables && `exclude ${excludeTables}`,
  ].filter(Boolean);
  // The parentheses matter: + binds tighter than ||, so without them the TTS suffix would be lost
  // whenever there are filters.
  return (filters.join("; ") || "selected objects") + (usingTts === "0" ? "" : "; TTS");
}

/** An incremental backup needs one that lies somewhere. */
export function hasDestination({ destination }: BackupProfileEntry): boolean {
  // The destination can also hold the display text "Not configured", which counts as none, just
  // like an empty or missing value.
  return Boolean(destination) && destination !== "Not configured";
}

interface JobInspectorProperties {
  job?: BackupProfileEntry;
  mayStart: boolean;
  mayShowMenu: boolean;
  onStart(mode: "full" | "incremental"): void;
  /**
   * The panel derives byKeyboard from the click's detail, which is the click count: 0 for a button
   * pressed by key, 1 or more for the mouse.
   */
  onShowMenu(anchor: DOMRect, byKeyboard: boolean): void;
}

/** The selected job, and what can be done with it. */
export function JobInspector(properties: JobInspectorProperties): ReactNode {
  const { job, mayShowMenu, mayStart, onShowMenu, onStart } = properties;
  if (!job) {
    return (
      <section className="jobInspector">
        <div className="sectionHeader">
          <h2>Selected Job</h2>
        </div>
        <p>Select or create a backup profile.</p>
      </section>
    );
  }
  return (
    <section className="jobInspector">
      <div className="sectionHeader">
        <h2 className="ellipsis" data-tooltip={job.label}>
          {job.label}
        </h2>
        <IconButton
          icon={IconGlyph.Ellipsis}
          tooltip="Job Actions"
          appearance="flat"
          disabled={!mayShowMenu}
          onClick={({ currentTarget, detail }) =>
            onShowMenu(currentTarget.getBoundingClientRect(), !detail)
          }
        />
      </div>
      <dl className="detailRows">
        <dt>Type</dt>
        <dd>{profileTypeText(job)}</dd>
        <dt>Full backup schedule</dt>
        <dd>{job.nextFull}</dd>
        <dt>Incremental backup schedule</dt>
        <dd>{job.nextIncremental}</dd>
      </dl>
      {job.schedulerLoginRequirement === "required" && (
        <p>Note: Scheduled backup requires the user to be logged in.</p>
      )}
      <div className="startButtons">
        <Button
          caption="Start Backup"
          isDefault
          disabled={!mayStart}
          onClick={() => onStart("full")}
        />
        <Button
          caption="Start Incremental Backup"
          disabled={!mayStart || !hasDestination(job)}
          onClick={() => onStart("incremental")}
        />
      </div>
    </section>
  );
}
