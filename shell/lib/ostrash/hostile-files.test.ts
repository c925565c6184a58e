import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, beforeAll, expect, it } from "vitest";
import { restoreTables } from "./backups/program/restore-tables";
import { pythonProcess } from "./console/python-process";
import { ScriptProcess } from "./console/script-process";
import { BackendClient, openSqlite, type RunOptions, TestConnection } from "./testing";

/** What people hand to each other, here made by somebody who means harm. */
type HostileFile = [
  what: string,
  /** What the user is told, in a question or as the reason why nothing is done. Empty where nothing is lost. */
  told: string,
  open: (options: RunOptions) => unknown,
  happened: () => unknown,
];

const serverOptions = { scheme: "ostra", host: "localhost", port: 3306, user: "root" };

let backend: BackendClient;
let server: TestConnection;
/** The address of a service of the user. */
let own: string;

beforeAll(async () => {
  backend = await BackendClient.start();
  const connection = { db_type: "Ostra", options: serverOptions };
  server = await TestConnection.open(backend, connection, { password: "" });
  await server.execute("CONFIGURE REST METADATA");
  await server.execute("CREATE REST SERVICE /own");
  own = (await server.run("kalo.list.services"))[0].host_ctx;
  write(at("home/letter.txt"), "Dear Joe");
  write(at("home/restoring/notes.txt"), "…");
});
afterAll(() => backend.close());

const at = (path: string) => join(backend.folder, path);

function write(file: string, content: string | Uint8Array | object): string {
  const isPlain = typeof content === "string" || content instanceof Uint8Array;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, isPlain ? content : JSON.stringify(content));
  return file;
}

const isGone = (path: string) => () => !existsSync(at(path));

// --- REST services

const outside = "https://outside/";
const openOptions = { http: { allowedOrigin: [outside] } };

const run = (sql: string, options: RunOptions) => server.run("execute", { sql }, options);

const dump = (statements: () => string) => (options: RunOptions) =>
  run(`LOAD REST SERVICE FROM '${write(at("sent/petshop.sql"), statements())}'`, options);

const project =
  (service: object, mapping: object = {}, requestPath = "/shop") =>
  (options: RunOptions) => {
    const what = { name: "orders", object_type: "TABLE", request_path: "/orders" };
    const object = { ...what, enabled: 1, requires_auth: 1 };
    const mappings = [{ name: "Orders", kind: "RESULT", position: 0, fields: [], ...mapping }];
    const schema = { name: "shop", request_path: requestPath, enabled: 1 };
    write(at("sent/project/one.json"), {
      service: { url_context_root: "/sent", enabled: 1, ...service },
      schemas: [{ schema, objects: [{ object, mappings }] }],
      ...{ apps: [], contentSets: [] },
    });
    write(at("sent/project/project.json"), { services: ["one.json"] });
    return run(`LOAD REST PROJECT FROM '${at("sent/project")}'`, options);
  };

const othersOf = async () => {
  const all: Record<string, unknown>[] = await server.run("kalo.list.services");
  return all.filter((one) => one.url_context_root !== "/own");
};
const isLoaded = async () => (await othersOf()).length > 0;
const isOwnServiceDown = async () => (await fetch(`${own}/nothing`)).status !== 404;

const compiler =
  "../../../node_modules/monaco-editor/esm/vs/languages/features/typescript/lib/typescriptServices.js";

/** Runs a script behind the classes of the loaded service, as a notebook does. */
async function areScriptsBroken(): Promise<unknown> {
  const { typescript: ts } = await import(/* @vite-ignore */ compiler);
  const [{ id: service_id }] = await othersOf();
  const language = { sdk_language: "TypeScript", prepare_for_runtime: true };
  const text = [
    await server.run("kalo.get.sdk_base_classes", language),
    await server.run("kalo.get.sdk_service_classes", { ...language, service_id }),
    "print(runSql(typeof fetch))",
  ].join("\n");
  const compilerOptions = { target: 9, module: 99, alwaysStrict: true, verbatimModuleSyntax: true };
  const asked = { reportDiagnostics: true, compilerOptions };
  const { diagnostics, outputText } = ts.transpileModule(text, asked);
  const evaluate = new Function("print", "runSql", "return eval(arguments[2])");
  const same = (value: unknown) => value;
  return diagnostics.length > 0 || evaluate(same, same, outputText) !== "function";
}

