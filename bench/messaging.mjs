/*
 * Measures two costs of backend replies: parsing their JSON text, and bringing rows through the
 * shell interface to a callback in the page. The parser part builds its lines in memory and times
 * two parsers on the same text. The row part starts a Vite server and Chromium, then runs a
 * function inside the page that fills a SQLite table and reads it back. Both parts give rows of
 * name, value and unit, which run joins in order.
 */
import { chromium } from "playwright";
import { createServer } from "vite";
import { withModule } from "./shared/with-module.mjs";

/** What a reply line costs on its way into the page. */
export async function run() {
  return [...(await parserRows()), ...(await resultRows())];
}

/** The exact JSON parser against the built-in one, on 50 MB of reply lines. */
function parserRows() {
  return withModule("/page/messaging/json-parser.ts", ({ JsonParser }) => {
    const plain = replyLines((index) => index);
    // The ids start at 2^53 + 1, where a double no longer holds each integer: JSON.parse reads
    // 9007199254740993 as 9007199254740992. The sum is made with BigInt because a Number would
    // round before the text is written.
    const exact = replyLines((index) => `${9_007_199_254_740_993n + BigInt(index)}`);
    return [
      ...compare("reply lines", plain, JsonParser.parseJson),
      ...compare("reply lines with 64-bit ids", exact, JsonParser.parseJson),
    ];
  });
}

/** 200,000 rows of 20 columns from the backend to a page's callback, in plain Chromium. */
async function resultRows() {
  const configFile = "page/messaging/testing/dev-server.ts";
  // Port 0 lets the system pick a free port, so the address is known only after listen and is read
  // from resolvedUrls.
  const server = await createServer({ configFile, logLevel: "silent", server: { port: 0 } });
  const executablePath = process.env.OSTRA_CHROMIUM ?? "/usr/bin/chromium";
  const browser = await chromium.launch({ executablePath });
  try {
    await server.listen();
    const page = await browser.newPage();
    // Any file of the server will do: the modules are imported without the application.
    await page.goto(`${server.resolvedUrls.local[0]}messaging/json-parser.ts`);
    // Playwright sends the function to the page as source text, so readRows can use only its
    // argument and what the page itself offers, not the imports or constants of this module.
    const value = await page.evaluate(readRows, 200_000);
    return [{ name: "rows of 20 columns to the page", value, unit: "rows/s" }];
  } finally {
    await browser.close();
    await server.close();
  }
}

/** Runs in the page. */
async function readRows(count) {
  const load = (path) => import(path);
  const { connectTestBackend } = await load("/messaging/testing/connect-test-backend.ts");
  const { ShellInterface, ShellInterfaceSqlEditor } = await load("/messaging/shell/index.ts");
  const { folder } = await connectTestBackend();
  const options = { dbFile: `${folder}/rows.sqlite3` };
  await ShellInterface.core.createDatabaseFile(options.dbFile);
  const connection = { dbType: "Sqlite", caption: "Rows", description: "", options };
  const [id] = await ShellInterface.dbConnections.addDbConnection(1, connection);

  const editor = new ShellInterfaceSqlEditor();
  await editor.startSession("bench");
  await editor.openConnection(id);
  const kinds = ["n * 7", "'text of row ' || n", "n / 8.0", "null"];
  // The four kinds take turns: c0 is a number, c1 a text, c2 a fraction, c3 null, and c4 a number
  // again, which makes five columns of each kind.
  const columns = Array.from({ length: 20 }, (_, i) => `${kinds[i % 4]} AS c${i}`);
  await editor.execute(
    `CREATE TABLE t AS WITH RECURSIVE s(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM s LIMIT ${count})
    SELECT ${columns} FROM s`,
  );
  let best = 0;
  for (let round = 0; round < 3; round++) {
    let rows = 0;
    const start = performance.now();
    await editor.execute("SELECT * FROM t", [], undefined, ({ result }) => {
      rows += result.rows?.length ?? 0;
      return true;
    });
    // A rate from an incomplete result would look good and mean nothing, so a wrong count ends the
    // run.
    if (rows !== count) throw new Error(`${rows} rows have arrived instead of ${count}.`);
    // Rows per millisecond times 1000: 200,000 rows in 500 ms are 400,000 rows/s. The best of
    // three rounds counts.
    best = Math.max(best, (rows / (performance.now() - start)) * 1000);
  }
  await editor.closeSession();
  return best;
}

/**
 * Both parsers read the same lines. The length in characters equals the bytes here because the
 * lines are plain ASCII. A ratio of 2 means that the given parser needs twice the time of
 * JSON.parse.
 */
function compare(name, lines, parse) {
  const megabytes = lines.reduce((sum, line) => sum + line.length, 0) / 1e6;
  const builtIn = bestTime(lines, JSON.parse);
  const own = bestTime(lines, parse);
  return [
    { name: `${name}, built-in parser`, value: (megabytes / builtIn) * 1000, unit: "MB/s" },
    {
      name: `${name}, exact parser`,
      value: (megabytes / own) * 1000,
      unit: "MB/s",
      ratio: own / builtIn,
    },
  ];
}

function bestTime(lines, parse) {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 5; round++) {
    const start = performance.now();
    for (const line of lines) parse(line);
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

/** Lines as a statement's rows come from the backend: 1000 rows a line. */
function replyLines(idOf) {
  const lines = [];
  // The size is checked only between lines, so the last line may pass 50 million characters. The
  // id runs on from line to line and does not start again.
  for (let size = 0, id = 0; size < 50e6; ) {
    const rows = [];
    for (let i = 0; i < 1000; i++, id++) {
      const day = String((id % 28) + 1).padStart(2, "0");
      // Row 5 gets the amount 1.85, the text once, the number 39595 and false. Row 4 has an empty
      // text, since 4 % 4 repeats it zero times. Only the first column depends on idOf, so both
      // sets differ in nothing else.
      rows.push(
        `[${idOf(id)},"customer ${id % 977}",${((id * 37) % 100_000) / 100},"2024-06-${day} 12:30:00",` +
          `null,"${"text of a column ".repeat(id % 4)}",${(id * 7919) % 1_000_003},${id % 2 === 0}]`,
      );
    }
    lines.push(
      `{"request_id":"0b7f2a52-5f0c-4d8e-9d3b-0c7d2f1a9e55","request_state":{"type":"PENDING",` +
        `"msg":""},"result":{"rows":[${rows.join()}]}}`,
    );
    size += lines.at(-1).length;
  }
  return lines;
}
