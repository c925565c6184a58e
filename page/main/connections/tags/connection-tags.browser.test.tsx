import { beforeEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { connectionBadgesKey, Settings } from "../../../app";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import { signIn } from "../testing/sign-in";
import { allBadges, badgeProblem, ConnectionBadgeEditor } from "./connection-badge-editor";
import { ConnectionTags } from "./connection-tags";

beforeEach(async () => {
  await signIn();
});

const stored = () => ShellInterface.dbConnections.listConnectionTags(1);

it("keeps names as they were typed, and the definitions of the last request", async () => {
  const last = { my_Tag: "#ff2d55", "Other-Tag": "#0a84ff" };
  const first = ConnectionTags.set({ a: "#ff2d55" });
  const second = ConnectionTags.set({ b: "#ff2d55" });
  await Promise.all([first, second, ConnectionTags.set(last)]);
  expect(await stored()).toEqual(last);
  ConnectionTags.loaded = false;
  expect(await ConnectionTags.load()).toEqual(last);

  const { dbConnections, users } = ShellInterface;
  await users.createUser("ann", "pass word", "");
  await users.authenticate("ann", "pass word");
  expect(await dbConnections.listConnectionTags(webSession.currentProfileId)).toEqual({});
  expect(await ConnectionTags.load()).toEqual({});
});

it("moves tags that stand in the settings into the backend's store", async () => {
  Settings.set(connectionBadgesKey, { " Old ": " #ff2d55 ", "": "#000000", blank: " " });
  expect(ConnectionTags.getCached()).toEqual({ Old: "#ff2d55" });
  const listen = async (change?: { key: string; value: unknown }) => {
    if (change?.key === connectionBadgesKey) ConnectionTags.updateCache(change.value);
    return true;
  };
  requisitions.register("settingsChanged", listen);
  expect(await ConnectionTags.load()).toEqual({ Old: "#ff2d55" });
  requisitions.unregister("settingsChanged", listen);
  expect(await stored()).toEqual({ Old: "#ff2d55" });
  expect(Settings.get(connectionBadgesKey)).toEqual({});
});

it.each([
  [{ Prod: "#ff2d55" }, undefined],
  [{ "": "#ff2d55" }, "Badge text must be between 1 and 16 characters."],
  [{ Prod: "#ff2d55", "prod ": "#ff2d55" }, "Badge text must be unique."],
])("finds in %j: %s", (badges, problem) => {
  expect(badgeProblem(badges)).toBe(problem);
});

it("takes a tag that was named but not added yet", async () => {
  let values = { badges: { prod: "#0a84ff" } };
  const change = (changed: typeof values) => {
    values = changed;
  };
  await render(<ConnectionBadgeEditor values={values} onDataChange={change} />);
  await page.getByPlaceholder("Badge text").fill("staging");
  expect(allBadges(values)).toEqual({ prod: "#0a84ff", staging: "#ff2d55" });
});
