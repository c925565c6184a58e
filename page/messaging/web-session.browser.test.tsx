import { expect, it } from "vitest";
import { RunMode } from "../base";
import { WebSession } from "./web-session";

it("keeps credentials for the window, encrypted anew each time", async () => {
  const session = new WebSession();
  await expect.poll(() => session.authKey).toBeDefined();
  const credentials = { userName: "ann", password: "geheim" };
  await session.encryptCredentials(credentials);
  const first = sessionStorage.getItem("creds")!;
  await session.encryptCredentials(credentials);
  const second = sessionStorage.getItem("creds")!;
  expect(first).not.toBe(second);
  expect(await session.decryptCredentials()).toEqual(credentials);

  const entry = JSON.parse(second);
  entry.data[0] ^= 1;
  sessionStorage.setItem("creds", JSON.stringify(entry));
  expect(await session.decryptCredentials()).toBeUndefined();
  session.clearCredentials();
  expect(sessionStorage.getItem("creds")).toBeNull();
});

it("forgets everything but the run mode", () => {
  const session = new WebSession();
  session.runMode = RunMode.LocalUser;
  session.userName = "ann";
  session.setModuleSessionId("sqlEditor.1", "m1");
  session.setModuleSessionId("sqlEditor.2", "m2");
  session.setModuleSessionId("sqlEditor.2", "");
  expect([session.moduleSessionId("sqlEditor.1"), session.moduleSessionId("sqlEditor.2")]).toEqual([
    "m1",
    undefined,
  ]);
  session.clearSessionData();
  expect([session.userName, session.moduleSessionId("sqlEditor.1"), session.runMode]).toEqual([
    "",
    undefined,
    RunMode.LocalUser,
  ]);
});
