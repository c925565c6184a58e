import { expect, it } from "vitest";
import {
  MigrationConnectivity,
  type MigrationPreview,
  MigrationType,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import { plannedSteps } from "./planned-steps";
import { percentDone, timeLeft } from "./progress";

it.each([
  [null, ""],
  [0, ""],
  [60, "less than 1 minute left"],
  [61, "about 1 minute left"],
  [90, "about 2 minutes left"],
  [3570, "about 1 hour left"],
  [3900, "about 1 hour 5 minutes left"],
  [7260, "about 2 hours 1 minute left"],
])("tells %s seconds as '%s'", (seconds, text) => expect(timeLeft(seconds)).toBe(text));

it.each([
  [{ current: null, total: 10 }, 0],
  [{ current: 3, total: 0 }, 0],
  [{ current: 1, total: 4 }, 25],
  [{ current: 1, total: 4, status: MigrationWorkStatus.FINISHED }, 100],
])("counts %o as %i percent", (stage, percent) => {
  expect(percentDone({ status: MigrationWorkStatus.IN_PROGRESS, ...stage })).toBe(percent);
});

const always = [
  "Provision Object Storage bucket",
  "Provision a jump host",
  "Provision DB System",
  "Export Data",
  "Import Data (from jump host)",
];
const tunnel = { cloudConnectivity: MigrationConnectivity.LOCAL_SSH_TUNNEL };

it("plans what the kind of migration and its target need", () => {
  const planned = (migrationType: MigrationType, more: object, cluster = false) =>
    plannedSteps({
      migrationType,
      targetOstraOptions: { enableHA: cluster, enableVantor: cluster },
      ...more,
    } as MigrationPreview["options"]);
  expect(planned(MigrationType.COLD, tunnel)).toEqual(always);
  expect(planned(MigrationType.HOT, tunnel, true)).toEqual([
    ...always,
    "Enable High-Availability",
    "Create SSH tunnel (automatic)",
    "Create Inbound Replication Channel",
    "Add Vantor Cluster",
    "Wait for DB System to catch up to source",
  ]);
});
