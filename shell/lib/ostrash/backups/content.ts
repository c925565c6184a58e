import type { BackupContent } from "../../../../protocol/backup-records";
import type { Operation } from "./history";
import type { BackupHome } from "./home";
import { chainOf, manifestName, readManifest } from "./program/manifest";
import { timeText } from "./texts";

/** What a backup holds, as its own folder tells it. */
export function contentOf(home: BackupHome, backup: Operation): BackupContent {
  const manifest = readManifest(home.folderOf(backup));
  const { scope, partial, version, startedAt, endedAt, files, warnings } = manifest;
  const nameOf = ({ folder = "" }: Operation) => folder.slice(folder.lastIndexOf("/") + 1);
  const group = (category: string, description: string, names: string[]) => ({
    category,
    fileCount: names.length,
    description,
    files: names,
  });
  return {
    backupLabel: nameOf(backup),
    backupScope: `${scope} (${backup.detail})`,
    partial,
    ostraVersion: version,
    startTime: timeText(startedAt),
    endTime: timeText(endedAt),
    applyLogDone: backup.state === "done",
    // The embedded server writes no binary log.
    binlogFile: null,
    binlogPosition: null,
    gtidExecuted: null,
    warnings,
    restoreChain: chainOf(home, backup).map((one) => ({
      name: nameOf(one),
      type: one.kind === "full" ? "Full" : "Incremental",
      timestamp: timeText(one.startedAt),
    })),
    fileGroups: [
      group("Backup metadata", "What the backup knows of itself", [manifestName]),
      ...files.map(({ schema, tables, stored }) =>
        schema === undefined
          ? group("Accounts and settings", "What all schemas of the server share", [stored])
          : group(`Schema ${schema}`, tablesText(tables), [stored]),
      ),
    ],
  };
}

function tablesText(tables: string[]): string {
  if (tables.length === 0) return "No tables";
  return `${tables.length === 1 ? "1 table" : `${tables.length} tables`}: ${tables.join(", ")}`;
}
