import {
  MigrationCheckStatus as CheckStatus,
  MigrationSubStepId as Id,
  MigrationConnectivity,
  type MigrationFilterOptions,
  MigrationMessageLevel,
  type MigrationSubStepState,
  MigrationType,
  type MigrationValues,
  MigrationSubStepStatus as Status,
} from "../../../../protocol/migration-records";
import { EngineError, errorCode } from "../engines/engine";
import {
  areRunning,
  type ChecksData,
  excludeObject,
  type FoundIssue,
  pendingChecks,
} from "./checks";
import { badInput, fault, type PlanStep } from "./plan";
import { type NamedObject, Selection, wholeServer } from "./selection";
import type { Source } from "./source";

/** The server to migrate. Whoever submits it is signed in only by the commit. */
export function sourceStep(source: Source, projectAddress: string): PlanStep {
  let password = "";
  return {
    open: ({ values }) => ({ values: { sourceUri: projectAddress, ...values } }),
    submit({ sourceUri, password: typed = "" }, held) {
      const address = String(sourceUri || held.values.sourceUri);
      const known = source.passwordOf(address);
      password = String(typed) || (known ?? "");
      return { values: { sourceUri: address }, needsCommit: password !== known };
    },
    async commit({ values }) {
      try {
        return { data: { serverInfo: await source.signIn(String(values.sourceUri), password) } };
      } catch (error) {
        // The assistant asks for the password again only after an error of the commit.
        return { status: Status.ERROR, errors: [signInProblem(error)] };
      }
    },
    setsBack: { 1021: { keepsValues: false }, 1030: { keepsValues: false } },
    renews: [Id.SCHEMA_SELECTION],
  };
}

function signInProblem(error: unknown) {
  const { message } = error as Error;
  const isRefused = error instanceof EngineError && error.code === errorCode.accessDenied;
  return isRefused
    ? badInput("password", message, "The user or the password is wrong")
    : fault("SourceDatabase", "The source database cannot be used", message);
}

const connectivities = Object.values(MigrationConnectivity);

export const typeStep: PlanStep = {
  open: ({ values }) => ({
    values: { type: MigrationType.COLD, connectivity: MigrationConnectivity.NOT_SET, ...values },
    data: { allowedTypes: Object.values(MigrationType), allowedConnectivity: connectivities },
  }),
  submit({ type = MigrationType.COLD, connectivity = MigrationConnectivity.NOT_SET }) {
    const isHot = type === MigrationType.HOT;
    const way = connectivities.find((one) => one === connectivity);
    const message = "Choose how the new DB System reaches the source.";
    const problem = badInput("connectivity", message);
    return { values: { type, connectivity }, errors: isHot && !way ? [problem] : [] };
  },
  setsBack: { 1030: { keepsValues: true } },
};

/** What is copied. The lists come back exactly as they were sent. */
export function selectionStep(source: Source): PlanStep {
  const contents = async () => ({
    contents: { schemas: await source.schemas(), accounts: await source.accounts() },
  });
  return {
    open: async ({ values }) => ({
      values: { ...(wholeServer() as unknown as MigrationValues), ...values },
      data: await contents(),
    }),
    submit(values, { data }) {
      const { schemas, accounts } = (data as Awaited<ReturnType<typeof contents>>).contents;
      const selection = new Selection(values as unknown as MigrationFilterOptions);
      const isEmpty =
        !schemas.some((name) => selection.hasSchema(name)) &&
        !accounts.some((name) => selection.hasAccount(name));
      const problem = fault("SchemaSelection", "Nothing to migrate", "Choose at least one schema");
      return { values, errors: isEmpty ? [problem] : [] };
    },
    setsBack: { 1030: { keepsValues: true } },
  };
}

export type Resolutions = Record<string, string>;

export interface ChecksControl {
  /** With what the user has decided about earlier findings. */
  start(resolutions: Resolutions): void;
  abort(): void;
  /** What still runs belongs to an older plan. */
  forget(): void;
}

/** Runs the checks and takes what the user decides about their findings. */
export function checksStep(control: ChecksControl): PlanStep {
  return {
    open({ values }) {
      control.forget();
      return { values: { issueResolution: {}, ...values }, data: pendingChecks };
    },
    submit({ runChecks, abortChecks, issueResolution }, held) {
      const data = held.data as ChecksData;
      if (abortChecks) {
        control.abort();
        return { status: Status.IN_PROGRESS };
      }
      const resolved = { ...resolutionsOf(held), ...(issueResolution as Resolutions) };
      const values = { issueResolution: resolved };
      if (data.checkStatus !== CheckStatus.DONE) {
        if (runChecks && !areRunning(data)) control.start(resolved);
        return { values, status: Status.IN_PROGRESS };
      }
      const isOpen = data.issues.some(
        ({ checkId, choices }) => choices.length > 0 && !choices.includes(resolved[checkId]),
      );
      if (isOpen) return { values, status: Status.IN_PROGRESS };
      // Others may need what is left out now, and what was to be left out may have been mended.
      const isOld = (data.issues as FoundIssue[]).some(({ checkId, isLeftOut }) => {
        const isToLeaveOut = resolved[checkId] === excludeObject;
        return isLeftOut !== isToLeaveOut || (isToLeaveOut && runChecks);
      });
      if (!isOld) return { values };
      control.start(resolved);
      return { values, status: Status.IN_PROGRESS };
    },
  };
}

const resolutionsOf = ({ values }: MigrationSubStepState) =>
  (values.issueResolution ?? {}) as Resolutions;

/** Objects that the user leaves out because of what the checks have found. */
export function excludedByChecks(checks: MigrationSubStepState): NamedObject[] {
  const resolutions = resolutionsOf(checks);
  const issues = ((checks.data as ChecksData | undefined)?.issues ?? []) as FoundIssue[];
  return issues
    .filter(({ checkId }) => resolutions[checkId] === excludeObject)
    .flatMap(({ found }) => found);
}

/** Answers with all that is going to happen, once everything before is settled. */
export function previewStep(unfinished: () => string[], preview: () => unknown): PlanStep {
  const look = () => {
    const missing = unfinished();
    if (missing.length === 0) return { data: preview() };
    const reason = fault(
      "PlanIncomplete",
      `Still to do: ${missing.join(", ")}`,
      "Finish the plan first",
    );
    return { errors: [{ ...reason, level: MigrationMessageLevel.ERROR }] };
  };
  return { open: look, submit: look };
}
