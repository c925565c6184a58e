import { expect, it } from "vitest";
import { DBType, MessageType } from "../../../base";
import { ConsoleReplies } from "./replies";

const read = (...replies: unknown[]) => {
  const reader = new ConsoleReplies(DBType.Ostra, 0);
  return replies.map((reply) => reader.read(reply)).at(-1);
};

const rows = [{ a: 1 }, { a: null }, { a: [1, 2] }];
const columns = { "Field 1": { Name: "`a`", Type: "INT", Length: 1 } };

it("shows rows in a grid when their columns came before them, and each result once", () => {
  const status = { executionTime: "1 ms", warningsCount: 1 };
  expect(read(columns, { rows, ...status })).toMatchObject({
    type: "resultSetRows",
    rows: [{ a: 1 }, { a: null }, { a: "[1,2]" }],
    columns: [{ title: "a", field: "a" }],
    executionInfo: { type: MessageType.Warning, text: "3 rows in set (1 ms), 1 warning" },
  });
  expect(read(columns, { rows, executionTime: "1 ms", leftOutCount: 7 })).toMatchObject({
    executionInfo: { text: "3 rows in set (1 ms), 7 more left out by \\option maxRows" },
  });
  const changed = { rows: [], affectedItemsCount: 2, executionTime: "1 ms" };
  expect(read(columns, { rows }, changed)).toMatchObject({
    text: [{ content: "Query OK, 2 rows affected (1 ms)" }],
  });
});

it.each([
  [{ hasData: false, documents: [], info: "Empty set" }, "Empty set", "ansi"],
  [{ hasData: true, documents: [{ _id: 1 }] }, '[\n\t{\n\t\t"_id": 1\n\t}\n]', "json"],
  [
    [{ class: "Schema", name: "shop" }, { class: "Session" }],
    "[\n\t<Schema:shop>\n\t<Session>\n]",
    "xml",
  ],
  [{ error: { message: "No" } }, "No", "ansi"],
  [{ value: "42" }, "42", "ansi"],
  [{ class: "Table", name: "t" }, "<Table:t>", "xml"],
  [{ a: 1, b: "2" }, '{\n\t"a": 1,\n\t"b": "2"\n}', "json"],
])("shows %j as text", (reply, content, language) => {
  expect(read(reply)).toMatchObject({ text: [{ content, language }] });
});
