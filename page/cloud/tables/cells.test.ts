import { expect, it } from "vitest";
import type { TarnpoolTask } from "../../messaging/shell/cloud-records";
import { endTime, taskRows } from "./cells";

const estimatedCompletionTime = "2026-01-31 10:20:30";
const logTime = "2026-01-31 11:00:00";

it.each<[Partial<TarnpoolTask>, string]>([
  [{ status: "SCHEDULED", estimatedCompletionTime }, "-"],
  [{ status: "RUNNING" }, "-"],
  [{ status: "RUNNING", estimatedCompletionTime }, "~ 2026-01-31 10:20"],
  ...(
    [
      [60, "60s"],
      [90, "2m"],
      [3600, "60m"],
      [7200, "2h"],
    ] as const
  ).map(([estimatedRemainingTime, text]): [Partial<TarnpoolTask>, string] => [
    { status: "RUNNING", estimatedCompletionTime, estimatedRemainingTime },
    `~ 2026-01-31 10:20 (${text})`,
  ]),
  [{ status: "COMPLETED", estimatedCompletionTime, logTime }, "2026-01-31 10:20"],
  [{ status: "ERROR", logTime }, "2026-01-31 11:00"],
  [{ status: "ERROR" }, "-"],
])("the end of %j is %s", (task, text) => {
  expect(endTime(task)).toBe(text);
});

it("shows the tables of a task below it", () => {
  const items = [{ tableName: "notes", progress: 100 }, { progress: 20 }, { tableName: "x" }];
  const [{ tables }] = taskRows([{ id: "1", schemaName: "shop", items } as TarnpoolTask]);
  expect(tables?.map(({ done, table }) => `${table} ${done}`)).toEqual([
    "shop.notes Done",
    "shop.table 20%",
    "shop.x -%",
  ]);
});
