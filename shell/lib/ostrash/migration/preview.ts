import {
  MigrationConnectivity,
  type MigrationPreview,
  MigrationType,
} from "../../../../protocol/migration-records";
import { defaultVersion } from "../engines/ostra/session/settings";
import type { TargetOptions } from "./target-options";

export const jumpHostName = "OstraJumpHost";

/** The bucket's name tells which migration it belongs to. */
export const bucketName = (projectId: string) => `ostra-migration-${projectId}`;

/** All that is going to happen, for the user to read before it does. */
export function previewOf(
  projectId: string,
  region: string,
  { hosting, database }: TargetOptions,
): MigrationPreview {
  const { name, shapeName, storageSizeGB, autoExpandStorage, vantorShapeName } = database;
  return {
    options: {
      region,
      migrationType: MigrationType.COLD,
      cloudConnectivity: MigrationConnectivity.NOT_SET,
      targetOstraOptions: {
        name,
        shapeName,
        storageSizeGB,
        autoExpandStorage,
        ostraVersion: defaultVersion,
        enableVantor: hasCluster(database),
        vantorShapeName,
        vantorClusterSize: database.vantorClusterSize,
        enableHA: database.enableHA,
      },
      targetHostingOptions: {
        computeName: jumpHostName,
        computeId: "",
        shapeName: hosting.shapeName,
        cpuCount: hosting.cpuCount,
        memorySizeGB: hosting.memorySizeGB,
        bucketName: bucketName(projectId),
      },
    },
    computeResolutionNotice: "",
  };
}

/** Without a shape the cluster is off, whatever its switch says. */
export const hasCluster = ({ enableVantor, vantorShapeName }: TargetOptions["database"]) =>
  enableVantor && vantorShapeName !== "";
