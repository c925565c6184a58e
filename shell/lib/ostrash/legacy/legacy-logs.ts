import { rmSync } from "node:fs";
import type { LegacyImportReport } from "../../../../protocol/legacy-records";
import { entriesOf, issueOf, pathOf } from "./older-tools";

/** The log files of the older editor extension. */
export function legacyLogs(): string[] {
  try {
    return entriesOf(pathOf("vscode", "logs"))
      .filter((entry) => entry.isFile() && entry.name.endsWith(".log"))
      .map(({ name }) => pathOf("vscode", "logs", name));
  } catch {
    // Nobody misses logs that cannot be listed.
    return [];
  }
}

/** Deletes the log files, or only counts them. */
export function cleanLogs(files: string[], mayDelete: boolean): LegacyImportReport {
  const cleanup: LegacyImportReport["cleanup"] = { deleted: 0, retained: 0, failed: [] };
  for (const file of files) {
    try {
      if (mayDelete) rmSync(file, { force: true });
      cleanup[mayDelete ? "deleted" : "retained"]++;
    } catch (error) {
      cleanup.retained++;
      cleanup.failed.push(issueOf(file, error));
    }
  }
  const counts = { imported: 0, merged: 0, skipped: 0 };
  return { phase: "vscodeLogCleanup", ...counts, warnings: [], failed: [], cleanup };
}
