import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";
import { segmentsOf } from "./document-segments";

let server: TestServer;
let root: TestClient;
let buckets: string;

beforeAll(() => {
  server = new TestServer();
  root = server.connect();
  buckets = `${server.folder}-buckets`;
  const files = {
    "guide.html":
      "<style>p {}</style><p>Tea &amp; coffee</p>\n<!-- no --><p>Open the <b>lid</b> first.</p>",
    "notes/one.txt": "First thing.\r\n\r\nSecond\nthing.\n",
    "notes/two.PDF": "%PDF",
    "notes/three.bin": "0",
  };
  for (const [name, text] of Object.entries(files)) {
    const path = join(buckets, "harbour", "papers", name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
});
afterEach(() => vi.useRealTimers());
afterAll(() => {
  server.stop();
  rmSync(buckets, { recursive: true });
});

const load = (options: object) =>
  String(root.value("CALL sys.vector_store_load(NULL, ?)", JSON.stringify(options)));

const papers = (path = "") => ({ uri: `nimbra://papers@harbour/${path}` });

const stateOf = (table: string) =>
  root.rows(
    "SELECT loaded, progress, row_count FROM ostra_tasks.vector_table_i WHERE table_name = ?",
    table,
  )[0];

it("makes a table of the documents' paragraphs, which is loaded after a while", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const id = load({ schema_name: "shop", table_name: "notes", uris: [papers("notes/")] });
  expect(root.rows("SELECT document_id, segment_number, segment FROM notes")).toEqual([
    [1, 1, "First thing."],
    [1, 2, "Second thing."],
    [2, 1, "two.PDF"],
  ]);
  const task = () =>
    root.rows("SELECT status, progress FROM ostra_tasks.task_i WHERE id = ?", id)[0];
  expect([task(), stateOf("notes")]).toEqual([
    ["SCHEDULED", 0],
    [0, 0, 3],
  ]);
  vi.advanceTimersByTime(5000);
  expect([task(), stateOf("notes")]).toEqual([
    ["RUNNING", 50],
    [0, 50, 3],
  ]);
  vi.advanceTimersByTime(5000);
  expect([task(), stateOf("notes")]).toEqual([
    ["COMPLETED", 100],
    [1, 0, 3],
  ]);
  expect(root.value("SELECT message FROM ostra_tasks.task_i WHERE id = ?", id)).toBe(
    "Task completed. Files of other formats left out: 1.",
  );

  root.run("ALTER TABLE shop.notes SECONDARY_UNLOAD");
  expect(stateOf("notes")).toEqual([0, 0, 3]);
  const again = load({ schema_name: "shop", uris: [{ table_name: "notes" }] });
  vi.advanceTimersByTime(3000);
  root.run("CALL ostra_tasks.kill_task(?)", again);
  vi.advanceTimersByTime(60_000);
  expect(stateOf("notes")).toEqual([0, 0, 3]);
  root.run("RENAME TABLE notes TO renamed");
  expect(stateOf("renamed")).toEqual([0, 0, 3]);
});

it("cuts paragraphs of any length without breaking a character", () => {
  const signs = Array.from({ length: 2_000_000 }, () => "🫖").join("");
  const segments = [...segmentsOf("signs.txt", () => [Buffer.from(`x${signs}`)])];
  expect(segments.every((one) => one.isWellFormed())).toBe(true);
  expect(segments.join("") === `x${signs}`).toBe(true);
});

it("finds the same paragraphs however a text is read", () => {
  const text = Buffer.from(
    `\ufeff First one. \r\n \r\n\n${"words ☕ and more\n".repeat(99)}\n \nlast  one \n`,
  );
  const inPieces = (size: number) => {
    const count = Math.ceil(text.length / size);
    const pieces = Array.from({ length: count }, (_, n) => text.subarray(n * size, (n + 1) * size));
    return [...segmentsOf("a.txt", () => pieces)];
  };
  const whole = inPieces(text.length);
  expect(whole.map((one) => one.length)).toEqual([10, 997, 684, 8]);
  for (const size of [1, 2, 3, 7, 1000]) expect(inPieces(size)).toEqual(whole);
});

it.each([
  ["UTF-8", Buffer.from("Käse – 3 €")],
  ["UTF-8 with a mark", Buffer.from("\ufeffKäse – 3 €")],
  ["UTF-16", Buffer.from("\ufeffKäse – 3 €", "utf16le")],
  ["UTF-16, turned round", Buffer.from("\ufeffKäse – 3 €", "utf16le").swap16()],
  ["Windows-1252", Buffer.from("K\xe4se \x96 3 \x80", "latin1")],
])("reads a text in %s", (_, text) => {
  expect([...segmentsOf("price.txt", () => [text])]).toEqual(["Käse – 3 €"]);
});

it("reads a text whose last letter is cut as the UTF-8 that it else is", () => {
  const text = Buffer.from("Käse – 3 €").subarray(0, -1);
  expect([...segmentsOf("price.txt", () => [text])]).toEqual(["Käse – 3 \ufffd"]);
});

it("reads a page in the character set that it names", () => {
  const page = Buffer.from('<meta charset="iso-8859-2"><p>\xb3\xf3d\xbc', "latin1");
  expect([...segmentsOf("boat.html", () => [page])]).toEqual(["łódź"]);
});

it("reads HTML as a person would", () => {
  load({ schema_name: "shop", uris: [papers("guide.html")] });
  expect(root.rows("SELECT segment FROM tarnpool_data_1")).toEqual([
    ["Tea & coffee"],
    ["Open the lid first."],
  ]);
});

it.each([
  [{ table_name: "orders", uris: [papers()] }, "1050: Table 'orders' already exists"],
  [{ uris: [papers("gone.txt")] }, "There is nothing at"],
  [{ uris: [papers("notes/")], formats: ["html"] }, "None of the files"],
  [{ uris: [papers("../../../server.db")] }, "InvalidObjectName"],
  [{ uris: [{ uri: "nimbra://..@harbour/" }] }, "InvalidObjectName"],
  [{ uris: [{ table_name: "orders" }] }, "The table orders holds no documents."],
  [{}, "Each of the URIs must name"],
])("refuses %j and leaves no table", (options, message) => {
  const before = root.rows("SHOW TABLES FROM shop");
  const text = JSON.stringify({ schema_name: "shop", ...options });
  expect(root.error("CALL sys.vector_store_load(NULL, ?)", text)).toContain(message);
  expect(root.rows("SHOW TABLES FROM shop")).toEqual(before);
});

it("records tasks of others, for their own account alone", () => {
  root.run("CREATE USER ann@localhost");
  const ann = server.connect({ user: "ann", schema: "" }, "");
  const create = "CALL ostra_tasks.create_task(?, ?, NULL, @id)";
  expect(ann.error(create, "Unload", "Cogna_Load")).toContain("denied");
  root.run("CALL sys.cogna_ensure_privileges(?, ?)", "ann", "localhost");
  ann.run(create, "Unload", "Cogna_Load");
  const id = ann.value("SELECT @id");
  ann.run("CALL ostra_tasks.add_task_log(?, ?, NULL, ?, ?)", id, "Task starting.", "0", "RUNNING");
  const tasks = "SELECT id, name, status, message FROM ostra_tasks.task_i";
  expect(ann.rows(tasks)).toEqual([[id, "Unload", "RUNNING", "Task starting."]]);
  expect(root.rows(`${tasks} WHERE name = 'Unload'`)).toEqual([]);
  expect(root.error("CALL ostra_tasks.kill_task(?)", id)).toContain("There is no task");
});

it("offers its tasks as views", () => {
  const probe =
    "SELECT * FROM INFORMATION_SCHEMA.TABLES WHERE TABLE_SCHEMA = 'ostra_tasks' AND " +
    "(TABLE_NAME = 'task_i' OR TABLE_NAME = 'task_log_i') AND TABLE_TYPE = 'VIEW';";
  expect(root.rows(probe)).toHaveLength(2);
});
