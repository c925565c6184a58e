import { expect, it } from "vitest";
import {
  type BackupScheduleDraft,
  cleanNumber,
  scheduleChanged,
  scheduleRecord,
  validateBackupSchedule,
} from "./schedules";

const daily: BackupScheduleDraft = {
  enabled: true,
  interval: "1",
  frequency: "1",
  hour: "2",
  minute: "30",
  monthDays: [],
  weekDays: Array(7).fill(false),
};

it.each<[Partial<BackupScheduleDraft>, string | undefined]>([
  [{ enabled: false, frequency: "9", interval: "x" }, undefined],
  [{ frequency: "4" }, "Full backup schedule frequency is not supported."],
  [{ interval: " 7 " }, undefined],
  [{ interval: "7.5" }, "Full backup schedule interval must be between 1 and 31."],
  [{ frequency: "0", interval: "24" }, "Full backup schedule interval must be between 1 and 23."],
  [{ frequency: "2", interval: "5" }, "Full backup schedule interval must be between 1 and 1."],
  [{ frequency: "2" }, "Weekly full backup schedule has no days selected."],
  ...[[], [1, 1], [32], [1.5]].map((monthDays): [Partial<BackupScheduleDraft>, string] => [
    { frequency: "3", monthDays },
    "Full backup schedule days of month must contain one or more unique days between 1 and 31.",
  ]),
  [{ frequency: "3", monthDays: [31, 1] }, undefined],
  [{ hour: "24" }, "Full backup schedule hour must be between 0 and 23."],
  [{ frequency: "0", hour: "24" }, undefined],
  [{ minute: "-1" }, "Full backup schedule minute must be between 0 and 59."],
])("judges a schedule with %o", (part, problem) => {
  expect(validateBackupSchedule({ ...daily, ...part }, "Full backup schedule")).toBe(problem);
});

it.each([
  ["7a", 0, 59, "7"],
  ["", 1, 31, "1"],
  ["99", 0, 23, "23"],
  ["05", 0, 59, "5"],
])("takes %j for the number that was meant", (typed, least, most, number) => {
  expect(cleanNumber(typed, least, most)).toBe(number);
});

it("lets a number begin with what is none yet", () => {
  expect(["0", "07", "", "40"].map((typed) => cleanNumber(typed, 1, 31, true))).toEqual([
    ...["0", "7", "", "31"],
  ]);
});

it("tells a schedule with other times from one that is the same or off", () => {
  const before = scheduleRecord(daily);
  const off = { ...before, enabled: false };
  expect([
    scheduleChanged(undefined, before),
    scheduleChanged(undefined, off),
    scheduleChanged(before, { ...before }),
    scheduleChanged(before, off),
    scheduleChanged(off, { ...off, hour: 5 }),
    scheduleChanged(before, { ...before, hour: 5 }),
    scheduleChanged(before, { ...before, monthDays: [1] }),
  ]).toEqual([true, false, false, true, false, true, true]);
});
