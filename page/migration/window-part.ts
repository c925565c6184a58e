import type { ComponentType } from "react";
import type { MigrationSubStepId } from "../../protocol/migration-records";
import type { MigrationAssistant } from "./assistant";
import type { SubStep } from "./plan/step-tree";
import type { MigrationState, StateChange } from "./state";

export interface SubStepViewProperties {
  assistant: MigrationAssistant;
  /** As it is to be drawn; handlers read the latest from the assistant. */
  state: MigrationState;
  subStep: SubStep;
}

export type SubStepView = ComponentType<SubStepViewProperties>;

/** Does what follows from a change of one setting, whoever has changed it. */
export interface FieldWatcher {
  setting: string;
  /** Without it, every new value counts. */
  when?(value: string, state: MigrationState): boolean;
  /** `before` holds the former values of all settings that changed with it. */
  changed(
    assistant: MigrationAssistant,
    value: string,
    before: ReadonlyMap<string, string | undefined>,
  ): unknown;
}

/** What a folder adds to the window. */
export interface WindowPart {
  /** What the sections of sub-steps show. A sub-step without a view shows its work. */
  views?: Partial<Record<MigrationSubStepId, SubStepView>>;
  /** Walked in their order, and in that of the parts, each after the one before has settled. */
  watchers?: readonly FieldWatcher[];
  /** Fields of the state that need the backend or are declared by the part. */
  initialState?(assistant: MigrationAssistant): StateChange;
  /** Called after every change. */
  stateChanged?(assistant: MigrationAssistant, before: MigrationState): void;
  /** The window closes: ends what goes on by itself. */
  end?(assistant: MigrationAssistant): void;
}
