import { expect, it } from "vitest";
import type { BackupSchedule } from "../../../../protocol/backup-records";
import { nextTime, scheduleProblem } from "./schedules";
import { timeText } from "./texts";

const [hours, days, weeks, months] = [0, 1, 2, 3];
const on = (...names: number[]) => Array.from({ length: 7 }, (_, day) => names.includes(day));

const schedule = (settings: Partial<BackupSchedule>): BackupSchedule => ({
  enabled: true,
  interval: 1,
  frequency: days,
  monthDays: [1],
  weekDays: on(0),
  hour: 2,
  minute: 30,
  ...settings,
});

// The 1st of January 2026 is a Thursday.
const since = new Date(2026, 0, 1, 10, 45);

it.each<[string, Partial<BackupSchedule>, [number, number, number?, number?], string]>([
  ["the day after, when today's time has passed", {}, [0, 1, 10, 45], "2026-01-02 02:30"],
  ["today, when its time is still to come", { hour: 11 }, [0, 1, 10, 45], "2026-01-01 11:30"],
  ["never at the moment itself", {}, [0, 2, 2, 30], "2026-01-03 02:30"],
  ["every third day from the first", { interval: 3 }, [0, 2], "2026-01-04 02:30"],
  ["the next hour with that minute", { frequency: hours }, [0, 1, 10, 45], "2026-01-01 11:30"],
  [
    "every fifth hour, past midnight",
    { frequency: hours, interval: 5 },
    [0, 1, 22],
    "2026-01-02 02:30",
  ],
  [
    "the next of its days of the week",
    { frequency: weeks, weekDays: on(1, 3) },
    [0, 1],
    "2026-01-05 02:30",
  ],
  [
    "the last day that a month has or else another month",
    { frequency: months, monthDays: [31] },
    [1, 1],
    "2026-03-31 02:30",
  ],
  [
    "every other month, whatever the order of its days",
    { frequency: months, interval: 2, monthDays: [20, 5] },
    [0, 21],
    "2026-03-05 02:30",
  ],
  ["a leap day", { frequency: months, interval: 1, monthDays: [29] }, [1, 1], "2026-03-29 02:30"],
])("runs next: %s", (_, settings, [month, day, hour = 0, minute = 0], expected) => {
  const next = nextTime(schedule(settings), since, new Date(2026, month, day, hour, minute));
  expect(next && timeText(next.getTime())).toBe(expected);
});

it.each<[Partial<BackupSchedule>, string | undefined]>([
  [{ enabled: false, frequency: 9 }, undefined],
  [{ frequency: 4 }, "Full backup schedule frequency is not supported."],
  [{ frequency: weeks, interval: 5 }, "Full backup schedule interval must be between 1 and 1."],
  [{ frequency: weeks, weekDays: on() }, "Weekly full backup schedule has no days selected."],
  [
    { frequency: months, monthDays: [3, 3] },
    "Full backup schedule days of month must contain one or more unique days between 1 and 31.",
  ],
  [{ frequency: hours, hour: 99 }, undefined],
  [{ hour: 24 }, "Full backup schedule hour must be between 0 and 23."],
  [{ minute: 7.5 }, "Full backup schedule minute must be between 0 and 59."],
])("checks %o", (settings, problem) => {
  expect(scheduleProblem(schedule(settings), "Full backup schedule")).toBe(problem);
});
