/*
 * Tests the window's logic without drawing it: moving between sub-steps, opening a source,
 * closing, watching fields and naming projects. Before each test a new assistant gets a small plan
 * and one provisioning step, and error messages go to a mock. The tests replace single methods of
 * the assistant's client by mocks, then check the calls made and the state that results.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { setUi, ui } from "../../base";
import { requisitions } from "../../messaging";
import { MigrationAssistant } from "../assistant";
import { buildTiles } from "../plan/step-tree";
import { getProjectCaption } from "../projects/projects";
import type { FieldWatcher } from "../window-part";
import { closeOnRequest } from "./closing";
import { runFieldWatchers } from "./field-watchers";
import { getNextSubStep, getPrevSubStep, goNext } from "./navigation";
import { firstUnfinished, setCommandLineArguments } from "./opening";

const { FINISHED, IN_PROGRESS, READY_TO_COMMIT } = MigrationSubStepStatus;
const { MIGRATION_TYPE, NIMBRA_PROFILE, PREVIEW_PLAN, SCHEMA_SELECTION, SOURCE_SELECTION } =
  MigrationSubStepId;
const { TARGET_OPTIONS, PROVISION_VCN } = MigrationSubStepId;

let assistant: MigrationAssistant;
const shown = vi.fn(async () => {});
/**
 * Kept at load time, before the first setUi, so that afterEach can put the real one back.
 */
const formerUi = ui;
beforeEach(async () => {
  // The mock is shared by all tests; without clearing, a message of an earlier test could satisfy
  // a later expectation.
  shown.mockClear();
  setUi({ ...formerUi, showErrorMessage: shown });
  assistant = new MigrationAssistant();
  // TARGET_OPTIONS is left out on purpose of the tile's list: it has no section of its own, which
  // the test of firstUnfinished relies on.
  const plan = [SOURCE_SELECTION, MIGRATION_TYPE, SCHEMA_SELECTION, NIMBRA_PROFILE, PREVIEW_PLAN];
  const items = (ids: MigrationSubStepId[]) =>
    ids.map((id) => ({ id, caption: "", type: "" as const, help: "" }));
  await assistant.updateState({
    tiles: buildTiles([
      { id: 1000, caption: "Plan", items: items(plan) },
      { id: 2000, caption: "Provisioning", items: items([PROVISION_VCN]) },
    ]),
  });
});
afterEach(() => setUi(formerUi));

/**
 * Finished unless told otherwise, with no values and no errors.
 */
function record(id: MigrationSubStepId, status = FINISHED): MigrationSubStepState {
  return { id, status, values: {}, errors: [] };
}

it("knows the sub-steps before and behind each, within the plan", async () => {
  // Gives the pair of the sub-steps before and behind. The step must be set along with the
  // sub-step, since the tile to search is found by its number.
  const around = async (currentSubStepId: MigrationSubStepId, currentStep = 1) => {
    await assistant.updateState({ currentSubStepId, currentStep });
    const { state } = assistant;
    return [getPrevSubStep(state)?.subStepId, getNextSubStep(state)?.subStepId];
  };
  expect(await around(SOURCE_SELECTION)).toEqual([undefined, MIGRATION_TYPE]);
  expect(await around(MIGRATION_TYPE)).toEqual([SOURCE_SELECTION, SCHEMA_SELECTION]);
  // The preview ends the plan, so there is no next one although a second tile follows.
  expect(await around(PREVIEW_PLAN)).toEqual([NIMBRA_PROFILE, undefined]);
  // The first sub-step of tile 2 has none before it there, so the search goes to the last one of
  // tile 1. Forward there is nothing, because currentStep is above 1.
  expect(await around(PROVISION_VCN, 2)).toEqual([PREVIEW_PLAN, undefined]);
});

it("submits a sub-step once for two clicks on Next, and opens the following one", async () => {
  await assistant.updateState({ currentSubStepId: MIGRATION_TYPE });
  // The two mocks play the two halves of a submission: the update leaves the sub-step ready to
  // commit, and the commit finishes it.
  const planUpdateSubStep = vi.fn(async (id) => record(id, READY_TO_COMMIT));
  const planCommit = vi.fn(async (id) => record(id));
  // An empty list of configs changes nothing here; one with an entry answers that the next
  // sub-step is now in progress.
  const planUpdate = vi.fn(async (configs: object[]) =>
    configs.length > 0 ? [record(SCHEMA_SELECTION, IN_PROGRESS)] : [],
  );
  Object.assign(assistant.client, { planUpdateSubStep, planCommit, planUpdate });
  // Both calls start before either is awaited. The first runs up to its first wait and sets
  // isAdvancing, which the second must already find set.
  await Promise.all([goNext(assistant), goNext(assistant)]);
  expect(planCommit.mock.calls).toEqual([[MIGRATION_TYPE]]);
  // Two calls, the first with no configs and the second with the sub-step to open. A second
  // submission would add more.
  expect(planUpdate.mock.calls).toEqual([[[]], [[{ id: SCHEMA_SELECTION }]]]);
  expect(assistant.state.currentSubStepId).toBe(SCHEMA_SELECTION);
});

it("goes on where the plan was left, the target's form being part of the profile's section", () => {
  const { tiles } = assistant.state;
  // PREVIEW_PLAN gets no record, and still nothing counts as unfinished below.
  const backendState = Object.fromEntries(
    [SOURCE_SELECTION, MIGRATION_TYPE, SCHEMA_SELECTION, NIMBRA_PROFILE].map((id) => [
      id,
      record(id),
    ]),
  );
  // This record belongs to no entry of the tile. It has to show up as an unfinished
  // NIMBRA_PROFILE, whose own record is finished.
  const target = { [TARGET_OPTIONS]: record(TARGET_OPTIONS, IN_PROGRESS) };
  expect(firstUnfinished({ tiles, backendState })).toBeUndefined();
  expect(firstUnfinished({ tiles, backendState: { ...backendState, ...target } })).toBe(
    NIMBRA_PROFILE,
  );
});

