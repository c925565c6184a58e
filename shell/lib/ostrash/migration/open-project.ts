import { join } from "node:path";
import {
  MigrationCheckStatus as CheckStatus,
  MigrationSubStepId as Id,
  MigrationConnectivity,
  type MigrationFilterOptions,
  type MigrationServerInfo,
  MigrationType,
  MigrationSubStepStatus as Status,
  MigrationWorkStatus as WorkStatus,
} from "../../../../protocol/migration-records";
import { CloudAccounts } from "../cloud/accounts";
import type { SessionServices } from "../sessions/database-session";
import type { StoreDatabase } from "../store/store";
import { type ChecksData, runChecks } from "./checks";
import { type BrokenObject, runCopying } from "./copying/tasks";
import { fault, Plan, planOrder } from "./plan";
import {
  checksStep,
  excludedByChecks,
  previewStep,
  type Resolutions,
  selectionStep,
  sourceStep,
  typeStep,
} from "./plan-steps";
import { previewOf } from "./preview";
import type { StoredProject } from "./projects";
import { Selection } from "./selection";
import { optionsOf, Source } from "./source";
import { captionOf } from "./steps";
import { profileStep, type TargetOptions, targetStep } from "./target-options";
import { Work } from "./work";

export interface MigrationServices {
  store: StoreDatabase;
  sessions: SessionServices;
}

/** A project that is being worked on. It knows the passwords, which no file of it holds. */
export class OpenProject {
  readonly source: Source;
  readonly plan: Plan;
  readonly work: Work;
  private readonly cloud: CloudAccounts;
  private adminPassword?: string;
  private checking?: AbortController;

  constructor(
    readonly project: StoredProject,
    private readonly folder: string,
    services: MigrationServices,
  ) {
    this.source = new Source(services.sessions);
    this.cloud = new CloudAccounts(services.store, project.owner);
    this.work = new Work(folder, services.sessions, this.cloud);
    this.plan = new Plan(join(folder, "plan.json"), {
      [Id.SOURCE_SELECTION]: sourceStep(this.source, project.address),
      [Id.MIGRATION_TYPE]: typeStep,
      [Id.SCHEMA_SELECTION]: selectionStep(this.source),
      [Id.MIGRATION_CHECKS]: checksStep({
        start: (resolutions) => void this.check(resolutions),
        abort: () => this.checking?.abort(),
        forget: () => {
          this.checking?.abort();
          this.checking = undefined;
        },
      }),
      [Id.NIMBRA_PROFILE]: profileStep(() => this.cloud),
      [Id.TARGET_OPTIONS]: targetStep({
        cloud: () => this.cloud,
        profile: () => this.profile,
        projectName: project.name,
        dataSize: () => this.serverInfo?.dataSize ?? 0,
        password: () => this.password,
        setPassword: (password) => {
          this.adminPassword = password;
        },
      }),
      [Id.PREVIEW_PLAN]: previewStep(
        () => this.missing(Id.PREVIEW_PLAN),
        () =>
          previewOf({
            projectId: project.id,
            region: this.region,
            target: this.target,
            ...this.migrationType,
            sourceUser: String(optionsOf(this.address).user),
            filter: this.selection.options.filter,
          }),
      ),
    });
    this.askAgain();
  }

  /** Starts the work, or goes on with it. Does nothing while it runs or when it has finished. */
  async start(): Promise<void> {
    const { status } = this.work.state;
    const isOver = [WorkStatus.IN_PROGRESS, WorkStatus.READY, WorkStatus.FINISHED].includes(status);
    if (isOver) return;
    const missing = this.missing();
    if (missing.length > 0) throw new Error(`Finish these steps first: ${missing.join(", ")}.`);
    const { data } = this.plan.get(Id.SCHEMA_SELECTION);
    const { accounts } = (data as { contents: { accounts: string[] } }).contents;
    const selection = this.selection;
    const { host, port } = optionsOf(this.address);
    await this.work.start({
      revision: this.plan.revision,
      project: this.project,
      source: this.source,
      sourceInfo: { host, port, version: this.serverInfo?.version ?? "" },
      selection,
      accounts: accounts.filter((one) => selection.hasAccount(one)),
      ...this.migrationType,
      profile: this.profile,
      region: this.region,
      target: this.target,
      adminPassword: this.password,
    });
  }

  /** Ends what runs for the window alone. The passwords stay for the next one. */
  async leave(): Promise<void> {
    this.checking?.abort();
    await this.source.rest();
  }

  private get address(): string {
    return String(this.plan.get(Id.SOURCE_SELECTION).values.sourceUri ?? this.project.address);
  }

  private get migrationType() {
    const { type, connectivity } = this.plan.get(Id.MIGRATION_TYPE).values;
    const isHot = type === MigrationType.HOT;
    return {
      type: isHot ? MigrationType.HOT : MigrationType.COLD,
      connectivity: isHot ? (connectivity as MigrationConnectivity) : MigrationConnectivity.NOT_SET,
    };
  }

