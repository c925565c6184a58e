/*
 * Checks that the migration assistant is started only with a password that the connection test
 * accepts. The user interface and the remote target are replaced before each test and reset
 * afterwards; whatever is sent to the host lands in `toHost`, so an empty list shows that nothing
 * was started.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type ConnectionDetails, DBType, setUi, ui } from "../../../base";
import { requisitions, ShellInterface } from "../../../messaging";
import { startMigrationAssistantForConnection } from "./start-migration";

const details = {
  id: 7,
  dbType: DBType.Ostra,
  caption: "Shop",
  options: { user: "ann", host: "db" },
} as ConnectionDetails;

const requestPassword = vi.fn<typeof ui.requestPassword>();
const showErrorMessage = vi.fn(async () => {});
/**
 * Kept at load time, before the first `setUi`, so that `afterEach` can put the same object back.
 */
const formerUi = ui;
let toHost: unknown[];
beforeEach(() => {
  vi.clearAllMocks();
  setUi({ ...formerUi, requestPassword, showErrorMessage });
  toHost = [];
  requisitions.setRemoteTarget({ postMessage: ({ data }) => void toHost.push(data) });
});
afterEach(() => {
  setUi(formerUi);
  requisitions.setRemoteTarget();
  vi.restoreAllMocks();
});

it.each([
  ["an empty password is one", "", true],
  ["a cancelled question ends it", undefined, false],
])("starts only with a password that fits: %s", async (_, password, isStarted) => {
  const test = vi.spyOn(ShellInterface.dbConnections, "testConnection").mockResolvedValue();
  requestPassword.mockResolvedValue(password);
  expect(await startMigrationAssistantForConnection(details)).toBe(isStarted);
  // Undefined must end it before the server is asked, while "" has to reach the connection test
  // and the host unchanged.
  expect(test.mock.calls).toEqual(isStarted ? [[7, ""]] : []);
  expect(toHost).toEqual(isStarted ? [{ ...details, password: "" }] : []);
});

it("tells why the server does not let the user in, and starts nothing", async () => {
  const denied = new Error("Access denied");
  vi.spyOn(ShellInterface.dbConnections, "testConnection").mockRejectedValue(denied);
  requestPassword.mockResolvedValue("wrong");
  expect(await startMigrationAssistantForConnection(details)).toBe(false);
  expect(showErrorMessage).toHaveBeenCalledWith("Connection Error: Access denied");
  expect(toHost).toEqual([]);
});