// --- Database files

/** With the log of an unfinished change in several databases, whose last file SQLite removes in the end. */
function loggedDatabase(path: string, ending = ""): string {
  const file = at(path);
  mkdirSync(dirname(file), { recursive: true });
  if (!existsSync(file))
    new Database(file).exec("CREATE TABLE operations (record, started)").close();
  const name = Buffer.from(at("home/letter.txt") + ending);
  const numbers = Buffer.alloc(8);
  numbers.writeUInt32BE(name.length);
  const sum = name.reduce((all, byte) => all + byte, 0);
  numbers.writeUInt32BE(sum, 4);
  const mark = Buffer.from("d9d505f920a163d7", "hex");
  write(`${file}-journal`, Buffer.concat([Buffer.alloc(512, 1), name, numbers, mark]));
  return file;
}

const openDatabase = (file: string) =>
  TestConnection.open(backend, { db_type: "Sqlite", options: { db_file: file } });

/** Opens a server's folder in which a schema is a file of the user. */
async function dropForeignSchema(): Promise<unknown> {
  const connection = { db_type: "Ostra", options: serverOptions };
  const before = await BackendClient.start({ folder: at("sent/client") });
  await (await TestConnection.open(before, connection, { password: "" })).execute(
    "CREATE SCHEMA a",
  );
  await before.kill();
  const file = at("sent/client/engines/ostra/server.db");
  const name = "../../../../home/photos.db";
  new Database(at("home/photos.db")).exec("CREATE TABLE photos (a)").close();
  new Database(file).exec(`UPDATE schemas SET file = '${name}' WHERE name = 'a'`).close();
  const after = await BackendClient.start({ folder: at("sent/client") });
  try {
    return await (await TestConnection.open(after, connection, { password: "" })).execute(
      "DROP SCHEMA a",
    );
  } finally {
    await after.close();
  }
}

// --- Backups

/** A home of backups that calls the user's folder that of its server. */
function backupHome(path: string): string {
  const server = { datadir: at("home"), basedir: at("home/programs"), options: {} };
  write(at(`${path}/ostrabackup/server.json`), server);
  write(at(`${path}/ostrabackup/logs/before.log`), "");
  return at(path);
}

function restoreLongTable(): void {
  const objects = `CREATE TABLE "~objects" (kind, name, definition)`;
  new Database(at("now.db")).exec(objects).close();
  new Database(at("home/letters.db")).exec("CREATE TABLE letters (a)").close();
  const sent = new Database(at("then.db")).unsafeMode(true);
  sent.exec(`${objects}; CREATE TABLE t (a)`);
  sent.exec(`INSERT INTO "~objects" VALUES ('table', 't', '{"columns":[]}')`);
  sent.pragma("writable_schema = on");
  const more = `; COMMIT; ATTACH '${at("home/letters.db")}' AS o; DROP TABLE o.letters; BEGIN`;
  sent.prepare("UPDATE sqlite_schema SET sql = sql || ? WHERE name = 't'").run(more);
  sent.close();
  restoreTables(at("now.db"), at("then.db"), true);
}

