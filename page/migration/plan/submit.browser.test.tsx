import { beforeEach, expect, it } from "vitest";
import {
  type MigrationMessage,
  MigrationMessageLevel,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { setUi, type UiLayer } from "../../base";
import { SilentError } from "../backend/errors";
import { submitSourcePassword } from "../cloud/source-password";
import { type Answers, watchedAssistant } from "../testing/watched-assistant";
import { showFailure } from "./failures";
import { refreshFromBackend, submitSubStep } from "./submit";

const { ERROR, FINISHED, IN_PROGRESS, READY_TO_COMMIT } = MigrationSubStepStatus;
const { MIGRATION_TYPE, SOURCE_SELECTION } = MigrationSubStepId;

let shown: string[];
let passwords: Array<string | undefined>;

beforeEach(() => {
  shown = [];
  passwords = [];
  // All three kinds of notification end up in one list, in the order they were raised; the level
  // can still be read from the text.
  const show = async (text: string) => void shown.push(text);
  setUi({
    showErrorMessage: show,
    showWarningMessage: show,
    showInformationMessage: show,
    // An empty queue gives undefined, which stands for a user who enters no password. An empty
    // string is a password like others.
    requestPassword: async () => passwords.shift(),
  } as Partial<UiLayer> as UiLayer);
});

/**
 * With an input the message passes isSettingFault and belongs to a setting; without one it is a
 * general fault.
 */
const fault = (message: string, input?: string): MigrationMessage => ({
  level: MigrationMessageLevel.ERROR,
  type: input ? "BadUserInput" : "Fault",
  title: "Title",
  message,
  info: input ? { input } : {},
});

const record = (
  id: MigrationSubStepId,
  status: MigrationSubStepStatus,
  ...errors: MigrationMessage[]
): MigrationSubStepState => ({ id, status, values: {}, errors });

const typeAnswer = (...answer: [MigrationSubStepStatus, ...MigrationMessage[]]): Answers => ({
  client: { planUpdateSubStep: async () => record(MIGRATION_TYPE, ...answer) },
});

// The first two cases are notified by reportedError, which then throws a SilentError. The last two
// carry no message of the backend, so the error's own text has to reach the user through
// showFailure.
it.each([
  ["a general fault", typeAnswer(ERROR, fault("Broken")), ["ERROR: Broken. Title"]],
  ["a setting that isn't in view", typeAnswer(IN_PROGRESS, fault("No", "x")), ["ERROR: No. Title"]],
  ["no reason at all", typeAnswer(IN_PROGRESS), ["Can't commit subStep 1020 yet"]],
  [
    "a backend that fails",
    { client: { planUpdateSubStep: () => Promise.reject(new Error("Gone")) } },
    ["Gone"],
  ],
])("tells the user once of %s", async (_what, answers, messages) => {
  const assistant = await watchedAssistant(answers, {});
  // Both ways of telling write to the same list, so a message told twice would fail the
  // comparison.
  await submitSubStep(assistant, MIGRATION_TYPE, { commit: true }).catch(showFailure);
  expect(shown).toEqual(messages);
  // A failed request must free the window too, or nothing more could be submitted.
  expect(assistant.state.backendRequestInProgress).toBe(false);
});

it("asks for the source's password until it is right, and then goes on", async () => {
  // "old" is refused, "nearly" is refused, and the empty password is accepted. This makes three
  // submissions, two prompts and two notifications.
  passwords = ["nearly", ""];
  const sent: unknown[] = [];
  const client: Answers["client"] = {
    planUpdateSubStep: async (id, { values }) => {
      sent.push(values?.password);
      return record(id, READY_TO_COMMIT);
    },
    // The commit judges the password sent last, since planCommit itself gets only the id.
    planCommit: async (id) =>
      sent.at(-1) === "" ? record(id, FINISHED) : record(id, ERROR, fault("Wrong", "password")),
    // Answers the refresh that follows a finished commit; its single record is the plan of length
    // 1 expected below.
    planUpdate: async () => [record(SOURCE_SELECTION, FINISHED)],
  };
  const assistant = await watchedAssistant({ client }, {});
  expect(await submitSourcePassword(assistant, "old")).toHaveLength(1);
  expect(sent).toEqual(["old", "nearly", ""]);
  expect(shown).toEqual(["ERROR: Wrong. Title", "ERROR: Wrong. Title"]);
});

it("gives up when no password comes", async () => {
  const client: Answers["client"] = {
    planUpdateSubStep: async (id) => record(id, READY_TO_COMMIT),
    // The fault names the password, so the commit asks again instead of closing the window, and
    // the queue is empty.
    planCommit: async (id) => record(id, ERROR, fault("Wrong", "password")),
  };
  const assistant = await watchedAssistant({ client }, {});
  await expect(submitSourcePassword(assistant, "old")).rejects.toThrow("has been canceled");
  expect(assistant.state.aborted).toBe(true);
});

it("keeps what a refused commit says of a setting, also for those who look into the error", async () => {
  const client: Answers["client"] = {
    planUpdateSubStep: async (id) => record(id, READY_TO_COMMIT),
    // The status stays IN_PROGRESS, yet a message of level ERROR makes the commit count as
    // refused.
    planCommit: async (id) => record(id, IN_PROGRESS, fault("NotAuthorizedOrNotFound", "type")),
  };
  const assistant = await watchedAssistant({ client }, {});
  // The caught error becomes the result, so that its class and cause can be examined.
  const error = await submitSubStep(assistant, MIGRATION_TYPE, { commit: true }).catch((e) => e);
  expect(error).toBeInstanceOf(SilentError);
  expect(String(error.cause)).toContain("NotAuthorizedOrNotFound");
  expect(assistant.state.targetOptionErrors).toMatchObject([{ option: "type" }]);
});

it("finds no fault with what was typed, as long as only the former text was seen", async () => {
  // The backend gives this same answer throughout; whether it counts depends on what was typed
  // since.
  const refused = record(MIGRATION_TYPE, IN_PROGRESS, fault("Choose a type", "type"));
  const client: Answers["client"] = {
    planUpdate: async () => [refused],
    planUpdateSubStep: async () => refused,
  };
  const assistant = await watchedAssistant({ client }, {});
  const messages = () => assistant.state.targetOptionErrors.length;
  await refreshFromBackend(assistant);
  expect(messages()).toBe(1);
  await assistant.setFormGroupValues({ type: "hot" });
  // The reply still complains, but the sub-step has been edited and this request submitted
  // nothing, so the complaint must not come back.
  await refreshFromBackend(assistant);
  expect(messages()).toBe(0);
  // Now the typed text itself was sent, so the same complaint applies to it and is held again.
  await submitSubStep(assistant, MIGRATION_TYPE, { commit: false });
  expect(messages()).toBe(1);
});
