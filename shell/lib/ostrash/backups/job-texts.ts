import type { BackupJobSettings } from "../../../../protocol/backup-records";

type Selection = Pick<
  BackupJobSettings,
  "partial" | "includeTables" | "excludeTables" | "usingTts"
>;

/** What a job backs up, as the pages say it, too. */
export function scopeText({ partial, includeTables, excludeTables, usingTts }: Selection): string {
  if (!partial) return "Full instance";
  const parts = [
    includeTables && `include ${includeTables}`,
    excludeTables && `exclude ${excludeTables}`,
  ].filter(Boolean);
  return `${parts.join("; ") || "selected objects"}${usingTts === "0" ? "" : "; TTS"}`;
}

/** Whether a job backs up a table, by its name with the schema: "sales.orders". */
export function tableFilter({
  partial,
  includeTables,
  excludeTables,
}: Selection): (table: string) => boolean {
  if (!partial) return () => true;
  // The server makes no difference between capitals and others either.
  const included = new RegExp(includeTables ?? "", "i");
  const excluded = excludeTables ? new RegExp(excludeTables, "i") : undefined;
  return (table) => included.test(table) && !excluded?.test(table);
}
