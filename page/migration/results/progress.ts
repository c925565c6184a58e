import { type MigrationWorkStage, MigrationWorkStatus } from "../../../protocol/migration-records";

export function percentDone({
  current,
  status,
  total,
}: Pick<MigrationWorkStage, "current" | "status" | "total">): number {
  if (status === MigrationWorkStatus.FINISHED) return 100;
  return current !== null && total ? (100 * current) / total : 0;
}

/** Seconds as a rough time for people. */
export function timeLeft(seconds?: number | null): string {
  if (!seconds) return "";
  if (seconds <= 60) return "less than 1 minute left";
  const total = Math.round(seconds / 60);
  const hours = Math.floor(total / 60);
  const minutes = total % 60;
  const parts = [hours > 0 && counted(hours, "hour")];
  if (minutes > 0 || hours === 0) parts.push(counted(minutes, "minute"));
  return `about ${parts.filter(Boolean).join(" ")} left`;
}

function counted(count: number, unit: string): string {
  return `${count} ${unit}${count === 1 ? "" : "s"}`;
}
