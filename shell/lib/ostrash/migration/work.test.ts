import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import {
  MigrationSubStepId as Id,
  MigrationWorkStatus as Status,
} from "../../../../protocol/migration-records";
import { settleWork } from "./work";

it.each([
  [Status.READY, Status.FINISHED, Status.ERROR, [expect.stringContaining("interrupted")]],
  [Status.IN_PROGRESS, Status.ABORTED, Status.ABORTED, []],
])("tells what became of work that was %s when its process ended", (was, status, now, errors) => {
  const folder = mkdtempSync(join(tmpdir(), "migration-work-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const stage = { stage: Id.MONITOR_CHANNEL, status: Status.IN_PROGRESS, errors: [] };
  const work = { status: was, stages: [stage], made: {} };
  writeFileSync(join(folder, "work.json"), JSON.stringify(work));
  const settled = settleWork(folder, {} as never);
  expect(settled).toMatchObject({ status, stages: [{ status: now, errors }] });
});
