import { afterAll, beforeAll, expect, it } from "vitest";
import { render } from "vitest-browser-react";
import {
  DBType,
  type DialogRequest,
  type DialogResponse,
  DialogResponseClosure,
} from "../../../base";
import { requisitions } from "../../../messaging";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { DocumentPlace } from "../../documents/open-document";
import { checkScript, checkSyntax } from "../../editor/services/script-checks";
import { addScriptLibrary, isReadableModule } from "../../editor/services/script-file";
import { GraphHost } from "../../results/graphs/graph-host";
import { NotebookDocument } from "../notebooks/notebook-document";
import { documentPlace } from "../testing/document-place";
import { openConnection } from "../testing/open-connection";
import { scriptRuntimeDeclarations } from "./runtime-declarations";

let connection: ConnectionEntryImpl;
let notebook: NotebookDocument;
let place: DocumentPlace;

beforeAll(async () => {
  connection = await openConnection(DBType.Sqlite);
  place = documentPlace(connection);
  notebook = new NotebookDocument(place);
});
afterAll(async () => {
  await notebook.end();
  await connection.close();
});

function write(code: string, language = "javascript") {
  const { contexts, state } = notebook;
  state.model.setValue(code);
  contexts.replaceAll([{ language, startLine: 0, endLine: code.split("\n").length - 1 }]);
  return contexts.last;
}

function start(code: string, language?: string) {
  const block = write(code, language);
  return { block, run: notebook.runner.run(block) };
}

async function outputOf(code: string, language?: string): Promise<string> {
  const { block, run } = start(code, language);
  await run;
  return block.presentation.data.output.map(({ content }) => content).join("");
}

it.each([
  ["shows the last value", "x = 2; x + 1", "3"],
  [
    "shows records with all digits",
    "({ a: 9007199254740993n })",
    '{\n    "a": 9007199254740993\n}',
  ],
  ["prints a line at a time", "print('a'); print([1]); 0", "a\n[\n    1\n]\n"],
  ["prints nothing of no value", "print(undefined); print(null); 0", "null\n"],
  [
    "finishes its work behind the last output that is shown",
    "for (let n = 1; n <= 20000; n++) print(n);\nthrow new Error('end')",
    /\n10000\nMore output is left out\nERROR: end .*$/,
  ],
  [
    "says nothing of output that is left out when all is there",
    "for (let n = 1; n <= 10000; n++) print(n)",
    /\n10000\n$/,
  ],
  [
    "shows the last value also behind output that is left out",
    "for (let n = 1; n <= 20000; n++) print(n);\n'all: ' + 20000",
    /\n10000\nMore output is left out\nall: 20000$/,
  ],
  [
    "leaves out the end of a text that would fill the window's memory",
    "'x'.repeat(50_000_000)",
    /^x{5000000}More output is left out$/,
  ],
  ["tells where it failed", "1;\n  throw new Error('no')", "ERROR: no (Ln 2, Col 9)"],
  ["tells what cannot be read", "1;\nlet = = 2", /^ERROR: .* \(Ln 2, Col \d+\)$/],
  [
    "finds the place behind await",
    "await 1;\nnothing()",
    "ERROR: nothing is not defined (Ln 2, Col 1)",
  ],
  [
    "gives every query its own answer",
    "const all = await Promise.all([1, 2].map((n) => runSql('SELECT ? AS n', [n])));\nprint(JSON.stringify(all))",
    '[[{"n":1}],[{"n":2}]]\n',
  ],
  [
    "hands documents and infinite numbers to a query as they are, and moments as SQLite writes them",
    `const given = [{ myKey: 9007199254740993n, $bytes: "AA==" }, [1.5], new Date(0), Infinity];
     const [row] = await runSql("SELECT ? AS a, ? AS b, ? AS c, ? AS d", given);
     print(Object.values(row).join(" "))`,
    '{"myKey":9007199254740993,"$bytes":"AA=="} [1.5] 1970-01-01 00:00:00 Infinity\n',
  ],
  ["fails with a query", "\nawait runSql('SELEC')", /^ERROR: .*syntax error.* \(Ln 2, Col 7\)$/],
  ["tells of a failed query that nobody waits for", "runSql('SELEC'); 1", /1.*syntax error/s],
])("%s", async (_, code, expected) => {
  const output = await outputOf(code);
  if (typeof expected === "string") expect(output).toBe(expected);
  else expect(output).toMatch(expected);
});

