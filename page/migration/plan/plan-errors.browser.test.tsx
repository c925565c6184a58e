import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import {
  type MigrationMessage,
  MigrationMessageLevel,
  MigrationSubStepId,
  type MigrationSubStepState,
} from "../../../protocol/migration-records";
import {
  generalMessages,
  getSourceSelectionCommitErrorAction,
  getSourceSelectionCommitErrorDialogContent,
  replaceSettingErrors,
} from "./plan-errors";
import { SettingErrors } from "./setting-errors";

const { ERROR, INFO, WARNING } = MigrationMessageLevel;

const fault = (message: string, input?: string, more: Partial<MigrationMessage> = {}) => ({
  level: ERROR,
  type: input ? "BadUserInput" : "",
  title: "",
  message,
  info: input ? { input } : {},
  ...more,
});

const reply = (id: MigrationSubStepId, ...errors: MigrationMessage[]) =>
  ({ id, errors }) as MigrationSubStepState;

it("keeps messages beside their settings until their own sub-step is answered", () => {
  const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;
  const own = { level: ERROR, title: "", message: "No rights", option: "hosting.compartmentId" };
  const first = replaceSettingErrors(
    [own],
    [reply(TARGET_OPTIONS, fault("Too small", "hosting.shapeName"), fault("Broken"))],
  );
  const second = replaceSettingErrors(first, [reply(NIMBRA_PROFILE, fault("Gone", "profile"))]);
  expect(second.map(({ message, option }) => [option, message])).toEqual([
    ["hosting.compartmentId", "No rights"],
    ["hosting.configTemplate", "Too small"],
    ["profile", "Gone"],
  ]);
  expect(replaceSettingErrors(second, [reply(TARGET_OPTIONS), reply(NIMBRA_PROFILE)])).toEqual([
    own,
  ]);
});

it("notifies of what stands beside no setting in view", () => {
  const messages = [
    fault("seen", "profile"),
    fault("hidden", "region"),
    fault("nameless", undefined, { type: "InvalidParameter" }),
    fault("quiet", undefined, { level: INFO }),
  ];
  const shown = generalMessages(messages, (setting) => setting === "profile");
  expect(shown.map(({ message }) => message)).toEqual(["hidden", "nameless"]);
});

it.each([
  [[fault("Wrong", "password"), fault("Empty", "password")], "retry-password"],
  [[fault("Wrong", "password"), fault("Too old")], "close-assistant"],
  [[], "close-assistant"],
])("asks again only for a wrong password", (messages, action) => {
  expect(getSourceSelectionCommitErrorAction(messages)).toBe(action);
});

it("tells the faults of the source in plain lines", () => {
  const list = "Do this:<ul><li>first  <b>step</b></li><li>second</li></ul>";
  expect(
    getSourceSelectionCommitErrorDialogContent([fault(list, undefined, { title: "Too old" })]),
  ).toEqual({ prompt: "Too old", description: ["Do this:", "- first step", "- second"] });
  expect(getSourceSelectionCommitErrorDialogContent([])).toEqual({ prompt: "" });
});

it("shows only breaks, code and lists of a message as such", async () => {
  const message = 'a<br>b <code>c</code> <img src="x" onerror="alert(1)"><ul><li>one</li></ul>';
  const targetOptionErrors = [
    { level: WARNING, title: "<ul><li>t</li></ul>", message, option: "type" },
    { level: ERROR, title: "", message: "elsewhere", option: "profile" },
  ];
  const { container } = await render(
    <SettingErrors setting="type" state={{ targetOptionErrors }} />,
  );
  expect(container.querySelector(".input-errors")?.innerHTML).toBe(
    '<div class="input-warning">⚠️ <h5>&lt;ul&gt;&lt;li&gt;t&lt;/li&gt;&lt;/ul&gt;</h5>' +
      'a<br>b <code>c</code> &lt;img src="x" onerror="alert(1)"&gt;<ul><li>one</li></ul></div>',
  );
});
