import type { MigrationAssistant } from "../assistant";
import type { MigrationState } from "../state";
import type { FieldWatcher } from "../window-part";

/** The former values of the settings that differ. */
export function changedSettings(
  { formGroupValues: before }: MigrationState,
  { formGroupValues: after }: MigrationState,
): Map<string, string | undefined> {
  const names = before === after ? [] : Object.keys({ ...before, ...after });
  return new Map(
    names.filter((name) => before[name] !== after[name]).map((name) => [name, before[name]]),
  );
}

/**
 * Runs what follows from changed settings, one handler after the other. A handler may change settings
 * itself; that is a change of its own.
 */
export async function runFieldWatchers(
  assistant: MigrationAssistant,
  before: MigrationState,
  watchers: readonly FieldWatcher[],
): Promise<void> {
  const changes = changedSettings(before, assistant.state);
  const values = assistant.state.formGroupValues;
  for (const { setting, when, changed } of changes.size > 0 ? watchers : []) {
    const value = values[setting] ?? "";
    if (!changes.has(setting) || when?.(value, assistant.state) === false) continue;
    await changed(assistant, value, changes);
  }
}
