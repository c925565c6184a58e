import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  MigrationCheckStatus,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { checksProgress } from "./check-state";
import { type ChecksSituation, MigrationChecksController } from "./checks-controller";

const { DONE, ERROR, PENDING, RUNNING_UPGRADE_CHECKS } = MigrationCheckStatus;
const { FINISHED, IN_PROGRESS, READY_TO_COMMIT } = MigrationSubStepStatus;

/** A window at the checks, with a backend that answers when told. */
function checksWindow() {
  const sent: string[] = [];
  let state: ChecksSituation = { backendRequestInProgress: false, isSubmitting: false };
  const checks = new MigrationChecksController({
    getState: () => state,
    updateStep: async (extra) => {
      sent.push(Object.keys(extra ?? {}).join());
      change({ backendRequestInProgress: true });
    },
    pollStep: async () => void sent.push("poll"),
    commitStep: async () => void sent.push("commit"),
    onError: () => sent.push("error"),
  });
  const change = (part: Partial<ChecksSituation>) => {
    const previous = state;
    state = { ...state, ...part };
    checks.sync(previous);
  };
  const reply = (checkStatus: MigrationCheckStatus, status = IN_PROGRESS) => {
    const stepState = { status, data: { checkStatus } } as MigrationSubStepState;
    change({ stepState });
    change({ backendRequestInProgress: false });
  };
  const goTo = (currentSubStepId: MigrationSubStepId) => change({ currentSubStepId });
  return { change, checks, goTo, reply, sent };
}

const { MIGRATION_CHECKS, SCHEMA_SELECTION } = MigrationSubStepId;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("starts once for each entry, and offers another try when nothing has begun", () => {
  const { change, checks, goTo, reply, sent } = checksWindow();
  change({ backendRequestInProgress: true });
  goTo(MIGRATION_CHECKS);
  expect(sent).toEqual([]);

  reply(PENDING);
  expect(sent).toEqual(["runChecks"]);
  expect(checks.getDisplayData()?.checkStatus).toBe(PENDING);
  reply(PENDING);
  expect(sent).toEqual(["runChecks"]);
  expect(checks.getDisplayData()?.checkStatus).toBe(ERROR);

  goTo(SCHEMA_SELECTION);
  goTo(MIGRATION_CHECKS);
  expect(sent).toEqual(["runChecks", "runChecks"]);
  reply(DONE);
  goTo(SCHEMA_SELECTION);
  goTo(MIGRATION_CHECKS);
  expect(sent).toEqual(["runChecks", "runChecks"]);
});

it("follows running checks once a second, never into another request, and commits them once", async () => {
  const { change, goTo, reply, sent } = checksWindow();
  goTo(MIGRATION_CHECKS);
  reply(RUNNING_UPGRADE_CHECKS);
  await vi.advanceTimersByTimeAsync(2100);
  expect(sent.splice(0)).toEqual(["runChecks", "poll", "poll"]);

  change({ backendRequestInProgress: true });
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent).toEqual([]);

  reply(DONE, READY_TO_COMMIT);
  change({});
  await vi.advanceTimersByTimeAsync(3000);
  expect(sent).toEqual(["commit"]);
});

it("leaves the commit to Next and Start while these submit", () => {
  const { change, goTo, reply, sent } = checksWindow();
  goTo(MIGRATION_CHECKS);
  reply(DONE);
  change({ isSubmitting: true });
  reply(DONE, READY_TO_COMMIT);
  reply(DONE, FINISHED);
  change({ isSubmitting: false });
  expect(sent).toEqual(["runChecks"]);
});

it.each([
  [{ completed: 3, total: 10, totalChecks: 4, currentCheck: 1 }, 30, "3/10"],
  [{ totalChecks: 5, currentCheck: 7 }, 100, "5/5 checks"],
  [{ totalChecks: 12, currentCheck: 3 }, 25, "4/12 checks"],
  [{ totalChecks: 5, currentCheck: -1 }, 0, ""],
])("tells the progress of %o", (checkProgress, percent, text) => {
  expect(checksProgress({ checkStatus: RUNNING_UPGRADE_CHECKS, checkProgress })).toEqual({
    percent,
    text,
  });
});
