import type { BackupSchedule } from "../../../protocol/backup-records";

/** A schedule while it is edited, with the texts of its fields. */
export interface BackupScheduleDraft {
  enabled: boolean;
  interval: string;
  frequency: string;
  hour: string;
  minute: string;
  monthDays: number[];
  weekDays: boolean[];
}

export const frequencies: Readonly<Record<string, string>> = {
  0: "Hour(s)",
  1: "Day(s)",
  2: "Week(s)",
  3: "Month(s)",
};

/** By frequency. What repeats weekly does so every week. */
const longestIntervals = [23, 31, 1, 12];

export function maxScheduleInterval(frequency: string): number {
  return longestIntervals[Number(frequency)] ?? 1;
}

export function scheduleDraft(schedule: BackupSchedule): BackupScheduleDraft {
  return {
    enabled: parseBooleanText(schedule.enabled),
    interval: String(schedule.interval),
    frequency: String(schedule.frequency),
    hour: String(schedule.hour),
    minute: String(schedule.minute),
    monthDays: [...schedule.monthDays],
    weekDays: [...schedule.weekDays],
  };
}

export function scheduleRecord(draft: BackupScheduleDraft): BackupSchedule {
  return {
    enabled: draft.enabled,
    interval: Number.parseInt(draft.interval, 10),
    frequency: Number.parseInt(draft.frequency, 10),
    monthDays: [...draft.monthDays],
    weekDays: [...draft.weekDays],
    hour: Number.parseInt(draft.hour, 10),
    minute: Number.parseInt(draft.minute, 10),
  };
}

/** True when backups will start at other times. */
export function scheduleChanged(before: BackupSchedule | undefined, now: BackupSchedule): boolean {
  const wasEnabled = parseBooleanText(before?.enabled);
  if (wasEnabled !== now.enabled) return true;
  return before !== undefined && now.enabled && timesOf(before) !== timesOf(now);
}

function timesOf({ frequency, hour, interval, minute, monthDays, weekDays }: BackupSchedule) {
  return [[interval, frequency, hour, minute].map(Number), monthDays, weekDays].join(";");
}

/** The tool's own files hold texts. */
export function parseBooleanText(value: unknown): boolean {
  return ["true", "1"].includes(String(value).toLowerCase());
}

/** The number that was meant, within its bounds. What can still become one stays while it is typed. */
export function cleanNumber(typed: string, least: number, most: number, isTyping = false): string {
  const digits = typed.replace(/\D/g, "");
  if (isTyping && Number(digits) < least) return digits;
  return String(Math.min(Math.max(Number(digits), least), most));
}

/** Why a schedule cannot be kept. */
export function validateBackupSchedule(
  schedule: BackupScheduleDraft,
  caption: string,
): string | undefined {
  const { enabled, frequency, hour, interval, minute, monthDays, weekDays } = schedule;
  if (!enabled) return undefined;
  if (!Object.hasOwn(frequencies, frequency)) return `${caption} frequency is not supported.`;

  const wrongInterval = rangeProblem(
    interval,
    1,
    maxScheduleInterval(frequency),
    `${caption} interval`,
  );
  if (wrongInterval) return wrongInterval;
  if (frequency === "3" && !areMonthDays(monthDays)) {
    return `${caption} days of month must contain one or more unique days between 1 and 31.`;
  }
  if (frequency === "2" && !weekDays.includes(true)) {
    return `Weekly ${caption.toLowerCase()} has no days selected.`;
  }
  return (
    (frequency === "0" ? undefined : rangeProblem(hour, 0, 23, `${caption} hour`)) ??
    rangeProblem(minute, 0, 59, `${caption} minute`)
  );
}

function areMonthDays(days: readonly number[]): boolean {
  const isDay = (day: number) => Number.isInteger(day) && day >= 1 && day <= 31;
  return days.length > 0 && days.every(isDay) && new Set(days).size === days.length;
}

function rangeProblem(text: string, least: number, most: number, name: string) {
  const digits = text.trim();
  const isInRange = /^\d+$/.test(digits) && Number(digits) >= least && Number(digits) <= most;
  return isInRange ? undefined : `${name} must be between ${least} and ${most}.`;
}
