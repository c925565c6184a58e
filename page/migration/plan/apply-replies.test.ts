import { expect, it } from "vitest";
import {
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  type MigrationValues,
} from "../../../protocol/migration-records";
import { requestValues } from "../backend/request-values";
import { changedState, initialState, type MigrationState } from "../state";
import { applyReplies, isSubStepEdited, type Submission, submissionOf } from "./apply-replies";

const { IN_PROGRESS, NOT_STARTED } = MigrationSubStepStatus;
const { MIGRATION_CHECKS, NIMBRA_PROFILE, SCHEMA_SELECTION, TARGET_OPTIONS } = MigrationSubStepId;

function reply(
  id: MigrationSubStepId,
  values: MigrationValues,
  more: Partial<MigrationSubStepState> = {},
): MigrationSubStepState {
  return { id, status: IN_PROGRESS, values, errors: [], ...more };
}

function after(
  state: MigrationState,
  records: MigrationSubStepState[],
  submission?: Submission,
): MigrationState {
  return changedState(state, applyReplies(state, records, submission));
}

const typed = (state: MigrationState, formGroupValues: MigrationState["formGroupValues"]) =>
  changedState(state, { formGroupValues });

it("fills the form of a plan that is opened again, and sends the same back", () => {
  const values = {
    hosting: { compartmentId: "c1", privateSubnet: { id: "s1" }, createVcn: false, cpuCount: 2.5 },
    database: { storageSizeGB: 70, enableHA: false, vantorShapeName: "", adminUsername: "ann" },
  };
  const state = after(initialState(), [reply(TARGET_OPTIONS, values)]);
  expect(state.formGroupValues["hosting.privateSubnet.id"]).toBe("s1");
  expect(requestValues(state, TARGET_OPTIONS)).toMatchObject(values);
  expect(isSubStepEdited(state, TARGET_OPTIONS)).toBe(false);
});

it("keeps what was typed while a request was under way, and sends it the next time", () => {
  const opened = after(initialState(), [reply(TARGET_OPTIONS, { database: { name: "old" } })]);
  const sent = typed(opened, { "database.name": "sent" });
  const meanwhile = typed(sent, { "database.name": "typed", "database.contactEmails": "a@b.c" });
  const state = after(
    meanwhile,
    [reply(TARGET_OPTIONS, { database: { name: "sent", storageSizeGB: 99 } })],
    submissionOf(sent, TARGET_OPTIONS),
  );
  expect(state.formGroupValues).toMatchObject({
    "database.name": "typed",
    "database.contactEmails": "a@b.c",
    "database.storageSizeGB": "99",
  });
  expect(isSubStepEdited(state, TARGET_OPTIONS)).toBe(true);
});

it("leaves edited settings alone when the reply is about something else", () => {
  const opened = after(initialState(), [reply(NIMBRA_PROFILE, { profile: "A", region: "x" })]);
  const edited = typed(opened, { profile: "B" });
  const state = after(edited, [reply(NIMBRA_PROFILE, { profile: "A", region: "x" })]);
  expect(state.formGroupValues.profile).toBe("B");
  expect(isSubStepEdited(state, NIMBRA_PROFILE)).toBe(true);

  const schemas = after(opened, [reply(SCHEMA_SELECTION, { filter: { my_schema: 1 } })]);
  schemas.filterInfo.setOptions({ filter: {} });
  expect(requestValues(after(schemas, [reply(SCHEMA_SELECTION, {})]), SCHEMA_SELECTION)).toEqual({
    filter: {},
  });
});

it("takes nothing from a sub-step that was not opened yet", () => {
  const notStarted = reply(TARGET_OPTIONS, { database: { name: "x" } }, { status: NOT_STARTED });
  const state = after(initialState(), [notStarted]);
  expect(state.formGroupValues["database.name"]).toBeUndefined();
});

it("gives each issue the choice kept with the plan, else the proposed one", () => {
  const issues = ["a_b", "c", "d"].map((checkId) => ({ checkId, choices: ["IGNORE", "EXCLUDE"] }));
  const checked = after(initialState(), [
    reply(MIGRATION_CHECKS, { issueResolution: { a_b: "EXCLUDE" } }, { data: { issues } }),
  ]);
  const state = changedState(checked, { issueResolution: { ...checked.issueResolution, d: "X" } });
  expect(requestValues(state, MIGRATION_CHECKS)).toEqual({
    runChecks: true,
    issueResolution: { a_b: "EXCLUDE", c: "IGNORE", d: "X" },
  });
});

it("sends settings in their own types, unset ones too", () => {
  const state = typed(initialState(), {
    "hosting.createVcn": "0",
    "database.vantorShapeName": "0",
    "database.storageSizeGB": "",
  });
  expect(requestValues(state, TARGET_OPTIONS)).toMatchObject({
    hosting: { compartmentId: "", createVcn: false, cpuCount: 1, memorySizeGB: 0, vcnId: "" },
    database: { vantorShapeName: "", storageSizeGB: 0, enableHA: true, enableBackup: false },
  });
});
