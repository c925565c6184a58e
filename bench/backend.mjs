import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { buildTargets, root } from "../scripts/targets.mjs";

const rowCount = 1_000_000;
const tableCount = 5000;

/** Rows and names from an SQLite file through the backend, against reading them in one process. */
export async function run() {
  await buildTargets(["backend"]);
  const folder = mkdtempSync(join(tmpdir(), "ostrash-bench-"));
  const file = join(folder, "bench.sqlite3");
  fill(file);
  const backend = new Backend(folder);
  try {
    const opening = await backend.open(file);
    const rows = await backend.measure("gui.sqlEditor.execute", { sql: "select * from wide" });
    const read = (use) => {
      const database = new Database(file, { readonly: true });
      const seconds = secondsOf(() => use(database));
      database.close();
      return seconds;
    };
    const records = read((db) => count(db.prepare("select * from wide").iterate()));
    const lists = read((db) => count(db.prepare("select * from wide").raw().iterate()));
    const names = await backend.measure("gui.db.get_schema_object_names", {
      type: "Table",
      schema_name: "main",
    });
    const query = read((db) =>
      db.prepare("select name from sqlite_master where type = 'table' order by name").all(),
    );
    return [
      { name: "opening a connection with its two sessions", value: opening * 1000, unit: "ms" },
      {
        name: "20 columns, read as records in one process",
        value: rowCount / records,
        unit: "rows/s",
      },
      { name: "20 columns, read as lists in one process", value: rowCount / lists, unit: "rows/s" },
      {
        name: "20 columns through the backend, against records",
        value: rowCount / rows.seconds,
        unit: "rows/s",
        ratio: records / rows.seconds,
      },
      {
        name: "20 columns through the backend, against lists",
        value: rowCount / rows.seconds,
        unit: "rows/s",
        ratio: lists / rows.seconds,
      },
      { name: "memory after 100,000 rows", value: rows.memory[0], unit: "MB" },
      {
        name: "memory after 1,000,000 rows",
        value: rows.memory.at(-1),
        unit: "MB",
        ratio: rows.memory.at(-1) / rows.memory[0],
      },
      {
        name: `names of ${tableCount} tables, against the query alone`,
        value: names.seconds * 1000,
        unit: "ms",
        ratio: names.seconds / query,
      },
    ];
  } finally {
    backend.process.stdin.end();
    rmSync(folder, { recursive: true, force: true });
  }
}

function fill(file) {
  const database = new Database(file);
  const kinds = [
    ["integer", "i * 7"],
    ["text", "'text value ' || i"],
    ["real", "i * 0.37"],
  ];
  const columns = Array.from({ length: 19 }, (_, index) => kinds[index % 3]);
  database.exec(`
    create table wide (id integer primary key, ${columns.map(([type], i) => `c${i} ${type}`)});
    insert into wide
      with recursive n (i) as (select 1 union all select i + 1 from n where i < ${rowCount})
      select i, ${columns.map(([, value]) => value)} from n;
    begin;
    ${Array.from({ length: tableCount }, (_, i) => `create table t${i} (id integer);`).join("")}
    commit;`);
  database.close();
}

/** Takes every line, but keeps only the start of long ones: their rows are not looked at. */
class Backend {
  constructor(folder) {
    this.process = spawn(process.execPath, [join(root, "shell/bin/ostrash")], {
      env: { ...process.env, OSTRASH_USER_CONFIG_HOME: folder },
      stdio: ["pipe", "pipe", "inherit"],
    });
    let start = "";
    this.process.stdout.on("data", (bytes) => {
      for (let from = 0; from < bytes.length; ) {
        const end = bytes.indexOf("\n", from);
        const to = end < 0 ? bytes.length : end;
        if (start.length < 10_000)
          start += bytes.toString("utf8", from, Math.min(to, from + 10_000));
        if (end >= 0) {
          this.onLine?.(start);
          start = "";
        }
        from = to + 1;
      }
    });
  }

  async open(file) {
    const options = { db_file: file };
    const connection = { db_type: "Sqlite", caption: "Bench", options };
    const [id] = await this.run("gui.dbConnections.add_db_connection", {
      profile_id: 1,
      connection,
    });
    const session = await this.run("gui.sqlEditor.start_session", {});
    this.moduleSessionId = session.module_session_id;
    // Nobody opens a connection in the first moment; by then the sessions' processes are ready.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    const start = performance.now();
    await this.run("gui.sqlEditor.open_connection", { db_connection_id: id });
    return (performance.now() - start) / 1000;
  }

  async run(command, args) {
    let result;
    await this.request(command, args, (line) => {
      result = JSON.parse(line).result ?? result;
    });
    return result;
  }

  /** The seconds that a command takes, and the memory of all processes every 100 packets. */
  async measure(command, args) {
    const memory = [];
    let packets = 0;
    const start = performance.now();
    await this.request(command, args, () => {
      if (++packets % 100 === 0) memory.push(memoryBelow(this.process.pid));
    });
    return { seconds: (performance.now() - start) / 1000, memory };
  }

  request(command, args, onReply) {
    const all = { module_session_id: this.moduleSessionId, ...args };
    const request = { request_id: "bench", request: "execute", command, args: all };
    this.process.stdin.write(`${JSON.stringify(request)}\n`);
    return new Promise((resolve, reject) => {
      this.onLine = (line) => {
        if (!line.startsWith('{"request_id":"bench"')) return;
        if (line.includes('"type":"ERROR"')) reject(new Error(line));
        else if (/"done":true[,}]/.test(line)) resolve();
        else onReply(line);
      };
    });
  }
}

/** Resident megabytes of a process and its children, where the system tells them. */
function memoryBelow(pid) {
  try {
    const children = readFileSync(`/proc/${pid}/task/${pid}/children`, "utf8").trim().split(" ");
    return [pid, ...children].filter(Boolean).reduce((sum, id) => {
      const status = readFileSync(`/proc/${id}/status`, "utf8");
      return sum + Number(/VmRSS:\s+(\d+)/.exec(status)[1]) / 1024;
    }, 0);
  } catch {
    return 0;
  }
}

function count(rows) {
  let number = 0;
  for (const _ of rows) number++;
  return number;
}

function secondsOf(work) {
  const start = performance.now();
  work();
  return (performance.now() - start) / 1000;
}
