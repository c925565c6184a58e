import type { BackupSchedule } from "../../../../protocol/backup-records";

/** The units of a schedule's interval, by their number in the record. */
const unit = { hours: 0, days: 1, weeks: 2, months: 3 };

const longestInterval = [23, 31, 1, 12];

/**
 * When a schedule is due for the first time after a moment; undefined when it never is. Its intervals
 * count from `since`, the moment at which it was set.
 */
export function nextTime(schedule: BackupSchedule, since: Date, after: Date): Date | undefined {
  const { enabled, interval, frequency, hour, minute, weekDays, monthDays } = schedule;
  if (!enabled) return undefined;
  if (frequency === unit.hours) return nextHour(interval, minute, since, after);
  const isDue = (day: Date) =>
    frequency === unit.days
      ? daysBetween(since, day) % interval === 0
      : frequency === unit.weeks
        ? weekDays[day.getDay()]
        : monthsBetween(since, day) % interval === 0 && monthDays.includes(day.getDate());
  // The 29th of February, asked for once a year, can be eight years away.
  for (let step = 0; step < 366 * 9; step++) {
    const day = new Date(after.getFullYear(), after.getMonth(), after.getDate() + step);
    if (!isDue(day)) continue;
    day.setHours(hour, minute);
    if (day > after) return day;
  }
  return undefined;
}

/** Hours are counted as they pass, so that a change of the clock neither skips nor doubles one. */
function nextHour(interval: number, minute: number, since: Date, after: Date): Date {
  const hour = 3_600_000;
  const first = new Date(since).setMinutes(minute, 0, 0);
  const start = first > since.getTime() ? first : first + hour;
  const passed = Math.floor((after.getTime() - start) / (interval * hour)) + 1;
  return new Date(start + Math.max(0, passed) * interval * hour);
}

const monthsBetween = (from: Date, to: Date) =>
  (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();

function daysBetween(from: Date, to: Date): number {
  const [first, last] = [from, to].map((date) =>
    Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()),
  );
  return (last - first) / 86_400_000;
}

/** What is wrong with a schedule, or nothing. */
export function scheduleProblem(schedule: BackupSchedule, caption: string): string | undefined {
  const { enabled, interval, frequency, hour, minute, weekDays, monthDays } = schedule;
  if (!enabled) return undefined;
  if (!(frequency in longestInterval)) return `${caption} frequency is not supported.`;
  const rangeProblem = (what: string, value: number, low: number, high: number) =>
    Number.isInteger(value) && value >= low && value <= high
      ? undefined
      : `${caption} ${what} must be between ${low} and ${high}.`;
  const daysProblem = () => {
    if (frequency === unit.weeks && !weekDays.includes(true)) {
      return `Weekly ${caption.toLowerCase()} has no days selected.`;
    }
    const isDay = (day: number) => Number.isInteger(day) && day >= 1 && day <= 31;
    const areDays = monthDays.length > 0 && monthDays.every(isDay);
    return frequency === unit.months && !(areDays && new Set(monthDays).size === monthDays.length)
      ? `${caption} days of month must contain one or more unique days between 1 and 31.`
      : undefined;
  };
  return (
    rangeProblem("interval", interval, 1, longestInterval[frequency]) ??
    daysProblem() ??
    (frequency === unit.hours ? undefined : rangeProblem("hour", hour, 0, 23)) ??
    rangeProblem("minute", minute, 0, 59)
  );
}