it("asks the user before a script opens another file", async () => {
  const prompts: unknown[] = [];
  const refuse = async (request: DialogRequest) => {
    prompts.push(request.parameters?.prompt);
    const response = { ...request, closure: DialogResponseClosure.Decline };
    void requisitions.execute("dialogResponse", response as DialogResponse);
    return true;
  };
  requisitions.register("showDialog", refuse);
  const output = await outputOf("await runSql(`ATTACH '/tmp/other.db' AS other`)");
  requisitions.unregister("showDialog", refuse);
  expect(prompts).toEqual(['A script wants to use "/tmp/other.db". Do you allow that?']);
  expect(output).toMatch("may not use");
});

it("compiles TypeScript, and leads errors back to the text", async () => {
  const code = "interface A { b: number }\nconst a: A = { b: 1 };\nthrow new Error(String(a.b));";
  expect(await outputOf(code, "typescript")).toBe("ERROR: 1 (Ln 3, Col 7)");
  expect(await outputOf("let a: = 1", "typescript")).toMatch(/^ERROR: .*\(Ln 1, Col 8\)$/);
  // Nobody uses the name: it is still no reason to leave the line out.
  const place = /^ERROR: Cannot use import statement.* \(Ln 2, Col 1\)$/;
  expect(await outputOf("1;\nimport a from 'b';", "typescript")).toMatch(place);
});

it("keeps what scripts give each other, and nothing that they break", async () => {
  await outputOf("$.a = 5; JSON.stringify = null; globalThis.left = 1; 0");
  expect(await outputOf("print(JSON.stringify([$.a, typeof left])); 0")).toBe('[5,"undefined"]\n');
  const graph = "print('one'); PieGraph.render([{ a: 'x', b: 1 }]); print('two')";
  expect(await outputOf(graph)).toBe("one\ntwo\n");
  expect(notebook.contexts.last.presentation.data.panel).toMatchObject({
    type: "graphData",
    options: { series: [{ type: "pie", data: [{ name: "x", value: 1 }] }] },
  });
});

it("shows what the functions of a graph say, which stay behind in the worker", async () => {
  const code = `const data = [{ xValue: 1, yValue: 40 }, { xValue: 2, yValue: 100 }];
    Graph.render({ series: [
      { type: "line", id: "l", data, yFormat: (y) => y + " km", tooltip: { format: (d, i) => i + ":" + d.yValue } },
      { type: "bar", id: "b", data: [["a", "b"], ["x", 1]], xTitle: (name) => name + "!" },
    ] })`;
  expect(await outputOf(code)).toBe("");
  const { panel } = notebook.contexts.last.presentation.data;
  const { container } = await render(
    <GraphHost options={(panel as { options: object }).options} />,
  );
  const labels = Array.from(container.querySelectorAll(".yAxis .tick text"), (e) => e.textContent);
  expect(labels).toContain("20 km");
  expect(container.querySelector<SVGElement>(".bar")!.dataset.tooltip).toBe("x!");
  expect(panel).toMatchObject({
    options: { series: [{ tooltip: { format: ["0:40", "1:100"] } }, {}] },
  });
  const rows = (type: string) => `{ series: [{ type: '${type}', data: [{ day: '2026-05-17' }] }] }`;
  const others = [rows("line"), rows("pie")];
  for (const wrong of ["await runSql('SELECT 1')", "", "{ series: { type: 'bar' } }", ...others]) {
    expect(await outputOf(`Graph.render(${wrong})`)).toMatch("Graph.render takes");
  }
  const gaps = "{ type: 'line', id: 'l', data: [{ xValue: 1 }, { xValue: 2 }] }";
  expect(await outputOf(`Graph.render({ series: [${gaps}] })`)).toBe("");
  const shares = "[{ way: 'bus', share: '40%' }]";
  for (const wrong of [
    `Graph.render({ series: [{ type: 'bar', data: ${shares} }] })`,
    `PieGraph.render(${shares})`,
  ]) {
    expect(await outputOf(wrong)).toMatch('numbers as values, not "40%"');
  }
  const misspelt = `PieGraph.render(${shares}, undefined, { name: "way", value: "shares" })`;
  expect(await outputOf(misspelt)).toMatch('numbers as values, not "undefined"');
});

