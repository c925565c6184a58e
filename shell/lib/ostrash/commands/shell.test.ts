import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient } from "../testing";

let backend: BackendClient;
let session: { module_session_id: string };

beforeAll(async () => {
  backend = await BackendClient.start();
  session = await backend.run("gui.shell.start_session", { db_connection_id: 1 });
});
afterAll(async () => {
  await backend.run("gui.shell.close_session", session);
  await backend.close();
});

const onPrompt = ({ prompt, type }: Record<string, unknown>) => `${type}:${prompt}`;

/** All replies as one text, but for the last one, which describes the prompt. */
async function answer(command: string, onData?: () => void): Promise<string> {
  const options = { onData, onPrompt };
  const replies = await backend.results("gui.shell.execute", { ...session, command }, options);
  expect(replies.pop()).toHaveProperty("prompt_descriptor.mode");
  return replies.map((reply) => JSON.stringify(reply)).join(" ");
}

it("runs JavaScript with names that last, rows and questions within it, and places of errors", async () => {
  expect(await answer("let x = 20")).toBe("");
  expect(await answer("let x = 21; print('a'); x * 2")).toBe('{"info":"a\\n"} {"value":"42"}');
  expect(await answer("runSql('SELECT 1 AS a UNION SELECT ?', [2]).map((row) => row.a)")).toBe(
    '{"value":"[ 1, 2 ]"}',
  );
  expect(await answer("1;\nlet b = ;")).toContain("Unexpected token ';' (Ln 2, Col 9)");
  expect(await answer("let z;\n  z.a")).toContain("(reading 'a') (Ln 2, Col 5)");
  expect(await answer("prompt('Name?')")).toBe('{"value":"text:Name?"}');
  const lines = (await answer("for (let i = 0; i < 20_000; i++) print(i)")).split('"info"');
  expect(lines.length).toBeLessThan(1000);
  expect(await answer("runSql('SELECT * FROM missing')")).toMatch(/ \(Ln 1, Col 1\)"}$/);
});

it("keeps the names and no results while nothing runs and the engine tidies up", async () => {
  await answer("let kept = 5, result = new WeakRef({}); result.deref()");
  // From outside the commands: what runs itself is never tidied away.
  await answer(`print.constructor(\`
    process.getBuiltinModule("v8").setFlagsFromString("--expose-gc");
    setTimeout(process.getBuiltinModule("vm").runInNewContext("gc"));
  \`)()`);
  const names = () => answer("[kept, result.deref()]");
  await expect.poll(names).toBe('{"value":"[ 5, undefined ]"}');
});

it("stops what runs for ever, and keeps the names", async () => {
  let running: Promise<string> | undefined;
  await new Promise<void>((resolve) => {
    running = answer("let y = 5; print('on'); while (true);", resolve);
  });
  await backend.run("gui.shell.kill_task", session);
  expect(await running).toBe('{"info":"on\\n"} {"error":"Interrupted"}');
  expect(await answer("y")).toBe('{"value":"5"}');
});

it("stops what prints for ever", async () => {
  const replies = await answer("while (true) print('x'.repeat(99))");
  expect(replies).toMatch(/"error":"Stopped: [^"]+"}$/);
  expect(replies.length).toBeLessThan(1_100_000);
});

it.each([
  ["\\js", "print(print.constructor('return process.pid')()); while (true);"],
  ["\\py", "import os\nprint(os.getpid())\nwhile True: pass"],
])("ends what runs for ever in %s with a backend that is killed", async (language, command) => {
  const killed = await BackendClient.start();
  const { module_session_id } = await killed.run("gui.shell.start_session", {});
  const run = (command: string, onData?: (data: unknown) => void) =>
    killed.results("gui.shell.execute", { module_session_id, command }, { onData });
  await run(language);
  const script = await new Promise<number>((resolve) => {
    const hear = (data: unknown) => resolve(Number(/\d+/.exec(JSON.stringify(data))?.[0]));
    run(command, hear).catch(() => {});
  });
  const isRunning = () => {
    try {
      return process.kill(script, 0);
    } catch {
      return false;
    }
  };
  expect(isRunning()).toBe(true);
  killed.process.kill("SIGKILL");
  await expect.poll(isRunning, { timeout: 10_000 }).toBe(false);
});

it.each([
  ["closed", (client: BackendClient) => client.process.stdin.end()],
  ["killed", (client: BackendClient) => client.kill()],
])("writes what stands in open files of Python when the backend is %s", async (_, end) => {
  const client = await BackendClient.start();
  const console = await client.run("gui.shell.start_session", {});
  const file = join(client.folder, "report.txt");
  for (const command of ["\\py", `report = open("${file}", "w")`, "report.write('all of it')"]) {
    await client.run("gui.shell.execute", { ...console, command });
  }
  await end(client);
  await expect.poll(() => readFileSync(file, "utf8")).toBe("all of it");
  await client.close();
});

it("runs Python on the machine's own interpreter", async () => {
  expect(await answer("\\py")).toBe('{"info":"Switching to Python mode..."}');
  expect(await answer("x = 5\nprint('a', end='')\nx * 2")).toBe('{"info":"a"} {"value":"10"}');
  const date = "import datetime\nrun_sql('SELECT ? AS d', [datetime.datetime(2027, 1, 5, 2)])";
  expect(await answer(date)).toContain("'2027-01-05 02:00:00'");
  expect(await answer("for i in [1]:\n    missing")).toContain("'missing' is not defined (Ln 2)");
});

it("describes columns ahead of the rows of SQL, and keeps names and digits apart", async () => {
  await answer("\\sql");
  const [columns, rows] = await backend.results("gui.shell.execute", {
    ...session,
    command: "SELECT 9007199254740993 AS a, '12345678901234567890' AS a",
  });
  expect(columns).toMatchObject({ "Field 1": { Name: "a" }, "Field 2": { Name: "a (2)" } });
  expect(rows).toMatchObject({
    rows: [{ a: "9007199254740993", "a (2)": "12345678901234567890" }],
  });
  expect(await answer("SELEC 1\n;")).toMatch(/^{"error":"You have an error in .* 'SELEC 1' at/);
  expect(await answer("\\u information_schema;")).toContain("`information_schema`");
  await answer("BEGIN");
  const prompt = await backend.run("gui.shell.execute", { ...session, command: "\\js;" });
  expect(prompt.prompt_descriptor).toMatchObject({
    host: "localhost",
    schema: "information_schema",
    in_transaction: true,
    mode: "js",
  });
  await answer("\\sql ROLLBACK");
});

it("runs reports, and sets its options", async () => {
  expect(await answer("\\show")).toContain("Lists the sessions of the server");
  expect(await answer("\\show query SELECT 41 + 1 AS n")).toContain('"rows":[{"n":42}]');
  expect(await answer("\\show threads")).toContain("SHOW FULL PROCESSLIST");
  expect(await answer("\\show x")).toBe('{"error":"Unknown report: x"}');
  expect(await answer("\\option maxRows=1")).toBe('{"info":"maxRows  1"}');
  const rows = await answer("\\sql SELECT 1 AS n UNION SELECT 2");
  expect(rows).toMatch(/"rows":\[{"n":1}\].*"left_out_count":1/);
  expect(await answer("\\option maxRows -1")).toContain("takes a whole number");
  await answer("\\option maxRows 0");
});

it("tells what it can do and where it is connected, and ends the connection", async () => {
  expect(await answer("\\help")).toContain("\\\\disconnect");
  await answer("\\sql KILL CONNECTION_ID()");
  for (const command of ["\\sql SELECT 1", "\\use shop", "\\status"]) {
    expect(await answer(command)).toContain("\\\\reconnect opens another one");
  }
  await answer("\\reconnect");
  expect(await answer("\\status")).toContain("root@localhost:3306");
  await answer("\\use information_schema");
  await answer("\\disconnect");
  const prompt = await backend.run("gui.shell.execute", { ...session, command: "\\status" });
  expect(prompt.prompt_descriptor).not.toHaveProperty("host");
  await answer("\\reconnect");
  expect(await answer("\\status")).toContain("information_schema");
});

it("connects to what the user names, and never repeats the password", async () => {
  const replies = await answer("\\connect root:se%63ret@localhost:3306/shop");
  expect(replies).toMatch(/^{"info":"Creating a classic session to 'root@localhost:3306'"}/);
  expect(replies).not.toContain("secret");
  expect(await answer("\\connect")).toContain("Say where to connect to");
  expect(await answer("\\nothing")).toBe('{"error":"Unknown command: \\\\nothing"}');
});

it("runs statements on REST services", async () => {
  await answer("\\sql CONFIGURE REST METADATA");
  await answer("\\sql CREATE REST SERVICE /console");
  expect(await answer("\\sql SHOW REST SERVICES")).toContain('"request_path":"/console"');
  await answer("\\js");
  expect(await answer("runSql('SHOW REST SERVICES').length")).toContain('"1"');
});
