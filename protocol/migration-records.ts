/**
 * What the migration assistant and the backend tell each other. Keys travel in snake case, but for
 * those that end in capitals and for everything inside `values`: these travel as they stand.
 */

export enum MigrationCommand {
  MigrationInfo = "gui.migration.info",
  MigrationVersion = "gui.migration.version",
  MigrationWorkStart = "gui.migration.work_start",
  MigrationWorkAbort = "gui.migration.work_abort",
  MigrationWorkClean = "gui.migration.work_clean",
  MigrationWorkStatus = "gui.migration.work_status",
  MigrationWorkRetry = "gui.migration.work_retry",
  MigrationSkipTransactions = "gui.migration.skip_transactions",
  MigrationFetchLogs = "gui.migration.fetch_logs",
  MigrationGetSteps = "gui.migration.get_steps",
  MigrationNewProject = "gui.migration.new_project",
  MigrationOpenProject = "gui.migration.open_project",
  MigrationCloseProject = "gui.migration.close_project",
  MigrationListProjects = "gui.migration.list_projects",
  MigrationPlanUpdate = "gui.migration.plan_update",
  MigrationPlanGetDataItem = "gui.migration.plan_get_data_item",
  MigrationPlanUpdateSubStep = "gui.migration.plan_update_sub_step",
  MigrationPlanCommit = "gui.migration.plan_commit",
  MigrationNimbraSignIn = "gui.migration.nimbra_sign_in",
}

/** The thousands tell the step that a sub-step belongs to. */
export enum MigrationSubStepId {
  ORCHESTRATION = 0,
  SOURCE_SELECTION = 1010,
  MIGRATION_TYPE = 1020,
  SCHEMA_SELECTION = 1021,
  MIGRATION_CHECKS = 1030,
  NIMBRA_PROFILE = 1040,
  TARGET_OPTIONS = 1050,
  PREVIEW_PLAN = 1100,
  PROVISION_VCN = 2010,
  PROVISION_COMPARTMENT = 2020,
  PROVISION_COMPUTE = 2030,
  PROVISION_BUCKET = 2040,
  PROVISION_HELPER = 2050,
  PROVISION_DBSYSTEM = 2060,
  PROVISION_VANTOR_CLUSTER = 2070,
  DUMP = 3010,
  LOAD = 3020,
  CONNECT_DBSYSTEM = 3030,
  ENABLE_CRASH_RECOVERY = 3040,
  ENABLE_HA = 3050,
  CREATE_SSH_TUNNEL = 4010,
  CHECK_DIRECT_NETWORK = 4020,
  CREATE_CHANNEL = 4030,
  CONGRATS = 5010,
  MONITOR_CHANNEL = 5020,
  CLEANUP = 5090,
  FINAL_SUMMARY = 5100,
}

/** The state of a sub-step of the plan. */
export enum MigrationSubStepStatus {
  NOT_STARTED = "NOT_STARTED",
  IN_PROGRESS = "IN_PROGRESS",
  READY_TO_COMMIT = "READY_TO_COMMIT",
  FINISHED = "FINISHED",
  ERROR = "ERROR",
}

/** The state of the whole work and of each of its stages. */
export enum MigrationWorkStatus {
  NOT_STARTED = "not_started",
  IN_PROGRESS = "in_progress",
  /** The target can be used, and changes of the source still follow. */
  READY = "ready",
  FINISHED = "finished",
  ABORTED = "aborted",
  ERROR = "error",
}

export enum MigrationMessageLevel {
  ERROR = "ERROR",
  WARNING = "WARNING",
  NOTICE = "NOTICE",
  INFO = "INFO",
  VERBOSE = "VERBOSE",
}

export enum MigrationType {
  COLD = "cold",
  HOT = "hot",
}

/** How the target reaches the source of a hot migration. */
export enum MigrationConnectivity {
  NOT_SET = "",
  SITE_TO_SITE = "site-to-site",
  SSH_TUNNEL = "ssh-tunnel",
  LOCAL_SSH_TUNNEL = "local-ssh-tunnel",
}

export enum MigrationObjectType {
  SCHEMA_TABLES = "tables",
  SCHEMA_ROUTINES = "routines",
  SCHEMA_TRIGGERS = "triggers",
  SCHEMA_EVENTS = "events",
  SCHEMA_LIBRARIES = "libraries",
}

export enum MigrationCheckStatus {
  PENDING = "PENDING",
  RUNNING_UPGRADE_CHECKS = "RUNNING_UPGRADE_CHECKS",
  RUNNING_COMPATIBILITY_CHECKS = "RUNNING_COMPATIBILITY_CHECKS",
  DONE = "DONE",
  ABORTED = "ABORTED",
  ERROR = "ERROR",
}

/** A step with its sub-steps, in the order in which they are shown. */
export interface MigrationStep {
  id: number;
  caption: string;
  items: MigrationSubStep[];
}