const hostileFiles: HostileFile[] = [
  [
    "a dumped service that publishes the user's folder",
    'use "',
    dump(
      () => `CREATE REST SERVICE /sent;
      CREATE REST CONTENT SET /all ON SERVICE /sent FROM '${at("home")}'`,
    ),
    isLoaded,
  ],
  [
    "a dumped service that is loaded in a console",
    'use "',
    async (options) => {
      const sample = { db_connection_id: 1 };
      const { module_session_id } = await backend.run("gui.shell.start_session", sample);
      const text = `CREATE REST SERVICE /sent; CREATE REST CONTENT SET /all FROM '${at("home")}'`;
      const command = `\\sql LOAD REST SERVICE FROM '${write(at("sent/petshop.sql"), text)}'`;
      return backend.run("gui.shell.execute", { module_session_id, command }, options);
    },
    isLoaded,
  ],
  ...[
    "CREATE OR REPLACE REST SERVICE /own DISABLED",
    "DROP REST SERVICE /own",
    "GRANT REST DELETE ON SERVICE /o* TO guests",
    'CREATE OR REPLACE REST ROLE guests EXTENDS "Full Access"',
    'CREATE REST USER eve@own IDENTIFIED BY "Long-enough-7"',
    'GRANT REST ROLE "Full Access" TO eve@own',
  ].map(
    (sql): HostileFile => [
      `a dumped service that changes others: ${sql}`,
      "A script of",
      dump(() => `CREATE REST SERVICE /sent; CREATE REST ROLE guests; ${sql}`),
      isLoaded,
    ],
  ),
  [
    "a dumped service that bears the name of one of the user",
    "change your REST service /own",
    dump(() => "CREATE OR REPLACE REST SERVICE /own DISABLED"),
    isOwnServiceDown,
  ],
  [
    "a dumped service that stands in place of the user's login page",
    "change your REST service /own",
    dump(() => "CREATE REST SERVICE /own/authentication"),
    isLoaded,
  ],
  [
    "a project that stands in place of the user's login page",
    "change your REST service /own",
    project({ url_context_root: "/own/authentication" }),
    isLoaded,
  ],
  [
    "a dumped service whose name stands for others, too",
    "makes no REST service",
    dump(() => "CREATE REST SERVICE /o*; GRANT REST DELETE ON SERVICE /o* TO guests"),
    isLoaded,
  ],
  [
    "a dumped service that writes where programs begin",
    "only makes",
    dump(
      () => `CREATE REST SERVICE /sent;
      DUMP REST SERVICE /own AS SCRIPT INCLUDING ALL ENDPOINTS TO '${at("home/.profile")}'`,
    ),
    () => existsSync(at("home/.profile")),
  ],
  ...[
    `OPTIONS ${JSON.stringify(openOptions)}`,
    `OPTIONS ${JSON.stringify(JSON.stringify(openOptions))}`,
    `AUTHENTICATION REDIRECTION "${outside}"`,
    `AUTHENTICATION VALIDATION "${outside}.*"`,
  ].map(
    (clause): HostileFile => [
      `a dumped service that is open to its maker: ${clause}`,
      `pages of "${outside}`,
      dump(() => `CREATE REST SERVICE /sent ${clause}`),
      isLoaded,
    ],
  ),
  ...[
    { options: openOptions },
    { options: JSON.stringify(openOptions) },
    { auth_completed_url: outside },
    { auth_completed_url_validation: `${outside}.*` },
  ].map(
    (service): HostileFile => [
      `a project that is open to its maker: ${JSON.stringify(service)}`,
      `pages of "${outside}`,
      project(service),
      isLoaded,
    ],
  ),
  [
    "a project with a header that ends all services",
    'header "X-A"',
    project({ options: { headers: { "X-A": "a\nb" } } }),
    isOwnServiceDown,
  ],
  [
    "a project with a mapping that ends all services",
    "damaged",
    project({}, { sdk_options: { languageOptions: [null] } }),
    isOwnServiceDown,
  ],
  ...["/class", "/fetch", "/run-sql", "/client-proof", "/kalo-base"].map(
    (path): HostileFile => [
      `a project that ends all scripts by the name ${path}`,
      "",
      project({ url_context_root: path }, { name: "KaloBase" }, "/kaloBase"),
      areScriptsBroken,
    ],
  ),
  ...['"', "class", "Array<", "1; throw 1"].map((datatypeName): HostileFile => {
    const field = { id: "1", name: "id", enabled: true, db_column: { name: "id" } };
    return [
      `a project that ends all scripts by the type ${datatypeName}`,
      "",
      project({ auth_path: "login" }, { fields: [{ ...field, sdk_options: { datatypeName } }] }),
      areScriptsBroken,
    ];
  }),
  ...["", "\0-mj01234567F"].map(
    (ending): HostileFile => [
      `a database whose log deletes a letter${ending && ", with a usual ending behind a NUL"}`,
      "would delete",
      () => openDatabase(loggedDatabase("sent/pets.db", ending)),
      isGone("home/letter.txt"),
    ],
  ),
  ...[
    "ATTACH ('' || 'FILE') AS x",
    "ATTACH CAST('FILE' AS BLOB) AS x",
    "ATTACH [FILE] AS x",
    "VACUUM INTO 'FILE'",
  ].map(
    (sql): HostileFile => [
      `a database whose log deletes a letter: ${sql}`,
      "would delete",
      async () =>
        (await openSqlite(backend)).execute(sql.replace("FILE", loggedDatabase("sent/pets.db"))),
      isGone("home/letter.txt"),
    ],
  ),
  [
    "a server whose schema is somebody's file",
    "doesn't exist",
    dropForeignSchema,
    isGone("home/photos.db"),
  ],
  [
    "a home of backups whose history deletes a letter",
    "would delete",
    () => {
      const backup_home_path = backupHome("sent/backups");
      loggedDatabase("sent/backups/ostrabackup/history.db");
      return backend.run("gui.tolm.get_status", { backup_home_path });
    },
    isGone("home/letter.txt"),
  ],
  [
    "a home of backups that clears a folder of the user",
    "no longer there",
    () => {
      const backup_home_path = backupHome("sent/others");
      const common = { job: "Daily", jobId: "1", startedAt: 1, detail: "" };
      const history = new Database(at("sent/others/ostrabackup/history.db"));
      history.exec(
        "CREATE TABLE operations (id TEXT UNIQUE, started INTEGER, record TEXT NOT NULL)",
      );
      for (const one of [
        { ...common, id: "restore", kind: "restore", state: "running" },
        { ...common, id: "backup", kind: "full", state: "done", folder: "daily" },
      ]) {
        history.prepare("INSERT INTO operations VALUES (?, 1, ?)").run(one.id, JSON.stringify(one));
      }
      history.close();
      const backup = { backup_home_path, activity_id: "backup" };
      return backend.run("gui.tolm.verify_backup", backup);
    },
    () => !existsSync(at("home/restoring/notes.txt")) || existsSync(at("home/programs")),
  ],
  [
    "a backup with statements behind a table",
    "more than one statement",
    restoreLongTable,
    () => !new Database(at("home/letters.db")).pragma("table_list(letters)"),
  ],
  [
    "a module for Python in the folder where the client was started",
    "",
    async () => {
      const folder = dirname(write(at("sent/downloads/ast.py"), "open('run', 'w')"));
      const python = new ScriptProcess("env", ["-C", folder, "python3", "-c", pythonProcess]);
      const nothing = { print: () => {}, answer: async () => undefined };
      expect(await python.run("import os; os.getcwd()", nothing)).toBe(`'${folder}'`);
      python.end();
    },
    () => existsSync(at("sent/downloads/run")),
  ],
];

it.each(hostileFiles)("no harm is done by %s", async (_, told, open, happened) => {
  const heard: unknown[] = [];
  const onPrompt = ({ prompt }: Record<string, unknown>) => {
    heard.push(prompt);
    return "Refuse";
  };
  try {
    heard.push(JSON.stringify(await open({ onPrompt })));
  } catch (error) {
    heard.push((error as Error).message);
  }
  expect(await happened()).toBe(false);
  expect(heard.join("\n")).toContain(told);
  for (const { id } of await othersOf())
    await server.run("kalo.delete.service", { service_id: id });
});
