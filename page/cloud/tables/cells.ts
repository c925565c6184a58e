import type { TarnpoolTable, TarnpoolTask } from "../../messaging/shell/cloud-records";

/** A task, or one of the tables that it works on. */
export interface TaskRow extends Partial<TarnpoolTask> {
  id: string;
  items?: never;
  tables?: TaskTableRow[];
}

export interface TaskTableRow {
  id: string;
  table: string;
  /** Where its data come from: it can have a row for each of several places. */
  uri?: string;
  done: string;
}

export type TableRow = TarnpoolTable & { id: string };

export function tableRows(tables: readonly TarnpoolTable[]): TableRow[] {
  return tables.map((table) => ({ ...table, id: `${table.schemaName}\n${table.tableName}` }));
}

export function taskRows(tasks: readonly TarnpoolTask[]): TaskRow[] {
  return tasks.map(({ items = [], ...task }) => ({
    ...task,
    ...(items.length > 0 && {
      tables: items.map(({ progress, tableName = "table", uri }, index) => ({
        id: `${task.id}\n${index}`,
        uri,
        table: `${task.schemaName ?? ""}.${tableName}`,
        done: progress === 100 ? "Done" : `${progress ?? "-"}%`,
      })),
    }),
  }));
}

export type LoadState = "itemLoaded" | "itemLoading" | "itemNotLoaded";

export function loadState({ loaded, progress }: TarnpoolTable): LoadState {
  if (loaded) return "itemLoaded";
  return progress > 0 ? "itemLoading" : "itemNotLoaded";
}

export function loadedText({ loaded, progress }: TarnpoolTable): string {
  if (loaded) return "Yes";
  return progress > 0 ? `${progress.toFixed(0)}%` : "No";
}

/** Nobody needs the seconds. */
export function timeText(time: string | undefined): string {
  return time ? time.slice(0, -3) : "-";
}

/** When a task has ended, or probably will. */
export function endTime({
  estimatedCompletionTime,
  estimatedRemainingTime,
  logTime,
  status,
}: Partial<TarnpoolTask>): string {
  if (status === "RUNNING" && estimatedCompletionTime) {
    const remaining =
      typeof estimatedRemainingTime === "number" ? ` (${duration(estimatedRemainingTime)})` : "";
    return `~ ${timeText(estimatedCompletionTime)}${remaining}`;
  }
  if (status === "RUNNING" || status === "SCHEDULED") return "-";
  return timeText(estimatedCompletionTime || logTime);
}

function duration(seconds: number): string {
  if (seconds <= 60) return `${seconds.toFixed(0)}s`;
  const minutes = seconds / 60;
  return minutes <= 60 ? `${minutes.toFixed(0)}m` : `${(minutes / 60).toFixed(0)}h`;
}
