import { expect, it } from "vitest";
import { ShellInterface, webSession } from "../../messaging";
import { signIn } from "../../messaging/testing/sign-in";
import { ProfileSection } from "./profile-section";

it("keeps what another window has stored meanwhile, and every key as written", async () => {
  await signIn();
  const mine = new ProfileSection("options");
  const theirs = await ShellInterface.users.getProfile(webSession.currentProfileId);
  theirs!.options = { editor: { wordWrap: "on", wordWrapColumn: 100 }, my_key: { "a-b": 1 } };
  await ShellInterface.users.updateProfile(theirs!);

  mine.set("editor.wordWrapColumn", 80);
  expect(await mine.save()).toBe(true);
  const stored = await ShellInterface.users.getProfile(webSession.currentProfileId);
  expect(stored?.options).toEqual({
    editor: { wordWrap: "on", wordWrapColumn: 80 },
    my_key: { "a-b": 1 },
  });
});
