import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setUi, sleep, type UiLayer, ui } from "../../base";
import { MessageScheduler, requisitions, webSession } from "../../messaging";
import { ScriptedBackend } from "../../messaging/testing/scripted-backend";
import { isSupportedVersion, SessionStart, type StartProblem } from "./session-start";

const profile = { id: 0, user_id: 0, name: "Default", description: "", options: {}, state: {} };

/** What has happened, in its order. */
let log: string[];
let backend: ScriptedBackend;
let session: SessionStart;
let version: number[];
let canSignIn: boolean;
let lastProblem: StartProblem | undefined;

requisitions.register("profileLoaded", async () => log.push("profileLoaded") > 0);

beforeEach(async () => {
  log = [];
  version = [8, 1, 0];
  canSignIn = true;
  webSession.clearSessionData();
  setUi({ ...ui, showErrorMessage: async (text) => log.push(text) } as UiLayer);
  session = new SessionStart({
    onProfileLoaded: () => log.push("shown"),
    onLoggedOut: () => log.push("logged out"),
    onLoginNeeded: () => log.push("login page"),
    onProblem: (problem) => {
      lastProblem = problem;
      if (problem) log.push(`problem: ${problem.message}`);
    },
  });
  backend = await ScriptedBackend.connect();
  backend.onRequest = (request) => {
    log.push(
      String(request.command ?? `${request.request} ${request.username}:${request.password}`),
    );
    const [major, minor, patch] = version;
    if (!request.command && !canSignIn) {
      backend.reply("ERROR", { msg: "The user database is locked." });
      return;
    }
    backend.reply("OK", { result: { major, minor, patch }, active_profile: profile });
    backend.reply("OK", { done: true });
  };
});

afterEach(() => session.dispose());

async function announce(fields: object, msg = "New session") {
  const announcement = { session_uuid: "s", local_user_mode: true, active_profile: profile };
  const state = { request_state: { type: "OK", msg } };
  backend.line(JSON.stringify({ ...announcement, ...state, ...fields }));
  await expect.poll(() => log.at(-1)).toMatch(/^(shown|login page|logged out|problem: .*)$/);
}

const check = "gui.core.get_backend_information";
const signIn = "authenticate LocalAdministrator:";

it("takes the profile of a new local session once the version is known", async () => {
  await announce({});
  expect(log).toEqual([check, "profileLoaded", "shown"]);
  expect(webSession.userName).toBe("LocalAdministrator");

  log = [];
  await announce({});
  expect(log).toEqual(["profileLoaded", "shown"]);
});

it("starts a session once that is announced twice", async () => {
  void announce({});
  await announce({});
  await expect.poll(() => log).toEqual([check, "profileLoaded", "shown"]);
});

it("signs the local user in when no profile is announced", async () => {
  await announce({ active_profile: { id: -1, user_id: -1 } });
  expect(log).toEqual([signIn, "profileLoaded", check, "profileLoaded", "shown"]);
});

it("says why the local user could not be signed in, and tries again", async () => {
  canSignIn = false;
  await announce({ active_profile: null });
  expect(log.at(-1)).toContain("The user database is locked.");
  canSignIn = true;
  lastProblem?.retry();
  await expect.poll(() => log.at(-1)).toBe("shown");
});

it("takes up a recovered session without a look at the version", async () => {
  version = [8, 0, 40];
  await announce({}, "Session recovered");
  expect(log).toEqual(["profileLoaded", "shown"]);
});

it("starts a backend again that ends while the page is in use", async () => {
  await announce({});
  log = [];
  setUi({ ...ui, showWarningMessage: async (text) => log.push(text) } as UiLayer);
  const connect = vi.spyOn(backend, "connect");
  backend.end();
  await expect.poll(() => connect).toHaveBeenCalled();
  expect(log).toEqual([expect.stringContaining("ended unexpectedly")]);
  await announce({});
  expect(log.slice(1)).toEqual([check, "profileLoaded", "shown"]);
});

it("connects no more by itself after the page has ended the connection on purpose", async () => {
  await announce({});
  const connect = vi.spyOn(backend, "connect");
  MessageScheduler.get.disconnect();
  await sleep(50);
  expect(connect).not.toHaveBeenCalled();
  await MessageScheduler.get.connect();
  log = [];
  await announce({});
  expect(log).toEqual([check, "profileLoaded", "shown"]);
});

it.each([
  [
    { userName: "ann", password: "secret" },
    ["authenticate ann:secret", "profileLoaded", check, "profileLoaded", "shown"],
  ],
  [undefined, ["logged out"]],
])("signs in again with the credentials %j when the backend has ended", async (kept, expected) => {
  vi.spyOn(webSession, "decryptCredentials").mockResolvedValueOnce(kept);
  setUi({ ...ui, showWarningMessage: async () => undefined } as UiLayer);
  const nobody = { local_user_mode: false, active_profile: null };
  await announce(nobody);
  await requisitions.execute("userAuthenticated", profile as never);
  const connect = vi.spyOn(backend, "connect");
  backend.end();
  await expect.poll(() => connect).toHaveBeenCalled();
  log = [];
  await announce(nobody);
  expect(log).toEqual(expected);
});

it("leaves other users to the login page", async () => {
  await announce({ local_user_mode: false, active_profile: null });
  expect(log).toEqual(["login page"]);
});

it.each([
  [[8, 0, 40], "8.0.40"],
  [[], "0.0.0"],
])("refuses the shell %j", async (parts, text) => {
  version = parts;
  await announce({});
  expect(log).toEqual([
    check,
    `The connected shell has an unsupported version: ${text}`,
    expect.stringContaining("8.1 or newer"),
  ]);
});

it("compares major and minor version alone", () => {
  const versions = [
    [9, 0, 0],
    [8, 1, 0],
    [7, 9, 9],
    [8, 0, 99],
  ];
  expect(versions.map(isSupportedVersion)).toEqual([true, true, false, false]);
});
