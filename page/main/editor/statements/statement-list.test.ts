import { expect, it } from "vitest";
import type { StatementSpan } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";
import { splitStatements as splitOstra } from "../../../parsing/ostra/statement-splitter";
import { splitStatements as splitSqlite } from "../../../parsing/sqlite/statement-splitter";
import { type Change, type ListOwner, type Statement, StatementList } from "./statement-list";

/** All that decides where a statement ends, in pieces that random edits join and tear apart. */
const pieces = [
  ..."SELECT 1|;|;|;\n|\n|\n| |'|\"|`|/*|*/|-- x\n|-- |#|--|$$|$$|$|$x$|x|go|END|//|\\|[|]".split(
    "|",
  ),
  ..."\nDELIMITER $$\n|\ndelimiter ;\n|DELIMITER go\n|delimiter |Delimiter //|delimiter ;;".split(
    "|",
  ),
  ..."create trigger t begin | end;|a;b;c|insert into t values (1);\n|/*!80000 x */|delimiter".split(
    "|",
  ),
  ..."\ndelimiter $|\ndelimiter x\n|,|,|,|,|(1, 'a'), (2, 'b'),\n|DELIMITER ,b\n".split("|"),
];

type Row = Pick<Statement, "length" | "content" | "state" | "delimiter">;

/** A fresh split of a whole text, in the form of the list. */
function rowsOf(sql: string, spans: StatementSpan[]): Row[] {
  const { DelimiterChange, NoDelimiter } = StatementFinishState;
  let inForce = ";";
  const rows = spans.map(({ contentStart, delimiter, span, state }) => {
    inForce = (state === DelimiterChange ? delimiter : delimiter || inForce) ?? "";
    return { length: span.length, content: contentStart - span.start, state, delimiter: inForce };
  });
  const rest = sql.length - rows.reduce((sum, { length }) => sum + length, 0);
  const tail = { length: rest, content: -1, state: NoDelimiter, delimiter: inForce };
  return rest > 0 ? [...rows, tail] : rows;
}

/** Edits a text at random while answers are on their way, and compares when it has come to rest. */
async function editAtRandom(seed: number, edits: number, isSqlite: boolean): Promise<void> {
  let state = seed;
  const random = (limit: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
  const wait = async (limit: number) => {
    for (let i = random(limit); i > 0; i--) await null;
  };
  const split = (sql: string, delimiter: string) =>
    isSqlite ? splitSqlite(sql, delimiter, 5) : splitOstra(sql, delimiter, 90000, "", 5);

  let text = "";
  const owner: ListOwner = {
    read: (start, end) => text.slice(start, end),
    length: () => text.length,
    split: async ({ length, read }, delimiter) => {
      const answer = split(read(0, length), delimiter);
      await wait(6);
      return answer;
    },
    onCut: () => {},
  };
  // Short texts are cut in parts here as long ones are elsewhere.
  const list = new StatementList(owner, seed % 2 ? 30 : undefined);
  const known = new Map<Statement, { version: number; sql: string }>();
  for (let edit = 0; edit < edits; edit++) {
    const changes: Change[] = [];
    for (let i = random(8) === 0 ? random(5) : 0; i >= 0; i--) {
      const rangeOffset = random(text.length + 1);
      const longest = random(3) ? 0 : random(random(4) ? 6 : 60);
      const rangeLength = Math.min(longest, text.length - rangeOffset);
      const piece = random(4) && text.length < 2000 ? pieces[random(pieces.length)] : "";
      changes.push({ rangeOffset, rangeLength, text: piece });
      text = text.slice(0, rangeOffset) + piece + text.slice(rangeOffset + rangeLength);
    }
    list.edit(changes);
    await wait(10);
    if (random(3) > 0) continue;
    await list.settled();

    const where = `seed ${seed}, edit ${edit}`;
    const found = list.statements.map(({ content, delimiter, length, state }) => {
      return { length, content, state, delimiter };
    });
    expect({ where, found }).toEqual({ where, found: rowsOf(text, split(text, ";")) });
    // Whoever has checked a statement relies on its version.
    let start = 0;
    for (const statement of list.statements) {
      const sql = text.slice(start, start + statement.length);
      const last = known.get(statement);
      if (last?.version === statement.version) expect([where, last.sql]).toEqual([where, sql]);
      known.set(statement, { version: statement.version, sql });
      start += statement.length;
    }
  }
}

it.each([false, true])("equals a fresh split after random edits (SQLite: %s)", async (isSqlite) => {
  for (let seed = 1; seed <= 300; seed++) await editAtRandom(seed, 150, isSqlite);
});

it("reads only what lies around an edit in a long statement", async () => {
  let text = `SELECT 1; INSERT INTO t VALUES ${"(1, 'a; b'), ".repeat(50_000)}(2, 'c'); SELECT 1`;
  let read = 0;
  const list = new StatementList({
    read: (start, end) => {
      read += end - start;
      return text.slice(start, end);
    },
    length: () => text.length,
    split: async ({ length, read: part }, delimiter) =>
      splitOstra(part(0, length), delimiter, 90000, ""),
    onCut: () => {},
  });
  await list.settled();
  read = 0;
  const type = async (piece: string, offset = text.indexOf(",", text.length / 2) + 1) => {
    text = text.slice(0, offset) + piece + text.slice(offset);
    list.edit([{ rangeOffset: offset, rangeLength: 0, text: piece }]);
    await list.settled();
  };
  for (const piece of ["1", "''", "-- x\n", "("]) await type(piece);
  for (const piece of "234") await type(piece, "SELECT 1".length);
  expect(list.statements).toHaveLength(3);
  expect(read).toBeLessThan(text.length / 2);
  await type(";");
  expect(list.statements).toHaveLength(4);
});

it("holds more statements than a call can have arguments", async () => {
  const text = ";".repeat(300_000);
  const list = new StatementList({
    read: (start, end) => text.slice(start, end),
    length: () => text.length,
    split: async ({ length, read }) => splitOstra(read(0, length), ";", 90000, ""),
    onCut: () => {},
  });
  await list.settled();
  expect(list.statements).toHaveLength(text.length);
});
