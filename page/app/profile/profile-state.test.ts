import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { requisitions, webSession } from "../../messaging";
import { ProfileState } from "./profile-state";

let save: ReturnType<typeof vi.spyOn>;

beforeEach(() => {
  save = vi.spyOn(webSession, "saveProfile").mockImplementation(async (change) => {
    change?.(webSession.profile);
    return true;
  });
  ProfileState.connect();
  const state = { general: { slowQueriesExplainerSeen: true, closeConfirmation: null } };
  webSession.loadProfile({ id: 1, userId: 1, name: "", description: "", options: {}, state });
});

afterEach(async () => {
  await requisitions.execute("userLoggedOut");
  await requisitions.execute("applicationWillFinish");
  vi.restoreAllMocks();
});

it("remembers any path, and saves it when asked", async () => {
  expect(ProfileState.get("general.closeConfirmation", true)).toBe(true);
  expect(ProfileState.get("general.slowQueriesExplainerSeen", false)).toBe(true);
  expect(ProfileState.get("dbEditor.connectionBrowser.showGreeting", true)).toBe(true);
  await ProfileState.saveState();
  expect(save).not.toHaveBeenCalled();

  ProfileState.set("dbEditor.connectionBrowser.showGreeting", false);
  save.mockResolvedValueOnce(false);
  await ProfileState.saveState();
  await ProfileState.saveState();
  expect(save).toHaveBeenCalledTimes(2);
  expect(webSession.profile.state).toMatchObject({
    dbEditor: { connectionBrowser: { showGreeting: false } },
  });
});

it("forgets everything at once", async () => {
  const changed = vi.fn(() => true);
  requisitions.register("profileStateChanged", changed);
  await ProfileState.reset();
  expect(webSession.profile.state).toEqual({});
  expect(save).toHaveBeenCalledTimes(1);
  expect(changed).toHaveBeenCalledTimes(1);
});