  private get serverInfo(): MigrationServerInfo | undefined {
    const { data } = this.plan.get(Id.SOURCE_SELECTION);
    return (data as { serverInfo: MigrationServerInfo } | undefined)?.serverInfo;
  }

  private get profile() {
    return this.cloud.profile(String(this.plan.get(Id.NIMBRA_PROFILE).values.profile ?? ""));
  }

  private get region(): string {
    return String(this.plan.get(Id.NIMBRA_PROFILE).values.region ?? "");
  }

  private get target(): TargetOptions {
    return this.plan.get(Id.TARGET_OPTIONS).values as unknown as TargetOptions;
  }

  /** The administrator gets the source's password unless another one was typed. */
  private get password(): string | undefined {
    return this.adminPassword ?? this.source.passwordOf(this.address);
  }

  private get selection(): Selection {
    const options = this.plan.get(Id.SCHEMA_SELECTION).values as unknown as MigrationFilterOptions;
    return new Selection(options, excludedByChecks(this.plan.get(Id.MIGRATION_CHECKS)));
  }

  private missing(except?: Id): string[] {
    return this.plan
      .unfinished()
      .filter((id) => id !== except)
      .map(captionOf);
  }

  /** A new backend knows no passwords, so the steps that need them are not finished any more. */
  private askAgain(): void {
    const { status, stages } = this.work.state;
    if (![WorkStatus.NOT_STARTED, WorkStatus.ABORTED, WorkStatus.ERROR].includes(status)) return;
    const hasServer = stages.some(
      (one) => one.stage === Id.PROVISION_DBSYSTEM && one.status === WorkStatus.FINISHED,
    );
    for (const id of [Id.SOURCE_SELECTION, Id.TARGET_OPTIONS] as const) {
      const { status } = this.plan.get(id);
      const isSettled = id === Id.TARGET_OPTIONS && hasServer;
      if (status === Status.NOT_STARTED || isSettled) continue;
      this.plan.set(id, { status: Status.IN_PROGRESS, errors: [] });
    }
    const { data } = this.plan.get(Id.MIGRATION_CHECKS);
    const { checkStatus } = (data ?? {}) as Partial<ChecksData>;
    if (checkStatus && checkStatus !== CheckStatus.DONE) this.noteChecks(CheckStatus.PENDING);
  }

  private noteChecks(checkStatus: CheckStatus, reason?: string): void {
    const data = this.plan.get(Id.MIGRATION_CHECKS).data as ChecksData;
    const checkProgress = { ...data.checkProgress, detail: "" };
    const errors =
      reason === undefined ? [] : [fault("ChecksFailed", "The checks cannot go on", reason)];
    this.plan.set(Id.MIGRATION_CHECKS, { data: { ...data, checkStatus, checkProgress }, errors });
  }

  private async check(resolutions: Resolutions): Promise<void> {
    const checking = new AbortController();
    this.checking?.abort();
    this.checking = checking;
    const options = this.plan.get(Id.SCHEMA_SELECTION).values as unknown as MigrationFilterOptions;
    const selection = new Selection(options);
    const { issues: known } = this.plan.get(Id.MIGRATION_CHECKS).data as ChecksData;
    /** Another run or another plan may have taken its place. */
    const isCurrent = () =>
      this.checking === checking &&
      this.plan.get(Id.MIGRATION_CHECKS).status !== Status.NOT_STARTED;
    const report = (data: ChecksData) => {
      if (isCurrent()) this.plan.set(Id.MIGRATION_CHECKS, { data });
    };
    try {
      const { signal } = checking;
      const data = await runChecks({
        source: this.source,
        selection,
        resolutions,
        rehearse: (leftOut) => this.rehearse(new Selection(options, leftOut), signal),
        signal,
        report,
      });
      if (!isCurrent()) return;
      // Whoever has decided about all of them need not do it again.
      const isSettled = data.issues.every(({ checkId, choices, objects }) => {
        const decided = new Set(known.find((one) => one.checkId === checkId)?.objects);
        return objects.every((one) => decided.has(one)) && choices.includes(resolutions[checkId]);
      });
      const status = isSettled ? Status.READY_TO_COMMIT : Status.IN_PROGRESS;
      this.plan.set(Id.MIGRATION_CHECKS, { data, status });
    } catch (error) {
      if (!isCurrent()) return;
      if (checking.signal.aborted) this.noteChecks(CheckStatus.ABORTED);
      else this.noteChecks(CheckStatus.ERROR, (error as Error).message);
    }
  }

  private async rehearse(selection: Selection, signal: AbortSignal): Promise<BrokenObject[]> {
    const { folder, source } = this;
    const args = {
      source: source.folder,
      folder: join(folder, "rehearsal"),
      selection: selection.toJSON(),
      visible: await source.visible(),
    };
    let found: BrokenObject[] = [];
    await runCopying({ name: "rehearse", args }, signal, ({ broken }) => {
      if (broken) found = broken;
    });
    return found;
  }
}

export const isPlanStep = (id: number): id is (typeof planOrder)[number] =>
  (planOrder as readonly number[]).includes(id);
