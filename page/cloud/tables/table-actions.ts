import { Turns } from "../../../protocol/turns";
import { errorText, quoteIdentifier, ui } from "../../base";
import type { TarnpoolTable, TarnpoolTask } from "../../messaging/shell/cloud-records";
import { queryRecords } from "../../messaging/shell/query-records";
import { loadCall } from "../loading/load-statement";
import { callLoading } from "../loading/loading";
import { tellStatus } from "../tarnpool/messages";
import { askYesNo } from "../tarnpool/questions";
import type { TarnpoolBackend, TarnpoolState } from "../tarnpool/tarnpool-state";

/**
 * What the user can do with tables and tasks. Resolves with the id of the task that does it, if any. One
 * goes after the other: they share a variable of the session.
 */
export class TableActions {
  private readonly turns = new Turns();

  constructor(private readonly state: TarnpoolState) {}

  async reload(selected: readonly TarnpoolTable[]): Promise<string | undefined> {
    const tables = selected.filter(({ loaded }) => !loaded);
    if (tables.length === 0) {
      tellStatus("Please select tables that are currently not loaded.");
      return undefined;
    }
    return this.inTurn(async () => {
      const names = tables.map(({ tableName }) => tableName);
      const s = names.length > 1 ? "s" : "";
      const sql = loadCall(
        ["'schema_name', ?", "'task_name', ?", "'description', ?"],
        names.map(() => "JSON_OBJECT('table_name', ?)"),
      );
      const description = `Reload of table${s} ${names.join(", ")}`;
      const id = await callLoading(this.state.backend, sql, [
        tables[0].schemaName,
        `Reload Tarnpool Table${s}`,
        description,
        ...names,
      ]);
      tellStatus(`${counted("Table", names)} being reloaded. Task Id: ${id}`);
      return id;
    }, "Error: ");
  }

  async unload(selected: readonly TarnpoolTable[]): Promise<string | undefined> {
    const tables = selected.filter(({ loaded }) => loaded).map(qualifiedName);
    if (tables.length === 0) {
      tellStatus("Please select tables that have already been loaded.");
      return undefined;
    }
    const question = "Are you sure you want to unload the selected tables?";
    if (!(await askYesNo("Unload Tables", question))) return undefined;
    return this.inTurn(async () => {
      const { backend } = this.state;
      const s = tables.length > 1 ? "s" : "";
      const id = await createTask(backend, `Unload Tarnpool Table${s}`);
      const log = (message: string, status: string) =>
        backend.executeService("CALL ostra_tasks.add_task_log(?, ?, NULL, ?, ?)", [
          id,
          message,
          "0",
          status,
        ]);
      await log("Task starting.", "RUNNING");
      tellStatus(`${counted("Table", tables)} being unloaded. Task Id: ${id}`);
      try {
        for (const table of tables) {
          await queryRecords(backend, `ALTER TABLE ${table} SECONDARY_UNLOAD`);
        }
        await log("Task completed.", "COMPLETED");
      } catch (error) {
        await log(errorText(error), "ERROR");
      }
      return id;
    }, "Error while unloading tables: ");
  }

  async delete(selected: readonly TarnpoolTable[]): Promise<void> {
    if (selected.length === 0) {
      tellStatus("Please select the tables to delete.");
      return;
    }
    const tables = selected.map(qualifiedName);
    if (!(await askYesNo("Delete Tables", "Are you sure you want to delete the selected tables?")))
      return;
    await this.inTurn(async () => {
      try {
        for (const table of tables) {
          await queryRecords(this.state.backend, `DROP TABLE ${table}`);
        }
      } catch (error) {
        void ui.showErrorMessage(`Error: ${errorText(error)}`);
      }
      this.state.onNewNames?.();
    }, "Error: ");
  }

  async cancel(selected: ReadonlyArray<Partial<TarnpoolTask>>): Promise<void> {
    const ids = selected.flatMap(({ id, status }) => (status === "RUNNING" && id ? [id] : []));
    if (ids.length === 0) return;
    if (!(await askYesNo("Cancel Tasks", "Are you sure you want to cancel the selected tasks?")))
      return;
    // The next status tells whether they have ended.
    for (const id of ids) {
      void this.state.backend
        .executeService("CALL ostra_tasks.kill_task(?)", [id])
        .catch((error) => console.error(error));
    }
    tellStatus(`${counted("Task", ids)} being cancelled.`);
    await this.state.status.refresh();
  }

  private inTurn<Result>(
    work: () => Promise<Result>,
    failure: string,
  ): Promise<Result | undefined> {
    return this.turns.take(async () => {
      try {
        return await work();
      } catch (error) {
        tellStatus(failure + errorText(error), true);
        return undefined;
      } finally {
        // Part of it may have been done.
        await this.state.status.refresh();
      }
    });
  }
}

/** A record on the server of what goes on, for everybody to see. */
async function createTask(backend: TarnpoolBackend, name: string): Promise<string> {
  const parameters = [name, "Cogna_Load"];
  await backend.executeService(
    "CALL ostra_tasks.create_task(?, ?, NULL, @cogna_task_id)",
    parameters,
  );
  const result = await backend.executeService("SELECT @cogna_task_id");
  const id = result?.rows?.[0]?.[0];
  if (!id) throw new Error("Failed to create Ostra task.");
  return String(id);
}

const qualifiedName = ({ schemaName, tableName }: TarnpoolTable) =>
  `${quoteIdentifier(schemaName)}.${quoteIdentifier(tableName)}`;

const counted = (what: string, { length }: readonly unknown[]) =>
  `${length} ${what}${length > 1 ? "s are" : " is"}`;
