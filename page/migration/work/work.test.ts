import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  MigrationSubStepId,
  MigrationSubStepStatus,
  type MigrationWorkStage,
  type MigrationWorkState,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { setUi, ui } from "../../base";
import { requisitions } from "../../messaging";
import { MigrationAssistant } from "../assistant";
import { buildTiles, findSubStep } from "../plan/step-tree";
import { startMigration } from "./start";
import { monitorWorkProgress } from "./watch";

const { ABORTED, ERROR, FINISHED, IN_PROGRESS, NOT_STARTED, READY } = MigrationWorkStatus;
const { DUMP, LOAD, SOURCE_SELECTION } = MigrationSubStepId;

let assistant: MigrationAssistant;
let toHost: string[];
const shown = vi.fn(async () => {});
const formerUi = ui;

beforeEach(async () => {
  vi.useFakeTimers();
  shown.mockClear();
  setUi({ ...formerUi, showErrorMessage: shown, showWarningMessage: shown });
  vi.spyOn(console, "error").mockImplementation(() => {});
  toHost = [];
  requisitions.setRemoteTarget({ postMessage: ({ command }) => void toHost.push(command) });
  assistant = new MigrationAssistant();
  const items = [DUMP, LOAD].map(
    (id) => ({ id, caption: "", type: "progress", help: "" }) as const,
  );
  const plan = { id: SOURCE_SELECTION, caption: "", type: "", help: "" } as const;
  await assistant.updateState({
    project: { id: "1", name: "Shop", source: "db:3306" },
    tiles: buildTiles([
      { id: 1000, caption: "Plan", items: [plan] },
      { id: 3000, caption: "Copy", items },
    ]),
  });
});
afterEach(() => {
  assistant.end();
  setUi(formerUi);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function work(
  status: MigrationWorkStatus,
  dump: Partial<MigrationWorkStage> = {},
): MigrationWorkState {
  const stage = { stage: DUMP, status, logItems: 0, ...dump } as MigrationWorkStage;
  return { status, summary: {}, stages: [stage] };
}

/** The backend answers these in turn; an error is a request that has failed. */
function answer(...states: Array<MigrationWorkState | Error>): ReturnType<typeof vi.fn> {
  const workStatus = vi.fn(async () => {
    const next = states.length > 1 ? states.shift()! : states[0];
    if (next instanceof Error) throw next;
    return next;
  });
  return Object.assign(assistant.client, { workStatus }).workStatus;
}

it("keeps the windows locked through a failed question, until the work has ended", async () => {
  answer(
    work(IN_PROGRESS),
    new Error("late"),
    work(IN_PROGRESS),
    work(READY),
    work(READY),
    work(FINISHED),
  );
  const watching = monitorWorkProgress(assistant);
  await vi.advanceTimersByTimeAsync(4500);
  expect(toHost).toEqual(["migrationStarted"]);
  expect(assistant.state.migrationInProgress).toBe(true);
  await vi.advanceTimersByTimeAsync(20_000);
  await watching;
  expect(toHost).toEqual(["migrationStarted", "migrationStopped"]);
  expect(assistant.state).toMatchObject({ migrationInProgress: false, migrationStatus: FINISHED });
});

it("starts once, however often it is asked, and goes on after an abort", async () => {
  const finished = { status: MigrationSubStepStatus.FINISHED, values: {}, errors: [] };
  const ids = [1010, 1020, 1021, 1030, 1040, 1050, 1100];
  const backendState = Object.fromEntries(ids.map((id) => [id, { id, ...finished }]));
  await assistant.updateState({ backendState });
  answer(work(ABORTED), work(IN_PROGRESS), work(ERROR));
  const workStart = vi.fn(async () => work(IN_PROGRESS));
  Object.assign(assistant.client, { workStart });

  const starts = [startMigration(assistant), startMigration(assistant)];
  await vi.advanceTimersByTimeAsync(1000);
  starts.push(startMigration(assistant));
  await vi.advanceTimersByTimeAsync(10_000);
  await Promise.all(starts);
  expect(workStart).toHaveBeenCalledOnce();
  expect(toHost).toEqual(["migrationStarted", "migrationStopped"]);
  expect(assistant.state.migrationInProgress).toBe(false);
});

it("tells why nothing was started, and lets the user try again", async () => {
  answer(new Error("No backend"));
  await startMigration(assistant);
  expect(shown).toHaveBeenCalledWith("Failed to start: No backend");
  expect(assistant.state.migrationInProgress).toBe(false);
});

it("shows the step that has failed until the user looks elsewhere or the work begins anew", async () => {
  const states = [ERROR, ERROR, NOT_STARTED].map((status) => work(IN_PROGRESS, { status }));
  answer(...states);
  void monitorWorkProgress(assistant);
  await vi.advanceTimersByTimeAsync(100);
  expect(assistant.state.currentStep).toBe(2);
  await assistant.updateState({ currentStep: 1 });
  await vi.advanceTimersByTimeAsync(2000);
  expect(assistant.state.currentStep).toBe(1);
  const status = () => findSubStep(assistant.state.tiles, DUMP)?.status;
  expect(status()).toBe(MigrationSubStepStatus.ERROR);
  await vi.advanceTimersByTimeAsync(2000);
  expect(status()).toBe(MigrationSubStepStatus.NOT_STARTED);
});

it("puts a log together without a line lost or doubled, while questions overtake it", async () => {
  const log = Array.from({ length: 25 }, (_, i) => `line ${i}`);
  const fetchLogs = vi.fn(async (_id: number, offset = 0) => {
    await new Promise((resolve) => setTimeout(resolve, 3000));
    const lines = log.slice(offset, offset + 10);
    return { data: lines.join("\n"), lastOffset: offset + lines.length };
  });
  Object.assign(assistant.client, { fetchLogs });
  answer(work(IN_PROGRESS, { logItems: 10 }), work(IN_PROGRESS, { logItems: 25 }));
  void monitorWorkProgress(assistant);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(findSubStep(assistant.state.tiles, DUMP)?.output?.lines).toEqual(log);
  expect(fetchLogs).toHaveBeenCalledTimes(3);
});

it("waits with the start until the backend has said that nothing runs", async () => {
  answer(work(NOT_STARTED));
  const watching = monitorWorkProgress(assistant);
  await startMigration(assistant);
  await watching;
  expect(shown).not.toHaveBeenCalled();
  expect(assistant.state.migrationInProgress).toBe(false);
});