export interface MigrationSubStep {
  id: MigrationSubStepId;
  caption: string;
  /** Selects how the work is shown. */
  type: "progress" | "progress-precise" | "monitor_channel" | "ssh-tunnel" | "";
  /** With markup. */
  help: string;
}

export interface MigrationProject {
  /** Empty when no project is open. */
  id: string;
  /** The name of the source's connection. */
  name: string;
  /** Host and port of the source. */
  source: string;
  /** Whether it is over and its window closed: the next migration of that source begins anew. */
  isDone?: boolean;
}

export type MigrationValue =
  string | number | boolean | null | MigrationValue[] | { [name: string]: MigrationValue };

/** The settings of one sub-step. */
export type MigrationValues = Record<string, MigrationValue>;

/** What the page asks of a sub-step. With the id alone it is opened and answers its defaults. */
export interface MigrationSubStepConfig {
  id: MigrationSubStepId;
  values?: MigrationValues;
}

export interface MigrationMessage {
  level: MigrationMessageLevel;
  /** "BadUserInput" and "InvalidParameter" mark a fault of one setting, which `info.input` names. */
  type: string;
  title: string;
  /** May hold the elements br, code, ul and li. */
  message: string;
  info: { input?: string; [fact: string]: unknown };
}

export interface MigrationSubStepState<Data = unknown> {
  id: MigrationSubStepId;
  status: MigrationSubStepStatus;
  /** Without passwords: these never come back. */
  values: MigrationValues;
  /** By sub-step, see `MigrationStepData`. */
  data?: Data;
  errors: MigrationMessage[];
}

/** What the sub-steps of the plan tell beside their values. */
export interface MigrationStepData {
  [MigrationSubStepId.SOURCE_SELECTION]: { serverInfo: MigrationServerInfo };
  [MigrationSubStepId.MIGRATION_TYPE]: {
    allowedTypes: MigrationType[];
    allowedConnectivity: MigrationConnectivity[];
  };
  [MigrationSubStepId.SCHEMA_SELECTION]: { contents: { schemas: string[]; accounts: string[] } };
  [MigrationSubStepId.MIGRATION_CHECKS]: {
    checkStatus: MigrationCheckStatus;
    checkProgress: MigrationCheckProgress;
    issues: MigrationIssue[];
  };
  [MigrationSubStepId.TARGET_OPTIONS]: {
    /** With markup. */
    compartmentPath: string;
    networkCompartmentPath: string;
    allowCreateNewVcn: boolean;
  };
  [MigrationSubStepId.PREVIEW_PLAN]: MigrationPreview;
}

export interface MigrationServerInfo {
  serverType: string;
  version: string;
  versionComment: string;
  schemaCount: number;
  replicationStatus: string;
  /** In bytes. */
  dataSize: number;
}

export interface MigrationCheckProgress {
  completed: number;
  total: number;
  /** Counts from 0; -1 before the first. */
  currentCheck: number;
  completedChecks: number;
  totalChecks: number;
  currentCheckTitle: string;
  detail: string;
}

export interface MigrationIssue {
  checkId: string;
  level: MigrationMessageLevel;
  title: string;
  /** With markup. */
  description: string;
  /** Each a kind, a colon and a name. */
  objects: string[];
  /** "EXCLUDE_OBJECT" and "IGNORE", the proposed one first. */
  choices: string[];
}

export interface MigrationFilterList {
  include: string[];
  exclude: string[];
}

export type MigrationFilterKind =
  "schemas" | "tables" | "views" | "routines" | "events" | "libraries" | "triggers" | "users";

/** The values of the schema selection. */
export interface MigrationFilterOptions {
  migrateTriggers: boolean;
  migrateRoutines: boolean;
  migrateLibraries: boolean;
  migrateEvents: boolean;
  migrateUsers: boolean;
  filter: Record<MigrationFilterKind, MigrationFilterList>;
}

/** The object lists of a schema: `tables` and `views` for "tables", else `objects`. */
export interface MigrationSchemaObjects {
  tables?: string[];
  views?: string[];
  objects?: string[];
}

export interface MigrationPreview {
  options: {
    region: string;
    migrationType: MigrationType;
    cloudConnectivity: MigrationConnectivity;
    targetOstraOptions: {
      name: string;
      shapeName: string;
      storageSizeGB: number;
      autoExpandStorage: boolean;
      ostraVersion: string;
      enableVantor: boolean;
      vantorShapeName: string;
      vantorClusterSize: number;
      enableHA: boolean;
    };
    targetHostingOptions: {
      computeName: string;
      /** Set when a compute instance is used that was there before. */
      computeId: string;
      shapeName: string;
      cpuCount: number;
      memorySizeGB: number;
      bucketName: string;
    };
  };
  /** Of a hot migration. */
  channelInfo?: {
    sourceUser: string;
    replicateIgnoreDb: string[];
    replicateIgnoreTable: string[];
    replicateWildIgnoreTable: string[];
  };
  computeResolutionNotice: string;
}