it("goes on until all answers have been dealt with, also behind its last line", async () => {
  const code = `runSqlWithCallback("SELECT 1 AS a", async ([{ a }]) => {
      const [{ b }] = await runSql("SELECT 2 AS b");
      print(a + b);
    });
    runSqlIterative("SELECT 4 AS c", ({ columns: [name], rows }) => {
      for (const [value] of rows) print(name + value);
    });`;
  expect(await outputOf(code)).toMatch(/c4\n3\n|3\nc4\n/);
  expect(
    await outputOf("runSqlWithCallback('SELECT 5', () => { throw new Error('late'); })"),
  ).toMatch("ERROR: late");
  expect(await outputOf("runSqlWithCallback('SELECT * FROM nowhere')")).toMatch("nowhere");
});

it("stops a loop without end, and a script that has yet to begin", async () => {
  const lastText = () => notebook.contexts.last.presentation.data.output.at(-1)?.content;
  const loop = start("print('on'); for (;;) {}");
  await expect.poll(lastText).toBe("on\n");
  notebook.stop();
  await loop.run;
  expect(lastText()).toBe("Stopped");
  const early = start("1");
  notebook.stop();
  await early.run;
  expect(lastText()).toBe("Stopped");
});

it("follows the transactions of scripts", async () => {
  await outputOf("await runSql('BEGIN')");
  expect(place.page.work.isUncommitted).toBe(true);
});

it("tells the editor what is in scope, and what is not", async () => {
  const forget = addScriptLibrary(scriptRuntimeDeclarations, "runtime");
  const code = `const rows = await runSql("SELECT 1 AS a"); print(rows[0].a); $.rows = rows;
    runSqlIterative("SELECT 1", ({ rows }) => print(rows)); PieGraph.render(rows, PieGraphLayout.Pie);
    Graph.render({ series: [{ type: "bar", id: "b", data: [{ a: "x", b: 1 }] }] });
    Graph.render({ series: [{ type: "line", id: "l", data: rows }] });
    const list = []; list.push(1); let best = null; best = rows[0]; const add = (a, b) => a + b;
    const found = { all: [], last: null, first: undefined, by: {} }; found.all.push(1);
    found.last = found.all[0].a; found.first = 1; found.by.name = 1;
    const lines = []; lines.push({ type: "line", id: "l", yDomain: [1, 2] }); Graph.render({ series: lines });
    [1].find((one) => one > 1).toFixed(); document; return rows;`;
  for (const language of ["javascript", "typescript"]) {
    const messages = async () =>
      (await checkScript(write(code, language))).map(({ message }) => message);
    // The service hears of the library a little later.
    const faults = ["Object is possibly 'undefined'", "Cannot find name 'document'"];
    await expect.poll(messages).toEqual(faults.map((fault) => expect.stringContaining(fault)));
  }
  // Names of former blocks, as in a console.
  expect(await checkSyntax(write("former + 1", "javascript"))).toEqual([]);
  expect(await checkSyntax(write("let = ;", "javascript"))).not.toEqual([]);
  forget();
});

it("tells a text that can be read as a module from any other", async () => {
  const texts = {
    'import { x } from "nowhere";\nexport const a = await x;': true,
    "undeclared(1).nothing;": true,
    "export function a( {": false,
    "const a: number = 1;": false,
  };
  for (const [text, isReadable] of Object.entries(texts)) {
    expect(await isReadableModule(text), text).toBe(isReadable);
  }
});
