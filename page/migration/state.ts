import {
  type MigrationMessageLevel,
  type MigrationProject,
  type MigrationStepData,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  type MigrationSummary,
  type MigrationValues,
  MigrationWorkStatus,
} from "../../protocol/migration-records";
import { appParameters, uuid } from "../base";
import type { VeskCompartment, VeskResource } from "../messaging";
import { defaultFormValues, type FormValues } from "./plan/settings";
import type { Tile } from "./plan/step-tree";
import type { ShapeSet } from "./target/shapes-helper";

/** The server whose data is migrated. */
export interface DatabaseSource {
  name: string;
  user: string;
  host: string;
  port: string;
  id: string;
  /** Only when the host has handed one over. An empty one is a password, too. */
  password?: string;
}

/** A message beside the setting that it concerns. */
export interface TargetOptionError {
  level: MigrationMessageLevel;
  title: string;
  message: string;
  /** The setting's name. */
  option: string;
  /** The sub-step whose reply has brought it; its next reply replaces it. */
  subStepId?: MigrationSubStepId;
  /** Names a message that the window has made by itself. */
  syntheticId?: string;
}

/** What to leave out of the migration, as the schema selection keeps it. */
export interface SchemaFilter {
  getOptions(): MigrationValues;
  setOptions(options: MigrationValues): void;
}

export interface SignInInfo {
  message: string;
  info?: { url?: string; [member: string]: unknown };
}

type BySubStep<Value> = Partial<Record<MigrationSubStepId, Value>>;

/** All that the window knows. Parts of the window may declare further fields of their own here. */
export interface MigrationState {
  // Steps and navigation.
  tiles: Tile[];
  /** The number of the step that goes on; a click on a tile brings another one into view. */
  currentStep: number;
  overrideCurrentStep?: number;
  currentSubStepId?: MigrationSubStepId;
  lastSubStepId?: MigrationSubStepId;
  expandedSections: ReadonlySet<string>;

  // The source and its project.
  databaseSource: DatabaseSource;
  /** JSON text of what the host has told of the source, without its password. */
  migrationSource?: string;
  project?: MigrationProject;
  projects?: MigrationProject[];
  /** The window has given up and shows nothing. */
  aborted?: boolean;

  // The plan.
  formGroupValues: FormValues;
  backendState: BySubStep<MigrationSubStepState>;
  /** The settings of each sub-step as the backend holds them, to tell what has been edited. */
  heldSettings: BySubStep<string>;
  planStepData: {
    compartmentPath?: string;
    networkCompartmentPath?: string;
    allowCreateNewVcn?: string;
  };
  targetOptionErrors: TargetOptionError[];
  filterInfo: SchemaFilter;
  issueResolution: Record<string, string>;
  expandedIssues: Record<string, boolean>;
  backendRequestInProgress: boolean;
  backendRequestStatusMessage?: string;
  /** From a click on "Next" until the next sub-step is open. */
  isAdvancing: boolean;

  // The work.
  /** From a click on "Start" until the work has come to its end. */
  migrationInProgress: boolean;
  isMonitoring: boolean;
  /** The host keeps the windows open. */
  hostIsLocked: boolean;
  migrationStatus: MigrationWorkStatus;
  summaryInfo: MigrationSummary;
  deleteJumpHost: boolean;
  deleteBucket: boolean;

  // The cloud.
  hasNimbraConfig: boolean;
  nimbraLoginInProgress: boolean;
  nimbraSignInInfo?: SignInInfo;
  nimbraSignInStatusMessage?: string;
  nimbraNewApiKeyUploadedThisSession: boolean;
  isFetchingCompartments: boolean;
  isFetchingVcns: boolean;
  isFetchingSubnets: boolean;
  isFetchingShapes: boolean;
  compartments: VeskCompartment[];
  vcns: VeskResource[];
  subnets: VeskResource[];
  /** By profile, region and compartment. */
  shapes: Record<string, ShapeSet>;

  // The about box and the aids for developers.
  aboutVisible: boolean;
  logPath: string;
  projectsPath: string;
  requestEditorEnabled: BySubStep<boolean>;
  subStepConfig: BySubStep<string>;
}

export function initialState(): MigrationState {
  return {
    tiles: [],
    currentStep: 1,
    expandedSections: new Set(),
    databaseSource: {
      name: appParameters.get("connectionName") ?? "local connection",
      user: appParameters.get("user") ?? "root",
      host: appParameters.get("host") ?? "localhost",
      port: appParameters.get("port") ?? "3306",
      id: uuid(),
    },
    formGroupValues: { ...defaultFormValues },
    backendState: {},
    heldSettings: {},
    planStepData: {},
    targetOptionErrors: [],
    filterInfo: new ReceivedFilter(),
    issueResolution: {},
    expandedIssues: {},
    backendRequestInProgress: false,
    isAdvancing: false,
    migrationInProgress: false,
    isMonitoring: false,
    hostIsLocked: false,
    migrationStatus: MigrationWorkStatus.NOT_STARTED,
    summaryInfo: {},
    deleteJumpHost: false,
    deleteBucket: true,
    hasNimbraConfig: false,
    nimbraLoginInProgress: false,
    nimbraNewApiKeyUploadedThisSession: false,
    isFetchingCompartments: false,
    isFetchingVcns: false,
    isFetchingSubnets: false,
    isFetchingShapes: false,
    compartments: [],
    vcns: [],
    subnets: [],
    shapes: {},
    aboutVisible: false,
    logPath: "",
    projectsPath: "",
    requestEditorEnabled: {},
    subStepConfig: {},
  };
}

/** Holds the filter letter for letter, until the schema selection brings a model of its own. */
class ReceivedFilter implements SchemaFilter {
  private options: MigrationValues = {};

  getOptions(): MigrationValues {
    return this.options;
  }

  setOptions(options: MigrationValues): void {
    this.options = options;
  }
}

export type StateChange = Partial<MigrationState>;

/** Settings are merged one by one, everything else is replaced. */
export function changedState(state: MigrationState, change: StateChange): MigrationState {
  const formGroupValues = change.formGroupValues
    ? { ...state.formGroupValues, ...change.formGroupValues }
    : state.formGroupValues;
  return { ...state, ...change, formGroupValues };
}

/** The cloud can be used: it is configured on this computer, and a profile is chosen. */
export function hasNimbraAccess({ hasNimbraConfig, formGroupValues }: MigrationState): boolean {
  return hasNimbraConfig && Boolean(formGroupValues.profile);
}

/** How far the backend says a sub-step of the plan is. That of the profile holds the target's form, too. */
export function planStatus(
  { backendState }: Pick<MigrationState, "backendState">,
  id: MigrationSubStepId,
): MigrationSubStepStatus | undefined {
  const status = backendState[id]?.status;
  const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;
  return id === NIMBRA_PROFILE && status === MigrationSubStepStatus.FINISHED
    ? (backendState[TARGET_OPTIONS]?.status ?? status)
    : status;
}

/** What a sub-step tells beside its values, as far as it has told it yet. */
export function stepData<Id extends keyof MigrationStepData>(
  { backendState }: Pick<MigrationState, "backendState">,
  id: Id,
): Partial<MigrationStepData[Id]> | undefined {
  return backendState[id]?.data as Partial<MigrationStepData[Id]> | undefined;
}
