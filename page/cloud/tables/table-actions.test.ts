import { beforeEach, expect, it, vi } from "vitest";
import { setUi, type UiLayer } from "../../base";
import type { TarnpoolTable } from "../../messaging/shell/cloud-records";
import { type TarnpoolBackend, TarnpoolState } from "../tarnpool/tarnpool-state";
import { TableActions } from "./table-actions";

vi.mock("../tarnpool/questions", () => ({ askYesNo: async () => true }));

let messages: string[];
let sent: string[];
let failing: string | undefined;

const backend = {
  executeService: async (sql: string, parameters: string[] = []) => {
    sent.push([sql, ...parameters].join(" | "));
    if (failing && sql.includes(failing)) throw new Error("it is in use");
    return { rows: sql.startsWith("SELECT") || sql.includes("vector_store") ? [["7"]] : [] };
  },
} as unknown as TarnpoolBackend;

const table = (tableName: string, loaded: boolean) =>
  ({ schemaName: "shop", tableName, loaded }) as TarnpoolTable;

beforeEach(() => {
  [messages, sent, failing] = [[], [], undefined];
  const say = (text: string) => void messages.push(text);
  setUi({ setStatusBarMessage: say, showErrorMessage: say } as unknown as UiLayer);
});

it("unloads tables as a task of the server, which tells how it went", async () => {
  const actions = new TableActions(new TarnpoolState(backend));
  const tables = [table("a", true), table("b`c", true), table("d", false)];
  expect(await actions.unload(tables)).toBe("7");
  expect(sent.splice(0)).toEqual([
    "CALL ostra_tasks.create_task(?, ?, NULL, @cogna_task_id) | Unload Tarnpool Tables | Cogna_Load",
    "SELECT @cogna_task_id",
    "CALL ostra_tasks.add_task_log(?, ?, NULL, ?, ?) | 7 | Task starting. | 0 | RUNNING",
    "ALTER TABLE `shop`.`a` SECONDARY_UNLOAD",
    "ALTER TABLE `shop`.`b``c` SECONDARY_UNLOAD",
    "CALL ostra_tasks.add_task_log(?, ?, NULL, ?, ?) | 7 | Task completed. | 0 | COMPLETED",
  ]);
  expect(messages).toEqual(["2 Tables are being unloaded. Task Id: 7"]);

  failing = "`a`";
  await actions.unload(tables);
  expect(sent.slice(-2)).toEqual([
    "ALTER TABLE `shop`.`a` SECONDARY_UNLOAD",
    "CALL ostra_tasks.add_task_log(?, ?, NULL, ?, ?) | 7 | it is in use | 0 | ERROR",
  ]);
});

it("lets one action wait for the other", async () => {
  const actions = new TableActions(new TarnpoolState(backend));
  await Promise.all([actions.unload([table("a", true)]), actions.unload([table("b", true)])]);
  expect(sent.map((text) => /SECONDARY|COMPLETED/.exec(text)?.[0]).filter(Boolean)).toEqual([
    "SECONDARY",
    "COMPLETED",
    "SECONDARY",
    "COMPLETED",
  ]);
});

it("loads tables again that are not loaded", async () => {
  const actions = new TableActions(new TarnpoolState(backend));
  expect(await actions.reload([table("a", true)])).toBeUndefined();
  expect(sent).toEqual([]);
  await actions.reload([table("a", false), table("b", false)]);
  expect(sent).toEqual([
    "CALL sys.vector_store_load(NULL, JSON_OBJECT('schema_name', ?, 'task_name', ?, 'description', ?, 'uris', JSON_ARRAY(JSON_OBJECT('table_name', ?), JSON_OBJECT('table_name', ?)))) | shop | Reload Tarnpool Tables | Reload of tables a, b | a | b",
  ]);
  expect(messages).toEqual([
    "Please select tables that are currently not loaded.",
    "2 Tables are being reloaded. Task Id: 7",
  ]);
});

it("stops deleting at the first table that cannot go", async () => {
  failing = "`b`";
  const actions = new TableActions(new TarnpoolState(backend));
  await actions.delete(["a", "b", "c"].map((name) => table(name, true)));
  expect(sent).toEqual(["DROP TABLE `shop`.`a`", "DROP TABLE `shop`.`b`"]);
  expect(messages).toEqual(["Error: it is in use"]);
});

it("tells when there is no session any more that could delete", async () => {
  const closed = { executeService: async () => undefined } as unknown as TarnpoolBackend;
  await new TableActions(new TarnpoolState(closed)).delete([table("a", true)]);
  expect(messages).toEqual(["Error: The connection is closed."]);
});
