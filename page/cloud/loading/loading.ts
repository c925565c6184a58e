import { TarnpoolNavigatorTab } from "../../app";
import { errorText, quoteIdentifier, ui } from "../../base";
import { queryRecords } from "../../messaging/shell/query-records";
import { tellStatus } from "../tarnpool/messages";
import { askText } from "../tarnpool/questions";
import type { TarnpoolBackend, TarnpoolState } from "../tarnpool/tarnpool-state";
import { loadStatement } from "./load-statement";
import { emptyTask, withItems } from "./task";

/** Runs a loading call. Resolves with the id of the task that the server has made for it. */
export async function callLoading(
  backend: TarnpoolBackend,
  sql: string,
  parameters: readonly string[],
): Promise<string> {
  const feature = "ostra_ot_qsh.vsc.tp_nav";
  const result = await backend.executeService(sql, [...parameters], undefined, undefined, feature);
  // Without a session there is no answer, which must not look like success.
  if (!result) throw new Error("The connection is closed.");
  return String(result.rows?.[0]?.[0] ?? "");
}

export async function startLoadingTask(state: TarnpoolState): Promise<void> {
  const { isStartingTask, schema, task } = state.view;
  state.change({ loadError: undefined });
  if (task.items.length === 0 || !schema || isStartingTask) return;
  state.change({ isStartingTask: true });
  try {
    const { parameters, sql } = loadStatement(schema, task, state.hasLanguages);
    const id = await callLoading(state.backend, sql, parameters);
    tellStatus(`Task scheduled successfully. Task Id: ${id}`);
  } catch (error) {
    state.change({ loadError: errorText(error), isStartingTask: false });
    return;
  }
  state.onNewNames?.();
  await state.status.refresh();
  // Others may have been chosen meanwhile, for the next task.
  const { task: next } = state.view;
  const sent = new Set(task.items.map(({ thing }) => thing));
  const items = next.items.filter(({ thing }) => !sent.has(thing));
  const tableName = next.tableName === task.tableName ? "" : next.tableName;
  state.change({
    isStartingTask: false,
    ...(items.length > 0
      ? { task: withItems({ ...next, tableName }, items) }
      : { task: emptyTask, tab: TarnpoolNavigatorTab.Manage }),
  });
}

export async function createSchema(state: TarnpoolState): Promise<void> {
  const name = await askText(
    "Add Ostra Database Schema",
    "Please enter the name of the new Ostra Database Schema:",
    "A new Ostra database schema will be created.",
  );
  if (!name) return;
  try {
    await queryRecords(state.backend, `CREATE SCHEMA ${quoteIdentifier(name)}`);
  } catch (error) {
    const text = errorText(error);
    const marker = "run_sql: ";
    const start = text.indexOf(marker);
    const reason = start < 0 ? text : text.slice(start + marker.length);
    void ui.showErrorMessage(`Failed to create the database schema: ${reason}`);
    return;
  }
  state.onNewNames?.();
  state.setSchema(name);
  await state.refreshSchemas();
}
