import {
  type MigrationConnectivity,
  type MigrationFilterOptions,
  type MigrationPreview,
  MigrationType,
} from "../../../../protocol/migration-records";
import { defaultVersion } from "../engines/ostra/session/settings";
import type { TargetOptions } from "./target-options";

export const jumpHostName = "OstraJumpHost";

/** The bucket's name tells which migration it belongs to. */
export const bucketName = (projectId: string) => `ostra-migration-${projectId}`;

interface PreviewedPlan {
  projectId: string;
  region: string;
  target: TargetOptions;
  type: MigrationType;
  connectivity: MigrationConnectivity;
  sourceUser: string;
  filter: MigrationFilterOptions["filter"];
}

/** All that is going to happen, for the user to read before it does. */
export function previewOf({
  projectId,
  region,
  target: { hosting, database },
  type,
  connectivity,
  sourceUser,
  filter,
}: PreviewedPlan): MigrationPreview {
  const { name, shapeName, storageSizeGB, autoExpandStorage, vantorShapeName } = database;
  const plain = (names: string[]) => names.map((one) => one.replaceAll("`", ""));
  return {
    options: {
      region,
      migrationType: type,
      cloudConnectivity: connectivity,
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
    ...(type === MigrationType.HOT && {
      channelInfo: {
        sourceUser,
        replicateIgnoreDb: plain(filter.schemas.exclude),
        replicateIgnoreTable: plain(filter.tables.exclude),
        replicateWildIgnoreTable: [],
      },
    }),
    computeResolutionNotice: "",
  };
}

/** Without a shape the cluster is off, whatever its switch says. */
export const hasCluster = ({ enableVantor, vantorShapeName }: TargetOptions["database"]) =>
  enableVantor && vantorShapeName !== "";