export interface MigrationWorkState {
  status: MigrationWorkStatus;
  summary: MigrationSummary;
  stages: MigrationWorkStage[];
}

export interface MigrationWorkStage {
  stage: MigrationSubStepId;
  caption: string;
  enabled: boolean;
  status: MigrationWorkStatus;
  errors: string[];
  current: number | null;
  total: number;
  /** Seconds left. */
  eta: number | null;
  message: string;
  info: {
    /** Of "monitor_channel". */
    gtidBacklogSize?: number;
    status?: string;
    details?: string;
    /** Of "ssh-tunnel". */
    command?: string;
  };
  /** The number of lines in the stage's log. */
  logItems: number;
}

/** Facts about the migration, as far as they are known by now. */
export interface MigrationSummary {
  region?: string;
  sourceVersion?: string;
  sourceHost?: string;
  sourcePort?: number;
  migrationType?: MigrationType;
  cloudConnectivity?: MigrationConnectivity;
  /** Known only when the data have arrived there. */
  dbSystemId?: string;
  dbSystemName?: string;
  dbSystemIP?: string;
  dbSystemVersion?: string;
  adminUser?: string;
  fullCompartmentName?: string;
  jumpHostId?: string;
  jumpHostPublicIP?: string;
  jumpHostKeyPath?: string;
  createdJumpHost?: boolean;
  bucketName?: string;
  bucketNamespace?: string;
  createdBucket?: boolean;
}

/** Some lines of a stage's log. */
export interface MigrationLogSlice {
  /** Where the next slice begins, in lines. */
  lastOffset: number;
  /** Without a last line break. */
  data: string;
}

export interface MigrationCleanOptions {
  deleteBucket: boolean;
  deleteJumpHost: boolean;
}

/** What the sign-in tells while it runs. */
export interface MigrationSignInInfo {
  message: string;
  /** The address of the cloud's sign-in page. */
  info?: { url?: string };
}

export interface MigrationConfigTemplate {
  databaseShapes: {
    name: string;
    enableHA?: boolean;
    enableBackup?: boolean;
    autoExpandStorage?: boolean;
  };
  vantorCluster: { shapeName: string; clusterSize: number };
  computeShapes: { shape: string; ncpus: number; memoryInGBs: number };
}

const flexible = "Node.General.K7.Elastic";
const forProduction = { enableHA: true, enableBackup: true, autoExpandStorage: true };

const small: MigrationConfigTemplate = {
  databaseShapes: { name: "Ostra.2" },
  vantorCluster: { shapeName: "Vantor.32GB", clusterSize: 1 },
  computeShapes: { shape: flexible, ncpus: 2, memoryInGBs: 24 },
};
const standard: MigrationConfigTemplate = {
  databaseShapes: { name: "Ostra.8" },
  vantorCluster: { shapeName: "Vantor.32GB", clusterSize: 2 },
  computeShapes: { shape: flexible, ncpus: 4, memoryInGBs: 48 },
};
const large: MigrationConfigTemplate = {
  databaseShapes: { name: "Ostra.64" },
  vantorCluster: { shapeName: "Vantor.512GB", clusterSize: 4 },
  computeShapes: { shape: flexible, ncpus: 12, memoryInGBs: 96 },
};

const production = (template: MigrationConfigTemplate): MigrationConfigTemplate => ({
  ...template,
  databaseShapes: { ...template.databaseShapes, ...forProduction },
});

export const defaultConfigTemplate = "Standard Development Setup - 8 ECPU, 64GB RAM, 4Gbps NET";

/** Chosen as soon as the user picks a shape by hand. */
export const customConfigTemplate = "Custom";

const smallClusters: Record<string, number> = { "Vantor.Free": 1, "Vantor.32GB": 16 };

/** How many nodes a Vantor cluster of a shape can have. */
export const vantorNodeLimit = (shape: string): number => smallClusters[shape] ?? 512;

/** Proposals for the target, by their captions. */
export const MigrationConfigTemplates: Readonly<Record<string, MigrationConfigTemplate>> = {
  "Always Free - 2 ECPU, 8 GB RAM, 1Gbps NET": {
    databaseShapes: { name: "Ostra.Free" },
    vantorCluster: { shapeName: "Vantor.Free", clusterSize: 1 },
    computeShapes: { shape: "Node.General.R2.Elastic", ncpus: 2, memoryInGBs: 12 },
  },
  "Small Development Setup - 2 ECPU, 16GB RAM, 1Gbps NET": small,
  [defaultConfigTemplate]: standard,
  "Large Development Setup - 64 ECPU, 512GB RAM, 32Gbps NET": large,
  "Small Production Workload - 2 ECPU, 16GB RAM, 1Gbps NET": production(small),
  "Standard Production Workload - 8 ECPUs, 64GB RAM, 4Gbps NET": production(standard),
  "Heavy Production Workload - 64 ECPUs, 512GB RAM, 32Gbps NET": production(large),
  [customConfigTemplate]: standard,
};
