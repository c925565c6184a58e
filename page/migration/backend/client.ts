import {
  MigrationCommand,
  type MigrationLogSlice,
  type MigrationProject,
  type MigrationStep,
  type MigrationSubStepConfig,
  type MigrationSubStepId,
  type MigrationSubStepState,
  type MigrationValues,
  type MigrationWorkState,
} from "../../../protocol/migration-records";
import type { DataCallback } from "../../messaging";
import { action, CommandFamily, query, withCommands } from "../../messaging/shell/command-family";
import { MigrationSubAppLogger } from "./masked-log";

// Names of settings and checks, and choices made for them, travel as they were written.
const exempt = ["values"];

const Commands = withCommands(CommandFamily, {
  info: query<[], unknown>(MigrationCommand.MigrationInfo),
  version: query<[], unknown>(MigrationCommand.MigrationVersion),
  getSteps: query<[], MigrationStep[]>(MigrationCommand.MigrationGetSteps),
  newProject: query<[name: string, sourceUrl: string], MigrationProject>(
    MigrationCommand.MigrationNewProject,
  ),
  listProjects: query<[], MigrationProject[]>(MigrationCommand.MigrationListProjects),
  /** With an empty id, the project opened last; its id is empty when there is none. */
  openProject: query<[id: string], MigrationProject>(MigrationCommand.MigrationOpenProject),
  closeProject: action<[id: string]>(MigrationCommand.MigrationCloseProject),
  signIn: action<[signUp: boolean, onData?: DataCallback]>(MigrationCommand.MigrationNimbraSignIn, {
    order: "signUp onData",
  }),
  /** Without configurations, the whole plan as the backend holds it. */
  planUpdate: query<[configs: MigrationSubStepConfig[]], MigrationSubStepState[]>(
    MigrationCommand.MigrationPlanUpdate,
    { exempt },
  ),
  planUpdateSubStep: query<
    [subStepId: MigrationSubStepId, configs: { values?: MigrationValues }],
    MigrationSubStepState
  >(MigrationCommand.MigrationPlanUpdateSubStep, { exempt }),
  planCommit: query<[subStepId: MigrationSubStepId], MigrationSubStepState>(
    MigrationCommand.MigrationPlanCommit,
    { exempt },
  ),
  planGetDataItem: query<[what: string, detail: string], Record<string, unknown>>(
    MigrationCommand.MigrationPlanGetDataItem,
  ),
  workStart: query<[], MigrationWorkState>(MigrationCommand.MigrationWorkStart),
  workAbort: action<[]>(MigrationCommand.MigrationWorkAbort),
  workStatus: query<[], MigrationWorkState>(MigrationCommand.MigrationWorkStatus),
  workClean: action<[options: { deleteBucket: boolean; deleteJumpHost: boolean }]>(
    MigrationCommand.MigrationWorkClean,
  ),
  fetchLogs: query<[subStepId: MigrationSubStepId, offset?: number], MigrationLogSlice>(
    MigrationCommand.MigrationFetchLogs,
  ),
});

/** Plans, starts and watches migrations in the backend. */
export class ShellInterfaceMigration extends Commands {
  readonly logger: MigrationSubAppLogger;

  constructor(enableLogger = false) {
    super();
    this.logger = new MigrationSubAppLogger(enableLogger);
  }

  log(...items: unknown[]): void {
    this.logger.logWithPasswordMask(...items);
  }

  // biome-ignore lint/suspicious/noExplicitAny: the arguments are those of the command.
  protected override async run(command: any, ...values: any[]): Promise<any> {
    this.log(`${command.name} begin:`, ...values.filter((value) => typeof value !== "function"));
    const result = await super.run(command, ...values);
    this.log(`${command.name} done:`, result);
    return result;
  }
}
