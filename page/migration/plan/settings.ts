import {
  defaultConfigTemplate,
  MigrationSubStepId,
  type MigrationValue,
} from "../../../protocol/migration-records";

/** All that the user sets, by dotted name. A switch holds its own name when it is on. */
export type FormValues = Record<string, string | undefined>;

export const defaultFormValues: FormValues = {
  "hosting.compartmentId": "create_new",
  "hosting.configTemplate": defaultConfigTemplate,
  "database.storageSizeGB": "50",
  "database.enableVantor": "database.enableVantor",
  "database.vantorClusterSize": "1",
  "database.enableHA": "database.enableHA",
  "hosting.cpuCount": "1",
  "hosting.keepCompute": "hosting.keepCompute",
  "database.enableRestService": "database.enableRestService",
  "database.adminUsername": "admin",
};

/** The settings that a sub-step sends. Type, checks and schemas have forms of their own. */
export const inputNames: Partial<Record<MigrationSubStepId, readonly string[]>> = {
  [MigrationSubStepId.NIMBRA_PROFILE]: ["profile", "configFile", "region"],
  [MigrationSubStepId.SOURCE_SELECTION]: ["sourceUri", "password"],
  [MigrationSubStepId.TARGET_OPTIONS]: [
    "hosting.compartmentId",
    "hosting.networkCompartmentId",
    "hosting.createVcn",
    "hosting.vcnId",
    "hosting.privateSubnet.id",
    "hosting.publicSubnet.id",
    "database.shapeName",
    "database.storageSizeGB",
    "database.enableVantor",
    "database.vantorShapeName",
    "database.vantorClusterSize",
    "database.enableHA",
    "hosting.shapeName",
    "hosting.cpuCount",
    "hosting.memorySizeGB",
    "hosting.onPremisePublicCidrBlock",
    "database.name",
    "database.contactEmails",
    "database.adminUsername",
    "database.adminPassword",
    "database.adminPasswordConfirm",
    "database.enableRestService",
    "database.enableBackup",
    "database.autoExpandStorage",
  ],
};

/** Settings that travel as something else than their text, also those that were never set. */
const conversions: Record<string, (value: string | undefined) => MigrationValue> = {
  "database.storageSizeGB": integer,
  "database.vantorClusterSize": integer,
  "hosting.memorySizeGB": integer,
  "hosting.cpuCount": (value) => Number.parseFloat(value || "0") || 0,
  "hosting.createVcn": isOn,
  "database.enableHA": isOn,
  "database.enableVantor": isOn,
  "database.enableRestService": isOn,
  "database.enableBackup": isOn,
  "database.autoExpandStorage": isOn,
  "database.vantorShapeName": (value) => (value === "0" ? "" : (value ?? "")),
};

/** A setting as the backend takes it. */
export function sentValue(name: string, value: string | undefined): MigrationValue {
  if (Object.hasOwn(conversions, name)) return conversions[name](value);
  return value === "create_new" ? "" : (value ?? "");
}

function integer(value: string | undefined): number {
  return Number.parseInt(value || "0", 10);
}

export function isOn(value: string | undefined): boolean {
  return value !== undefined && !["", "0", "false"].includes(value);
}
