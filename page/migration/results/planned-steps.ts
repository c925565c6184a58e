import {
  MigrationConnectivity,
  type MigrationPreview,
  MigrationType,
} from "../../../protocol/migration-records";

/** What the backend will do, in words for the user. */
export function plannedSteps({
  cloudConnectivity,
  migrationType,
  targetOstraOptions: { enableHA, enableVantor },
}: MigrationPreview["options"]): string[] {
  const isHot = migrationType === MigrationType.HOT;
  const steps: Array<[step: string, isPlanned: boolean]> = [
    ["Provision Object Storage bucket", true],
    ["Provision a jump host", true],
    ["Provision DB System", true],
    ["Export Data", true],
    ["Import Data (from jump host)", true],
    ["Enable High-Availability", enableHA],
    ["Create SSH tunnel (manual)", isHot && cloudConnectivity === MigrationConnectivity.SSH_TUNNEL],
    [
      "Create SSH tunnel (automatic)",
      isHot && cloudConnectivity === MigrationConnectivity.LOCAL_SSH_TUNNEL,
    ],
    ["Create Inbound Replication Channel", isHot],
    ["Add Vantor Cluster", enableVantor],
    ["Wait for DB System to catch up to source", isHot],
  ];
  return steps.filter(([, isPlanned]) => isPlanned).map(([step]) => step);
}
