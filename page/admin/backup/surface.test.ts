import { expect, it } from "vitest";
import type { BackupSetupState } from "../../../protocol/backup-records";
import { isLocalConnection, type SurfaceFacts, surfaceOf } from "./surface";
import { backupStatus } from "./testing/samples";

const empty = backupStatus({ configured: false });
const setupState = (needsSetup: boolean) => ({ needsSetup, status: null }) as BackupSetupState;

it.each<[string, Partial<SurfaceFacts>, string]>([
  ["a server elsewhere", { isAvailable: false, status: backupStatus() }, "unavailable"],
  ["nothing known yet", { isLoading: true }, "loading"],
  ["a status from before", { isLoading: true, status: backupStatus() }, "jobs"],
  ["a setup that was wanted and is there", { setup: "wanted", status: backupStatus() }, "jobs"],
  ["a home without a setup", { status: empty }, "setup"],
  ["a server that needs a setup", { setupState: setupState(true) }, "setup"],
  ["a failure", { loadError: "No." }, "setup"],
  ["a setup that was left", { status: empty, setup: "dismissed" }, "unconfigured"],
  ["a setup wanted again", { isLoading: true, setup: "wanted" }, "setup"],
  ["no need of a setup", { setupState: setupState(false) }, "unconfigured"],
])("for %s shows the right surface", (_, facts, surface) => {
  expect(surfaceOf({ isAvailable: true, isLoading: false, ...facts })).toBe(surface);
});

it.each([
  [{ options: {} }, true],
  [{ options: { host: " LocalHost " } }, true],
  [{ options: { host: "db.example.com" } }, false],
  [{ options: { host: "db.example.com", socket: "" } }, true],
  [{ options: { host: "localhost" }, useSSH: true }, false],
])("%j is local: %s", (connection, isLocal) => {
  expect(isLocalConnection(connection)).toBe(isLocal);
});
