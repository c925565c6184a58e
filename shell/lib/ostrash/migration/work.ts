import { existsSync, readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import {
  MigrationSubStepId as Id,
  type MigrationCleanOptions,
  type MigrationLogSlice,
  type MigrationSummary,
  type MigrationWorkStage,
  type MigrationWorkState,
  MigrationWorkStatus as Status,
} from "../../../../protocol/migration-records";
import { failureText } from "../backups/texts";
import type { CloudAccounts } from "../cloud/accounts";
import { lockFile, writeWhole } from "../files";
import type { SessionServices } from "../sessions/database-session";
import { Logs } from "./logs";
import { discard, endChannel, type Job, type Made, ownServer, type Stage, stages } from "./stages";
import { captionOf } from "./steps";

interface StoredWork extends MigrationWorkState {
  /** Of the plan that it carries out. */
  revision: number;
  made: Made;
}

const isAlive = ({ status }: StoredWork) =>
  status === Status.IN_PROGRESS || status === Status.READY;

const untouched = (): StoredWork => ({
  status: Status.NOT_STARTED,
  summary: {},
  stages: stages.map(({ id }) => begun(id, true)),
  revision: -1,
  made: {},
});

const begun = (stage: Id, enabled: boolean): MigrationWorkStage => ({
  stage,
  caption: captionOf(stage),
  enabled,
  status: Status.NOT_STARTED,
  errors: [],
  current: null,
  total: 0,
  eta: null,
  message: "",
  info: {},
  logItems: 0,
});

const workOf = (folder: string) => join(folder, "work.json");
const lockOf = (folder: string) => join(folder, "work.lock");

/** In place of what the stage was doing. */
const stoppedText = "Stopped.";
const interruptedText = "The channel was interrupted. Later changes have not followed.";

/** Reads what became of a project's work. What was running when its process ended is over. */
export function settleWork(folder: string, sessions: SessionServices): StoredWork | undefined {
  const file = workOf(folder);
  if (!existsSync(file)) return undefined;
  const stored = JSON.parse(readFileSync(file, "utf8")) as StoredWork;
  const lock = isAlive(stored) ? lockFile(lockOf(folder), 0) : undefined;
  if (!lock) return stored;
  try {
    const wasReady = stored.status === Status.READY;
    if (wasReady) endChannel(stored.made, sessions);
    for (const stage of stored.stages) {
      if (stage.status !== Status.IN_PROGRESS || stage.stage === Id.CONGRATS) continue;
      stage.status = wasReady ? Status.ERROR : Status.ABORTED;
      stage.message = wasReady ? "" : stoppedText;
      if (wasReady) stage.errors = [interruptedText];
    }
    stored.status = wasReady ? Status.FINISHED : Status.ABORTED;
    writeWhole(file, JSON.stringify(stored, undefined, 2));
    return stored;
  } finally {
    lock.release();
  }
}

/**
 * Carries out a plan, stage by stage. Each finished stage is kept on disk, so that a later start goes on
 * behind it. Only one process at a time works for a project.
 */
export class Work {
  private readonly logs: Logs;
  private stored: StoredWork;
  private writtenAt?: number;
  private running?: { stopping: AbortController; ended: Promise<void> };

  constructor(
    private readonly folder: string,
    private readonly sessions: SessionServices,
    private readonly cloud: CloudAccounts,
  ) {
    this.logs = new Logs(join(folder, "logs"));
    this.stored = settleWork(this.folder, this.sessions) ?? untouched();
  }

  get state(): MigrationWorkState {
    this.lookAgain();
    const { status, summary, stages } = this.stored;
    const counted = stages.map((one) => ({ ...one, logItems: this.logs.count(one.stage) }));
    return { status, summary, stages: counted };
  }

  log(stage: number, offset?: number): MigrationLogSlice {
    return this.logs.slice(stage, offset);
  }

  async start(job: Job): Promise<void> {
    if (this.running) return;
    const lock = lockFile(lockOf(this.folder), 0);
    if (!lock) return;
    const stopping = new AbortController();
    const running = { stopping, ended: Promise.resolve() };
    this.running = running;
    try {
      const { revision, made } = this.stored;
      const hasLostServer = made.address !== undefined && !ownServer(made, this.sessions);
      if (revision !== job.revision || hasLostServer) await this.beginAnew(job);
      this.save();
      this.stored.status = Status.IN_PROGRESS;
    } catch (error) {
      this.running = undefined;
      lock.release();
      throw error;
    }
    running.ended = this.run(job, stopping.signal)
      .catch((error) => {
        // Not even the failure could be written down: the disk is full or gone.
        const stage = this.stored.stages.find((one) => one.status === Status.IN_PROGRESS);
        const errors = [failureText(error)];
        if (stage) Object.assign(stage, { status: Status.ERROR, eta: null, message: "", errors });
        this.stored.status = Status.ERROR;
      })
      .finally(() => {
        this.running = undefined;
        lock.release();
      });
  }

  /** Resolves when nothing works any more. Changes that follow go on. */
  async abort(): Promise<void> {
    if (this.stored.status === Status.IN_PROGRESS) await this.stop();
  }

  /** Ends the changes that follow, and with them the migration. */
  async finish(): Promise<void> {
    if (this.stored.status === Status.READY) await this.stop();
  }

  private async stop(): Promise<void> {
    this.running?.stopping.abort(new Error("It was stopped."));
    await this.running?.ended;
  }

  /** Removes what only the work itself needed. */
  clean({ deleteBucket, deleteJumpHost }: MigrationCleanOptions): void {
    const { made, summary, status, stages } = this.stored;
    /** What is gone has to be made again if the work goes on. */
    const forget = (...ids: Id[]) => {
      if (status === Status.FINISHED || status === Status.READY) return;
      for (const one of stages) if (ids.includes(one.stage)) one.status = Status.NOT_STARTED;
    };
    if (deleteBucket) {
      rmSync(join(this.folder, "dump"), { recursive: true, force: true });
      if (made.bucketId) this.cloud.remove(made.bucketId);
      made.bucketId = undefined;
      forget(Id.PROVISION_BUCKET, Id.DUMP, Id.LOAD);
      summary.bucketName = undefined;
      summary.createdBucket = false;
    }
    if (deleteJumpHost) {
      if (made.jumpHostId) this.cloud.remove(made.jumpHostId);
      made.jumpHostId = undefined;
      forget(Id.PROVISION_COMPUTE);
      summary.jumpHostId = undefined;
      summary.createdJumpHost = false;
    }
    this.save();
  }

  private async beginAnew(job: Job): Promise<void> {
    rmSync(join(this.folder, "dump"), { recursive: true, force: true });
    await discard(this.stored.made, this.cloud, this.sessions);
    const { revision, region, sourceInfo, type, connectivity } = job;
    const summary: MigrationSummary = {
      region,
      sourceVersion: sourceInfo.version,
      sourceHost: sourceInfo.host,
      sourcePort: sourceInfo.port,
      migrationType: type,
      cloudConnectivity: connectivity,
    };
    const all = stages.map(({ id, isEnabled }) => begun(id, isEnabled(job)));
    this.stored = { status: Status.NOT_STARTED, summary, stages: all, revision, made: {} };
  }

  private async run(job: Job, signal: AbortSignal): Promise<void> {
    for (const stage of stages) {
      const record = this.stored.stages.find((one) => one.stage === stage.id)!;
      if (!record.enabled || record.status === Status.FINISHED) continue;
      Object.assign(record, { ...begun(stage.id, true), status: Status.IN_PROGRESS });
      const isFollowing = stage.id === Id.MONITOR_CHANNEL;
      if (isFollowing) this.stored.status = Status.READY;
      this.save();
      // The assistant shows the page of this stage as long as it has not finished.
      if (stage.id === Id.CONGRATS) continue;
      const failure = await this.runStage(stage, record, job, signal).then(
        () => undefined,
        (error: Error) => error,
      );
      // Also when the work stops before: nobody knows whether it goes on.
      if (isFollowing || failure) endChannel(this.stored.made, this.sessions);
      if (failure) {
        // Who ends the changes that follow still wants the last ones.
        const isStopped = signal.aborted && !isFollowing;
        const status = isStopped ? Status.ABORTED : Status.ERROR;
        this.logs.add(stage.id, isStopped ? "NOTE: Stopped" : `ERROR: ${failure.message}`);
        const [message, errors] = isStopped ? [stoppedText, []] : ["", [failure.message]];
        Object.assign(record, { status, eta: null, message, errors });
        this.stored.status = status;
        this.save();
        return;
      }
      Object.assign(record, { status: Status.FINISHED, eta: null, message: "" });
      this.save();
    }
    this.stored.status = Status.FINISHED;
    this.save();
  }

  private async runStage(stage: Stage, record: MigrationWorkStage, job: Job, signal: AbortSignal) {
    const startedAt = Date.now();
    const { made, summary } = this.stored;
    await stage.run({
      job,
      folder: this.folder,
      made,
      summary,
      cloud: this.cloud,
      sessions: this.sessions,
      signal,
      save: () => this.save(),
      log: (text) => this.logs.add(stage.id, text),
      progress: (change) => {
        Object.assign(record, change);
        const { current, total } = record;
        const seconds = (Date.now() - startedAt) / 1000;
        record.eta = current ? Math.round((seconds * (total - current)) / current) : null;
      },
    });
  }

  /** Another process may be working for this project, or have done it. */
  private lookAgain(): void {
    if (this.running || !existsSync(this.folder)) return;
    if (!isAlive(this.stored) && this.writtenAt === this.changedAt()) return;
    this.stored = settleWork(this.folder, this.sessions) ?? untouched();
    this.writtenAt = this.changedAt();
  }

  private changedAt(): number | undefined {
    return statSync(workOf(this.folder), { throwIfNoEntry: false })?.mtimeMs;
  }

  private save(): void {
    writeWhole(workOf(this.folder), JSON.stringify(this.stored, undefined, 2));
    this.writtenAt = this.changedAt();
  }
}
