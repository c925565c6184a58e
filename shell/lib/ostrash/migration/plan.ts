import { existsSync, readFileSync } from "node:fs";
import { isDeepStrictEqual } from "node:util";
import {
  MigrationSubStepId as Id,
  type MigrationMessage,
  MigrationMessageLevel,
  type MigrationSubStepState,
  type MigrationValues,
  MigrationSubStepStatus as Status,
} from "../../../../protocol/migration-records";
import { Turns } from "../../../../protocol/turns";
import { writeWhole } from "../files";

export const planOrder = [
  Id.SOURCE_SELECTION,
  Id.MIGRATION_TYPE,
  Id.SCHEMA_SELECTION,
  Id.MIGRATION_CHECKS,
  Id.NIMBRA_PROFILE,
  Id.TARGET_OPTIONS,
  Id.PREVIEW_PLAN,
] as const;

export type PlanStepId = (typeof planOrder)[number];

export interface StepAnswer {
  values?: MigrationValues;
  data?: unknown;
  errors?: MigrationMessage[];
  /** Only where it doesn't follow from the errors. */
  status?: Status;
  /** Something has changed that the values don't tell: a password. */
  needsCommit?: boolean;
}

/** The rules of one sub-step. */
export interface PlanStep {
  /** What it begins with. Held values are those from before it was set back. */
  open(held: MigrationSubStepState): StepAnswer | Promise<StepAnswer>;
  /** Judges values of the page. What is wrong with them keeps it from being committed. */
  submit(values: MigrationValues, held: MigrationSubStepState): StepAnswer | Promise<StepAnswer>;
  commit?(held: MigrationSubStepState): StepAnswer | Promise<StepAnswer>;
  /** Sub-steps that begin anew when its values change, and whether theirs still mean something. */
  setsBack?: Partial<Record<PlanStepId, { keepsValues: boolean }>>;
  /** Sub-steps whose data may be others after a commit. */
  renews?: PlanStepId[];
}

interface StoredPlan {
  /** Grows with every changed value. */
  revision: number;
  steps: MigrationSubStepState[];
}

const begun = (id: PlanStepId): MigrationSubStepState => ({
  id,
  status: Status.NOT_STARTED,
  values: {},
  errors: [],
});

/**
 * The plan of one migration: a sub-step is opened, takes values, is committed, and may be set back by
 * a change of another one. All of it is kept in a file, without the passwords.
 */
export class Plan {
  revision = 0;
  private readonly states = new Map<PlanStepId, MigrationSubStepState>();
  /** Changes wait for the one before. */
  private readonly turns = new Turns();

  constructor(
    private readonly file: string,
    private readonly steps: Record<PlanStepId, PlanStep>,
  ) {
    const stored: Partial<StoredPlan> = existsSync(file)
      ? JSON.parse(readFileSync(file, "utf8"))
      : {};
    this.revision = stored.revision ?? 0;
    for (const id of planOrder) {
      this.states.set(id, stored.steps?.find((one) => one.id === id) ?? begun(id));
    }
  }

  all(): MigrationSubStepState[] {
    return [...this.states.values()];
  }

  get(id: PlanStepId): MigrationSubStepState {
    return this.states.get(id)!;
  }

  /** Those that still have to be finished before the work can start. */
  unfinished(): PlanStepId[] {
    return planOrder.filter((id) => this.get(id).status !== Status.FINISHED);
  }

  /** From outside of the plan's own turns. On a disk that is away, it is kept with the next change. */
  set(id: PlanStepId, change: Partial<MigrationSubStepState>): void {
    this.change(id, change);
    try {
      this.save();
    } catch {}
  }

  /** Gives a sub-step its first values, unless it has begun. */
  open(id: PlanStepId): Promise<void> {
    return this.inTurn(() => this.openNow(id));
  }

  submit(id: PlanStepId, values: MigrationValues): Promise<void> {
    return this.inTurn(async () => {
      const step = this.steps[id];
      await this.openNow(id);
      const held = this.get(id);
      const { needsCommit = false, ...answer } = await step.submit(values, held);
      const next = { ...this.get(id), errors: [], ...answer };
      const hasChanged = !isDeepStrictEqual(next.values, held.values);
      const isSame = held.status === Status.FINISHED && !hasChanged && !needsCommit;
      next.status =
        answer.status ??
        (next.errors.some(({ level }) => level === MigrationMessageLevel.ERROR)
          ? Status.IN_PROGRESS
          : isSame
            ? Status.FINISHED
            : Status.READY_TO_COMMIT);
      this.states.set(id, next);
      if (hasChanged) this.noteChange(id);
    });
  }

  /** Does nothing to a sub-step that isn't ready for it: its state tells why. */
  commit(id: PlanStepId): Promise<void> {
    return this.inTurn(async () => {
      const held = this.get(id);
      if (held.status !== Status.READY_TO_COMMIT) return;
      const answer = (await this.steps[id].commit?.(held)) ?? {};
      this.change(id, { status: Status.FINISHED, errors: [], ...answer });
      if (this.get(id).status !== Status.FINISHED) return;
      for (const other of this.steps[id].renews ?? []) {
        const state = this.get(other);
        if (state.status === Status.NOT_STARTED) continue;
        this.change(other, { data: (await this.steps[other].open(state)).data });
      }
      const next = planOrder[planOrder.indexOf(id) + 1];
      if (next) await this.openNow(next);
    });
  }

  private async openNow(id: PlanStepId): Promise<void> {
    const held = this.get(id);
    if (held.status !== Status.NOT_STARTED) return;
    const answer = await this.steps[id].open(held);
    this.change(id, { status: Status.IN_PROGRESS, errors: [], ...answer });
  }

  private change(id: PlanStepId, change: Partial<MigrationSubStepState>): void {
    this.states.set(id, { ...this.get(id), ...change });
  }

  private noteChange(id: PlanStepId): void {
    this.revision++;
    const { setsBack = {} } = this.steps[id];
    for (const other of planOrder) {
      const rule = other === Id.PREVIEW_PLAN ? { keepsValues: false } : setsBack[other];
      if (!rule || other === id) continue;
      const { values } = this.get(other);
      this.states.set(other, { ...begun(other), ...(rule.keepsValues && { values }) });
    }
  }

  private save(): void {
    const plan: StoredPlan = { revision: this.revision, steps: this.all() };
    writeWhole(this.file, JSON.stringify(plan));
  }

  /** All that it changes is kept, or nothing has changed: a half would leave the page waiting for the rest. */
  private inTurn(work: () => Promise<void>): Promise<void> {
    return this.turns.take(async () => {
      const { revision } = this;
      const before = this.all();
      try {
        await work();
        if (this.all().some((state, index) => state !== before[index])) this.save();
      } catch (error) {
        this.revision = revision;
        for (const state of before) this.states.set(state.id as PlanStepId, state);
        throw error;
      }
    });
  }
}

/** Something that the user can mend in the setting that it names. */
export const badInput = (input: string, message: string, title = ""): MigrationMessage => ({
  level: MigrationMessageLevel.ERROR,
  type: "BadUserInput",
  title,
  message,
  info: { input },
});

/** Something that no single setting is to blame for. */
export const fault = (type: string, title: string, message: string): MigrationMessage => ({
  level: MigrationMessageLevel.ERROR,
  type,
  title,
  message,
  info: {},
});
