import type { MigrationSubStepId } from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { findSubStep, type StageLog } from "../plan/step-tree";

/** Reads the lines that the backend has gathered since the last time, one request a stage. */
export async function fetchLogs(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
): Promise<void> {
  const { pendingLogs } = assistant;
  if (pendingLogs.has(id)) return;
  pendingLogs.add(id);
  try {
    while (!assistant.signal.aborted) {
      const step = findSubStep(assistant.state.tiles, id);
      const available = step?.workStage?.logItems ?? 0;
      const held = step?.output;
      // A migration that begins anew has a new log.
      const log = held && held.lastOffset <= available ? held : undefined;
      const offset = log?.lastOffset ?? 0;
      if (available <= offset) return;
      const { data, lastOffset } = await assistant.client.fetchLogs(id, log?.lastOffset);
      if (lastOffset <= offset) return;
      await keepLog(assistant, id, appendedLog(log, data, lastOffset));
    }
  } catch (error) {
    // The next status tries again from the same line.
    console.error(error);
  } finally {
    pendingLogs.delete(id);
  }
}

function appendedLog(log: StageLog | undefined, data: string, lastOffset: number): StageLog {
  const lines = log?.lines ?? [];
  for (const line of data.split("\n")) lines.push(line);
  return { lastOffset, lines };
}

function keepLog(
  assistant: MigrationAssistant,
  id: MigrationSubStepId,
  output: StageLog,
): Promise<void> {
  const tiles = assistant.state.tiles.map((tile) => ({
    ...tile,
    steps: tile.steps.map((step) => (step.id === id ? { ...step, output } : step)),
  }));
  return assistant.updateState({ tiles });
}
