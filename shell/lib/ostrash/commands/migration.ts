import {
  MigrationSubStepId as Id,
  type MigrationSubStepState,
  type MigrationValues,
  MigrationWorkStatus as WorkStatus,
} from "../../../../protocol/migration-records";
import { CommandArguments } from "../arguments";
import { plainError } from "../backups/texts";
import { CloudAccounts } from "../cloud/accounts";
import { waitSeconds } from "../cloud/clock";
import type { ChecksData, FoundIssue } from "../migration/checks";
import { isPlanStep, type OpenProject } from "../migration/open-project";
import type { PlanStepId } from "../migration/plan";
import { migrationSteps } from "../migration/steps";
import { toWire } from "../migration/wire";
import type { Request } from "../request";
import type { CommandContext, CommandFamily, CommandFunction } from "./command";

const command =
  <Name extends string>(run: CommandFunction<Name>): CommandFunction<Name> =>
  async (args, context, request) => {
    try {
      return toWire(await run(args, context, request));
    } catch (error) {
      throw plainError(error);
    }
  };

/** A command that works with the open project. */
const onProject = <Name extends string>(
  run: (project: OpenProject, args: CommandArguments<Name>) => unknown,
) => command<Name>((args, { migrations, userId }) => run(migrations.opened(userId), args));

/** The migration assistant: its projects, the plan of the open one, and the work that follows it. */
export const migration: CommandFamily<"gui.migration"> = {
  info: command(() => ({ name: "Ostra Migration", steps: migrationSteps.length })),
  version: () => "1.0",
  get_steps: command(() => migrationSteps),

  new_project: command((args, { migrations, userId }) =>
    migrations.create(userId, args.text("name"), args.text("source_url")),
  ),
  open_project: command((args, { migrations, userId }) => {
    const id = args.text("id");
    return id === "" ? migrations.last(userId) : migrations.open(userId, id);
  }),
  close_project: command((args, { migrations, userId }) =>
    migrations.close(userId, args.text("id")),
  ),
  list_projects: command((_, { migrations, userId }) => migrations.list(userId)),

  plan_update: onProject(async ({ plan, work }, args) => {
    const configs = args.list("configs").map(configOf);
    const before = plan.all();
    for (const { id, values } of configs) {
      if (!values) await plan.open(id);
      else {
        requireChangeable(work);
        await plan.submit(id, values);
      }
    }
    const named = new Set<number>(configs.map(({ id }) => id));
    return plan
      .all()
      .filter((one, index) => configs.length === 0 || named.has(one.id) || one !== before[index])
      .map(described);
  }),
  plan_update_sub_step: onProject(async ({ plan, work }, args) => {
    const id = stepArgument(args.number("sub_step_id"));
    const { values } = configOf({ ...args.record("configs"), id });
    if (!values) await plan.open(id);
    else {
      requireChangeable(work);
      await plan.submit(id, values);
    }
    return described(plan.get(id));
  }),
  plan_commit: onProject(async ({ plan, work }, args) => {
    const id = stepArgument(args.number("sub_step_id"));
    requireChangeable(work);
    await plan.commit(id);
    return described(plan.get(id));
  }),
  plan_get_data_item: onProject(({ source }, args) =>
    source.objects(args.text("what"), args.text("detail")),
  ),

  work_start: onProject(startWork),
  work_retry: onProject(startWork),
  work_status: onProject(({ work }) => work.state),
  work_abort: onProject(({ work }) => work.abort()),
  work_clean: onProject(({ work }, args) => {
    const { status } = work.state;
    if (status === WorkStatus.NOT_STARTED || status === WorkStatus.IN_PROGRESS) {
      throw new Error("The migration still needs these resources.");
    }
    const options = new CommandArguments(args.record("options"));
    work.clean({
      deleteBucket: options.flag("delete_bucket"),
      deleteJumpHost: options.flag("delete_jump_host"),
    });
  }),
  fetch_logs: onProject(({ work }, args) =>
    work.log(args.number("sub_step_id"), args.optionalNumber("offset")),
  ),
  skip_transactions: onProject(() => {
    throw new Error("This migration has no replication channel.");
  }),

  nimbra_sign_in: signIn,
};

async function startWork(project: OpenProject) {
  await project.start();
  return project.work.state;
}

function requireChangeable(work: OpenProject["work"]): void {
  const { status } = work.state;
  if (status === WorkStatus.IN_PROGRESS) {
    throw new Error("The migration is running. Stop it before you change its plan.");
  }
  if (status === WorkStatus.READY || status === WorkStatus.FINISHED) {
    throw new Error("This migration is done. Its plan cannot be changed any more.");
  }
}

function stepArgument(id: number): PlanStepId {
  if (!isPlanStep(id)) throw new Error(`The plan has no step ${id}.`);
  return id;
}

/** Without values a sub-step is only looked at. The checks take empty ones for none. */
function configOf(config: unknown): { id: PlanStepId; values?: MigrationValues } {
  const record = new CommandArguments(config as Record<string, unknown>);
  const id = stepArgument(record.number("id"));
  const values = record.optionalRecord("values") as MigrationValues | undefined;
  const isReading = id === Id.MIGRATION_CHECKS && Object.keys(values ?? {}).length === 0;
  return { id, values: isReading ? undefined : values };
}

/** What the checks have found is told in words; the page has no use for the rest. */
function described(state: MigrationSubStepState): MigrationSubStepState {
  if (state.id !== Id.MIGRATION_CHECKS || !state.data) return state;
  const data = state.data as ChecksData;
  const issues = (data.issues as FoundIssue[]).map(({ found, ...issue }) => issue);
  return { ...state, data: { ...data, issues } };
}

const signInPage = "https://cloud.halvex.example/sign-in";

/** Nobody can sign in at a cloud from here, so the user gets the sample accounts after a while. */
async function signIn(
  args: CommandArguments<"sign_up">,
  { store, userId }: CommandContext,
  request: Request,
): Promise<void> {
  if (args.flag("sign_up")) return;
  const tell = (message: string, url?: string) =>
    request.send({ info: url ? { message, info: { url } } : message });
  tell("Waiting for you to sign in on the page of Nimbra...", signInPage);
  await waitSeconds(2);
  tell("Uploading a new API key...");
  await waitSeconds(1);
  new CloudAccounts(store, userId).signIn();
}