it("signs in at the host's source with its password, even an empty one, in the project of that source", async () => {
  // The name holds characters outside ASCII to prove that the descriptor is decoded as UTF-8, and
  // the password is empty but present.
  const source = { name: "Größe €", user: "ann", host: "db", port: "3307", id: "7", password: "" };
  // Same name but port 3306 instead of 3307, so this project must not be taken for the source.
  const others = { id: "old", name: "Größe €", source: "db:3306" };
  const project = { id: "new", name: source.name, source: "db:3307" };
  // The second entry matches in name and source but is done, so it must not be reused either. With
  // both ruled out, a new project is needed.
  const projects = [others, { ...project, id: "over", isDone: true }];
  const openProject = vi.fn(async (id) => (id ? project : others));
  const newProject = vi.fn(async () => project);
  const planUpdateSubStep = vi.fn(async (id) => record(id));
  Object.assign(assistant.client, {
    openProject,
    newProject,
    planUpdateSubStep,
    listProjects: async () => projects,
    planUpdate: async () => [record(SOURCE_SELECTION, IN_PROGRESS)],
    // Work that has not started lets the plan take changes, which is the condition for signing in.
    workStatus: async () => ({ status: "not_started", summary: {}, stages: [] }),
  });
  // btoa accepts only characters up to code 255, and the euro sign lies above that, so the text is
  // turned into bytes first and each byte into one character.
  const bytes = new TextEncoder().encode(JSON.stringify(source));
  const migrate = btoa(String.fromCharCode(...bytes));
  expect(await setCommandLineArguments(assistant, JSON.stringify({ migrate }))).toBe(true);
  expect(newProject).toHaveBeenCalledWith("Größe €", "ann@db:3307");
  // Now the list holds an open project for this very source, so the second run must find it, and
  // the count of newProject stays at 1.
  projects.push(project);
  await setCommandLineArguments(assistant, JSON.stringify({ migrate }));
  expect(newProject).toHaveBeenCalledTimes(1);
  // The empty password is sent on as it is; only a missing one would lead to a question.
  expect(planUpdateSubStep).toHaveBeenCalledWith(SOURCE_SELECTION, {
    values: { sourceUri: "ann@db:3307", password: "" },
  });
  expect(assistant.state.migrationSource).not.toContain("password");

  // The text is valid JSON but lacks the migrate argument, so the error thrown by
  // readSourceDescriptor is shown and the result is false.
  expect(await setCommandLineArguments(assistant, "{}")).toBe(false);
  expect(shown).toHaveBeenCalledWith(
    "Error parsing migration source JSON: Base64-encoded connection details argument not found",
  );
});

it("lets the window close even when its project does not", async () => {
  const answers: unknown[] = [];
  // Collects what is sent to the host in place of a real one.
  requisitions.setRemoteTarget({ postMessage: ({ data }) => void answers.push(data) });
  const closeProject = vi.fn(() => Promise.reject(new Error("No backend")));
  Object.assign(assistant.client, { closeProject });
  await assistant.updateState({ project: { id: "7", name: "", source: "" } });
  // A request with an empty id gets no answer: of the two requests, the expectations below find
  // one call to close the project and one reply, which bears the second id.
  await closeOnRequest(assistant, { requestId: "" });
  await closeOnRequest(assistant, { requestId: "window-close-1" });
  expect(closeProject.mock.calls).toEqual([["7"]]);
  // The reply allows closing although closeProject was rejected; the failure is only shown as a
  // message.
  expect(answers).toEqual([{ requestId: "window-close-1", allow: true }]);
  expect(shown).toHaveBeenCalledWith("Failed to close migration project: No backend");
});

it("runs the watchers of changed settings in their order, each after the one before", async () => {
  const calls: string[] = [];
  // Each watcher notes the value before and after, so the list shows which ran, in what order and
  // with what they were given.
  const watcher = (setting: string, when?: FieldWatcher["when"]): FieldWatcher => ({
    setting,
    when,
    changed: async (_, value, before) => {
      await Promise.resolve();
      calls.push(`${setting}: ${before.get(setting)} to ${value}`);
    },
  });
  await assistant.setFormGroupValues({ profile: "A", region: "x", type: "hot" });
  const before = assistant.state;
  // The settings are given in another order than the watchers, so the result shows that the order
  // of the watchers counts.
  await assistant.setFormGroupValues({ type: "hot", region: "", profile: "B" });
  await runFieldWatchers(assistant, before, [
    watcher("profile"),
    watcher("type"),
    watcher("region", (value) => value !== ""),
    watcher("region", (value) => value === ""),
  ]);
  // The type stays "hot", so its watcher is silent. The region goes from "x" to empty, which fails
  // the first condition and meets the second.
  expect(calls).toEqual(["profile: A to B", "region: x to "]);
});

it("names projects by their ids when they share a name", () => {
  const project = (id: string, name: string) => ({ id, name, source: "" });
  const projects = [project("1", "Shop"), project("2", "Shop"), project("3", "Stock")];
  // Two projects are called "Shop" and appear as "1" and "2"; "Stock" is unique and keeps its
  // name.
  expect(projects.map((each) => getProjectCaption(each, projects))).toEqual(["1", "2", "Stock"]);
});
