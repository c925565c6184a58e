import { beforeEach, expect, it, vi } from "vitest";
import { type ConnectionDetails, DBType } from "../../base";
import { ShellInteractiveInterface } from "../shell-interactive-interface";
import { ShellPromptHandler } from "../shell-prompt-handler";
import { ScriptedBackend } from "../testing/scripted-backend";
import { webSession } from "../web-session";
import {
  ShellInterface,
  ShellInterfaceQuor,
  ShellInterfaceShellSession,
  ShellInterfaceSqlEditor,
} from ".";

let backend: ScriptedBackend;
let editor: ShellInterfaceSqlEditor;

/** Answers the requests from now on, each with the next result. */
function answerWith(...results: unknown[]): void {
  backend.onRequest = () => {
    const result = results.shift();
    if (result instanceof Error) {
      backend.reply("ERROR", { msg: result.message });
    } else {
      if (result !== undefined) backend.reply("OK", { result });
      backend.reply("OK", { done: true });
    }
  };
}

beforeEach(async () => {
  backend = await ScriptedBackend.connect();
  editor = new ShellInterfaceSqlEditor();
  answerWith({ module_session_id: "m1" });
  await editor.startSession("tab");
  answerWith();
});

const connection: ConnectionDetails = {
  id: 7,
  dbType: DBType.Ostra,
  caption: "Shop",
  description: "",
  options: { host: "db", "extra-options": { max_Size: "1" } },
  tags: ["Prod_EU"],
  folderPath: "/",
  index: 0,
};

it.each([
  [
    "absent arguments out and nulls in",
    () => editor.kalo.getSchema(undefined, undefined, "/shop"),
    {
      kwargs: {
        schema_id: null,
        service_id: null,
        request_path: "/shop",
        schema_name: null,
        auto_select_single: null,
        module_session_id: "m1",
      },
    },
  ],
  [
    "defaults for what is left out",
    () => editor.kalo.addService("/shop", "Shop", ["HTTPS"], ""),
    {
      kwargs: {
        url_context_root: "/shop",
        name: "Shop",
        url_protocol: ["HTTPS"],
        url_host_name: "",
        published: false,
        module_session_id: "m1",
      },
    },
  ],
  [
    "free records as they are",
    () => editor.kalo.configure(true, undefined, { myKey: { aB: 1 } }),
    { args: { enable_kalo: true, options: { myKey: { aB: 1 } }, module_session_id: "m1" } },
  ],
  [
    "the stored part of a connection, with the user's own names",
    () => ShellInterface.dbConnections.updateDbConnection(1, connection),
    {
      args: {
        profile_id: 1,
        connection_id: 7,
        connection: {
          db_type: "Ostra",
          caption: "Shop",
          description: "",
          options: { host: "db", "extra-options": { max_Size: "1" } },
          settings: {},
          tags: ["Prod_EU"],
        },
      },
    },
  ],
  [
    "a cloud record unchanged",
    () =>
      new ShellInterfaceQuor(new ShellInteractiveInterface()).setCurrentBastion({ bastionId: 1 }),
    { kwargs: { bastion_id: 1 } },
  ],
  ["no records at all where there is nothing to say", () => ShellInterface.legacy.discover(), {}],
])("sends %s", async (_, call, expected) => {
  await call();
  const { request_id, request, command, ...sent } = backend.lastRequest;
  expect(sent).toEqual(expected);
});

it("keeps the names of tags in replies", async () => {
  answerWith({ my_tag: "#ff2d55", Prod_EU: "#303030" });
  const tags = await ShellInterface.dbConnections.listConnectionTags(1);
  expect(tags).toEqual({ my_tag: "#ff2d55", Prod_EU: "#303030" });
});

it("merges the packets of a result, where a count of 0 sets nothing", async () => {
  backend.onRequest = () => {
    const columns = [{ name: "a_b" }];
    backend.reply("PENDING", { result: { columns, rows: [[1]], total_row_count: 0 } });
    backend.reply("PENDING", { result: { rows: [[2]], total_row_count: 2, rows_affected: 0 } });
    backend.reply("OK", { done: true });
  };
  const result = await editor.execute("select a_b from t");
  expect(result).toEqual({ columns: [{ name: "a_b" }], rows: [[1], [2]], totalRowCount: 2 });
});

it.each([
  ["a statement", () => editor.execute("LOAD REST SERVICE FROM 'petshop.sql'")],
  ["a project", () => editor.kalo.loadProject("/petshop")],
  ["a console", () => new ShellInterfaceShellSession().startShellSession("asking", 1)],
])("shows what the backend asks while it loads %s", async (_, load) => {
  const handle = vi.spyOn(ShellPromptHandler, "handleShellPrompt").mockReturnValue(true);
  const question = { type: "confirm", prompt: "Do you allow that?" };
  backend.onRequest = () => {
    backend.reply("PENDING", { result: question });
    backend.reply("OK", { done: true });
  };
  await load();
  expect(handle.mock.lastCall?.[0]).toEqual(question);
  handle.mockRestore();
});

it("forgets a session that does not close in time, so that the next start opens a new one", async () => {
  vi.useFakeTimers();
  try {
    backend.onRequest = () => {};
    const closing = expect(editor.closeSession()).rejects.toThrow("Promised timed out");
    await vi.advanceTimersByTimeAsync(5000);
    await closing;
  } finally {
    vi.useRealTimers();
  }
  expect(editor.hasSession).toBe(false);
  answerWith({ module_session_id: "m2" });
  await editor.startSession("tab");
  expect([editor.moduleSessionId, editor.kalo.moduleSessionId]).toEqual(["m2", "m2"]);
});

it("asks for a capability once, and takes a failure for everything or nothing", async () => {
  const before = backend.requests.length;
  answerWith({ rows: [["ON"]] }, new Error("no such table"), new Error("no such variable"));
  expect(
    await Promise.all([
      editor.isPerformanceSchemaAvailable(),
      editor.isPerformanceSchemaAvailable(),
    ]),
  ).toEqual([true, true]);
  expect(Object.values(await editor.getPerformanceReportCapabilities())).toEqual(
    Array(6).fill(true),
  );
  expect([await editor.isPartialRevokesEnabled(), await editor.isPartialRevokesEnabled()]).toEqual([
    false,
    false,
  ]);
  expect(backend.requests.length - before).toBe(3);
});

it("sends nothing without a session", async () => {
  webSession.clearSessionData();
  const before = backend.requests.length;
  expect([
    await editor.getCatalogObjects("Schema"),
    await editor.getTableObject("s", "t", "Column", "c"),
    await editor.execute("select 1"),
    await editor.getOstraUser("root", "%"),
  ]).toEqual([[], { name: "c" }, undefined, null]);
  expect(backend.requests.length).toBe(before);
});

it("loads the profile of the user who signs in", async () => {
  const active_profile = {
    id: 3,
    user_id: 2,
    name: "Default",
    description: "",
    options: {},
    state: {},
  };
  backend.onRequest = () => {
    backend.reply("OK", { active_profile });
    backend.reply("OK", { done: true });
  };
  await ShellInterface.users.authenticate("ann", "secret");
  expect(backend.lastRequest).toMatchObject({ request: "authenticate", username: "ann" });
  expect([webSession.userName, webSession.userId, webSession.currentProfileId]).toEqual([
    "ann",
    2,
    3,
  ]);
});
