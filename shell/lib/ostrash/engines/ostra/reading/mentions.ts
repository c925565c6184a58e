import type { ObjectName } from "../types/names";
import type { ProgramStatement } from "./programs";
import type { Statement } from "./statement";
import type { Assignment, TableSource } from "./syntax";

/** What the text of a program tells of its steps before any of them runs. */
export interface Mentions {
  /** Columns of the rows that a trigger knows as NEW and OLD, as `new.price` in lower case. */
  seen: Set<string>;
  set: Set<string>;
  /** Those that a procedure gets, and may set. */
  handedOver: Set<string>;
  /** Tables that it writes to, with the columns by the privilege that this takes. */
  written: { table: ObjectName; columns: Map<string, Set<string>> }[];
  called: ObjectName[];
  statements: Set<Statement["kind"]>;
  /** A query tells its rows to whoever runs the program. */
  answers: boolean;
}

const known = new WeakMap<ProgramStatement, Mentions>();

export function mentionsOf(program: ProgramStatement): Mentions {
  let mentions = known.get(program);
  if (!mentions) {
    mentions = {
      seen: new Set(),
      set: new Set(),
      handedOver: new Set(),
      written: [],
      called: [],
      statements: new Set(),
      answers: false,
    };
    collect(program, mentions);
    known.set(program, mentions);
  }
  return mentions;
}

const isOfRow = (name: string) => /^(new|old)\./i.test(name);

function collect(node: unknown, all: Mentions): void {
  if (node === null || typeof node !== "object" || ArrayBuffer.isView(node)) return;
  const { kind, local, path } = node as { kind?: string; local?: string; path?: string[] };
  const name = path?.length === 2 ? path.join(".").toLowerCase() : "";
  if (kind === "column" && isOfRow(name)) all.seen.add(name);
  if (kind === "name" && isOfRow(name)) all.set.add(name);
  // The target of INTO, FETCH and GET DIAGNOSTICS.
  if (local && isOfRow(local)) all.set.add(local.toLowerCase());
  if (kind === "statement") collectStatement((node as { statement: Statement }).statement, all);
  for (const part of Object.values(node)) collect(part, all);
}

function collectStatement(statement: Statement, all: Mentions): void {
  all.statements.add(statement.kind);
  const write = (table: ObjectName, ...columns: [privilege: string, columns: string[]][]) =>
    all.written.push({
      table,
      columns: new Map(columns.map(([privilege, names]) => [privilege, new Set(names)])),
    });
  const namesOf = (nodes: Assignment[]) => nodes.map(({ path }) => path.at(-1)!);
  switch (statement.kind) {
    case "insert": {
      const { columns = [], onDuplicate, replace, table } = statement;
      write(
        table,
        ["INSERT", columns],
        ...(replace ? [["DELETE", []] as [string, string[]]] : []),
        ...(onDuplicate ? [["UPDATE", namesOf(onDuplicate)] as [string, string[]]] : []),
      );
      break;
    }
    case "update":
      // Which of several tables has a column is not told.
      for (const table of tablesIn(statement.source)) {
        write(table, ["UPDATE", namesOf(statement.assignments)]);
      }
      break;
    case "delete":
      for (const table of tablesIn(statement.source)) write(table, ["DELETE", []]);
      break;
    case "query":
      all.answers ||= !statement.query.into;
      break;
    case "call":
      all.called.push(statement.procedure);
      for (const node of statement.arguments) {
        const name = node.kind === "column" ? node.path.join(".").toLowerCase() : "";
        if (isOfRow(name)) all.handedOver.add(name);
      }
  }
}

function tablesIn(source: TableSource): ObjectName[] {
  if (source.kind === "join") return [...tablesIn(source.left), ...tablesIn(source.right)];
  return source.kind === "table" ? [source] : [];
}
