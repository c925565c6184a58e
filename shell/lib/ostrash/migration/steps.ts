import {
  MigrationSubStepId as Id,
  type MigrationStep,
  type MigrationSubStep,
} from "../../../../protocol/migration-records";

/** Everything that a migration consists of, as the assistant lists it. */
export const migrationSteps: readonly MigrationStep[] = [
  {
    id: 1000,
    caption: "Plan",
    items: [
      item(
        Id.SOURCE_SELECTION,
        "Source Database",
        "The server that is to be migrated. It is only read, never changed.",
      ),
      item(
        Id.MIGRATION_TYPE,
        "Migration Type",
        "Whether the source may go on changing while it is copied.",
      ),
      item(
        Id.SCHEMA_SELECTION,
        "Schema Selection",
        "What is copied: schemas, their objects and the accounts.",
      ),
      item(
        Id.MIGRATION_CHECKS,
        "Compatibility Checks",
        "Looks for whatever may work differently on the new server.",
      ),
      item(
        Id.NIMBRA_PROFILE,
        "Target Database",
        "Where the new DB System is made, and how large it is.",
      ),
      item(Id.PREVIEW_PLAN, "Preview", "All that is going to happen."),
    ],
  },
  {
    id: 2000,
    caption: "Provisioning",
    items: [
      item(
        Id.PROVISION_VCN,
        "Virtual Cloud Network",
        "Makes a network with a private and a public subnet, unless you have chosen one of your own.",
      ),
      item(
        Id.PROVISION_COMPARTMENT,
        "Compartment",
        "Makes the compartment that holds everything, unless you have chosen one of your own.",
      ),
      item(
        Id.PROVISION_COMPUTE,
        "Jump Host",
        "Starts the compute instance through which the data reach the DB System.",
      ),
      item(
        Id.PROVISION_BUCKET,
        "Object Storage Bucket",
        "Makes the bucket that takes the exported data.",
      ),
      item(Id.PROVISION_HELPER, "Jump Host Setup", "Prepares the jump host for its work."),
      item(
        Id.PROVISION_DBSYSTEM,
        "DB System",
        "Makes the new DB System with its administrator's account.",
      ),
      item(Id.PROVISION_VANTOR_CLUSTER, "Vantor Cluster", "Adds the cluster for fast queries."),
    ],
  },
  {
    id: 3000,
    caption: "Data Transfer",
    items: [
      item(
        Id.DUMP,
        "Export",
        "Copies all that you have chosen, as it is at one moment. The source stays in use.",
        "progress",
      ),
      item(
        Id.LOAD,
        "Import",
        "Brings the copies to the new DB System and counts their rows again.",
        "progress",
      ),
      item(Id.CONNECT_DBSYSTEM, "Connection Test", "Signs in to the new DB System."),
      item(
        Id.ENABLE_CRASH_RECOVERY,
        "Crash Recovery",
        "Switches on what was off while the data were imported.",
      ),
      item(Id.ENABLE_HA, "High Availability", "Adds two instances that stand by."),
    ],
  },
  {
    id: 4000,
    caption: "Replication",
    items: [
      item(
        Id.CREATE_SSH_TUNNEL,
        "SSH Tunnel",
        "Lets the new DB System reach the source.",
        "ssh-tunnel",
      ),
      item(Id.CHECK_DIRECT_NETWORK, "Network Check", "Tries the way from there to the source."),
      item(Id.CREATE_CHANNEL, "Replication Channel", "Lets changes of the source follow."),
    ],
  },
  {
    id: 5000,
    caption: "Finish",
    items: [
      item(Id.CONGRATS, "Your New DB System", "How to reach it, and what may be deleted now."),
      item(
        Id.MONITOR_CHANNEL,
        "Monitor Replication Progress",
        "How far the new DB System lies behind the source.",
        "monitor_channel",
      ),
    ],
  },
];

function item(
  id: Id,
  caption: string,
  help: string,
  type: MigrationSubStep["type"] = "",
): MigrationSubStep {
  return { id, caption, type, help };
}

/** Also of those that the assistant does not list. */
export const captionOf = (id: Id): string =>
  migrationSteps.flatMap(({ items }) => items).find((one) => one.id === id)?.caption ??
  { [Id.TARGET_OPTIONS]: "Target Options", [Id.CLEANUP]: "Cleanup" }[id as number] ??
  "Summary";
