import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { readSetting } from "../../base";
import { requisitions, webSession } from "../../messaging";
import { Settings } from "./settings";
import { assumedServerVersion, resultPageSize } from "./sql-settings";

const profile = (options: Record<string, unknown>) =>
  webSession.loadProfile({ id: 1, userId: 1, name: "", description: "", options, state: {} });

let save: ReturnType<typeof vi.spyOn>;

beforeEach(() => {
  vi.useFakeTimers();
  save = vi.spyOn(webSession, "saveProfile").mockImplementation(async (change) => {
    change?.(webSession.profile);
    return true;
  });
  Settings.connect();
});

afterEach(async () => {
  await requisitions.execute("userLoggedOut");
  await requisitions.execute("applicationWillFinish");
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it("answers the stored value, or the reader's own default", () => {
  profile({ editor: { showHidden: false, wordWrap: null } });
  expect(Settings.get("editor.showHidden", true)).toBe(false);
  expect(Settings.get("editor.wordWrap", "on")).toBe("on");
  expect(readSetting("editor.wordWrapColumn", 99)).toBe(99);
  expect(Settings.get("theming.currentTheme")).toBe("Auto");
  expect(() => Settings.get("editor.colour")).toThrow(
    "The settings path editor.colour addresses an unregistered setting.",
  );
  expect(() => Settings.set("edit.colour", 1)).toThrow('path "edit.colour" is invalid');
});

it.each([
  [{}, 1000, 80024],
  [{ sql: { limitRowCount: 0 }, editor: { dbVersion: "9.1.0" } }, undefined, 90100],
  [{ sql: { limitRowCount: 50 }, editor: { dbVersion: "latest" } }, 50, 80024],
])("reads %j as page size %s and server version %i", (options, size, version) => {
  profile(options);
  expect([resultPageSize(), assumedServerVersion()]).toEqual([size, version]);
});

it("announces each change and stores it once somebody has asked for a first save", async () => {
  profile({});
  const changes: unknown[] = [];
  requisitions.register("settingsChanged", async (change) => changes.push(change) > 0);
  Settings.set("editor.showHidden", true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(changes).toEqual([{ key: "editor.showHidden", value: true }]);
  expect(save).not.toHaveBeenCalled();

  await Settings.saveSettings();
  Settings.set("editor.wordWrap", "on");
  Settings.set("editor.wordWrapColumn", 80);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(save).toHaveBeenCalledTimes(2);
  expect(webSession.profile.options).toMatchObject({
    editor: { showHidden: true, wordWrap: "on", wordWrapColumn: 80 },
  });
});

it("keeps what the backend did not store for the next save, and asks it no more by itself", async () => {
  profile({});
  save.mockResolvedValueOnce(false);
  Settings.set("editor.showHidden", true);
  await Settings.saveSettings();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(save).toHaveBeenCalledTimes(1);
  // With the next backend the profile comes again.
  profile({ editor: { showHidden: false } });
  expect(Settings.get("editor.showHidden")).toBe(true);
  await Settings.saveSettings();
  expect(save).toHaveBeenCalledTimes(2);
});

it("waits for a save that is under way", async () => {
  profile({});
  let reply = (_stored: boolean) => {};
  save.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)));
  Settings.set("editor.showHidden", true);
  void Settings.saveSettings();
  const outcome = vi.fn();
  const waiting = Settings.saveSettings().then(outcome);
  await vi.advanceTimersByTimeAsync(1000);
  expect(outcome).not.toHaveBeenCalled();
  reply(true);
  await waiting;
  expect(save).toHaveBeenCalledTimes(1);
});
