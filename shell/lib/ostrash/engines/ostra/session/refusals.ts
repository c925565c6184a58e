import { quotedName } from "../../../../../../protocol/quoted-names";
import { isLongDecimal } from "../pieces/comparisons";
import { isStamp } from "../pieces/stamps";
import { quoteName } from "../pieces/translation";
import type { TranslatedChange } from "../translating/changes";
import { familyOf } from "../types/column-type";
import type { ForeignKey, TableDefinition } from "../types/definitions";
import { findNamed, sameName } from "../types/names";
import { foreignKeyLine } from "../types/table-statement";
import type { Connection } from "./connection";
import type { BrokenKey, Refusal } from "./failures";

interface Refused {
  change: TranslatedChange;
  bindings: Record<string, unknown>;
}

/** Finds out which table has refused a row, since a foreign key may have changed it, and which values. */
export function refusalOf(
  connection: Connection,
  refused: Refused,
  /** What SQLite says of it. */
  message: string,
): Refusal {
  const { schema, definition } = refused.change.table;
  const place = message.replace(/^.* constraint failed: (index ')?/, "");
  const refuses = ({ name, checks }: TableDefinition) =>
    place.startsWith(`${name}.`) || checks.some((check) => check.name === place);
  const isOwn = definition.temporary || refuses(definition);
  const other = isOwn ? undefined : connection.schemas.file(schema).objects("table").find(refuses);
  const table = other ?? definition;
  return {
    table,
    entry(columns, index) {
      if (refused.change.isTrial) return "";
      if (index)
        return entrySeen(connection, refused, table, lookAtKey(connection, schema, table, index));
      const isWorkedOut = columns.some((name) => findNamed(table.columns, name)?.generated);
      const known = other || isWorkedOut ? undefined : entryOf(connection, refused, columns);
      if (known !== undefined) return known;
      const look = `SELECT ostra_seen(${told(connection, table, "NEW", columns)})`;
      return entrySeen(connection, refused, table, look);
    },
  };
}

/** The new row's values as the session knows them. */
function told({ natives }: Connection, { columns }: TableDefinition, row: string, names: string[]) {
  const values = names.map((name) => {
    const sql = `${row}.${quoteName(name)}`;
    const type = findNamed(columns, name)?.type;
    if (isStamp(type)) return `${natives.use("stamp_here")}(${sql})`;
    // Those of many digits are texts already.
    const isNumber = type && familyOf(type) === "decimal" && !isLongDecimal(type);
    return isNumber ? `printf('%.${type.scale ?? 0}f', ${sql})` : sql;
  });
  return values.join(" || '-' || ");
}

/** Looks at what a key makes of the new row by its expressions, which the file has in SQLite's SQL. */
function lookAtKey(
  connection: Connection,
  schema: string,
  { columns, temporary }: TableDefinition,
  index: string,
): string {
  const file = temporary ? "temp" : connection.schemas.attach(schema);
  const definition = `SELECT sql FROM ${file}.sqlite_schema WHERE name = $index`;
  const [text] = connection.values(definition, { index });
  const name = '"(?:[^"]|"")*"';
  const found = new RegExp(`^.*? ${name} ON ${name} \\((.*)\\)$`, "s").exec(String(text));
  // One that is only being made meets no new rows.
  const parts = found?.[1].replace(/ DESC(?=, |$)/g, "") ?? "NULL";
  const row = columns.map((column) => quoteName(column.name)).map((one) => `NEW.${one} AS ${one}`);
  return `SELECT ostra_seen(${parts}) FROM (SELECT ${row.join(", ")})`;
}

/** Looks for the row among those that were to be written. */
function entryOf(
  connection: Connection,
  { bindings, change: { table, candidates } }: Refused,
  columns: string[],
): string | undefined {
  if (!candidates) return undefined;
  const names = candidates.columns.map(quoteName).join(", ");
  const keys = columns.map(quoteName);
  const same = keys.map((key) => `old.${key} = "~new".${key}`).join(" AND ");
  const list = told(connection, table.definition, '"~new"', columns);
  const from = `WITH "~new"(${names}) AS MATERIALIZED (${candidates.sql}) SELECT ${list} FROM "~new"`;
  const groups = keys.map((key) => `${key} COLLATE NOCASE`).join();
  const areGiven = keys.map((key) => `${key} IS NOT NULL`).join(" AND ");
  const queries = [
    `${from} WHERE EXISTS (SELECT 1 FROM ${table.sql} AS old WHERE ${same}) LIMIT 1`,
    `${from} WHERE ${areGiven} GROUP BY ${groups} HAVING count(*) > 1`,
  ];
  try {
    const find = (sql: string) =>
      connection.owner.lookBack(() => connection.database.prepare(sql).pluck().get(bindings));
    const entry = find(queries[0]) ?? find(queries[1]);
    return entry === undefined ? undefined : String(entry);
  } catch {
    return undefined;
  }
}

/** What the rows that come to the table would have there. */
function entrySeen(
  connection: Connection,
  refused: Refused,
  target: TableDefinition,
  look: string,
): string {
  const seen = lookOn(connection, refused, target, { INSERT: [look], UPDATE: [look] });
  return String(seen.at(-1) ?? "");
}

type Looks = Partial<Record<"INSERT" | "UPDATE" | "DELETE", string[]>>;

/** Lets the change happen once more, and answers what is seen of the rows on their way. */
function lookOn(
  connection: Connection,
  { bindings, change: { sql, table } }: Refused,
  target: TableDefinition,
  looks: Looks,
): unknown[] {
  const { database, schemas } = connection;
  const place =
    target === table.definition
      ? table.sql
      : `${schemas.attach(table.schema)}.${quoteName(target.name)}`;
  const seen: unknown[] = [];
  database.function("ostra_seen", { varargs: true }, (...values) => {
    seen.push(values.join("-"));
    return null;
  });
  database.exec('SAVEPOINT "~look"');
  try {
    for (const [event, steps] of Object.entries(looks)) {
      const body = `BEGIN ${steps.map((step) => `${step};`).join(" ")} END`;
      database.exec(`CREATE TEMP TRIGGER "~${event}" BEFORE ${event} ON ${place} ${body}`);
    }
    connection.owner.lookBack(() => database.prepare(sql).run(bindings));
  } catch {
    // As before.
  } finally {
    database.exec('ROLLBACK TO "~look"; RELEASE "~look"');
  }
  return seen;
}

/** A foreign key and the table that has it. */
interface KeyOfTable {
  key: ForeignKey;
  child: TableDefinition;
}

/** Finds out which foreign key has refused a change. */
export function brokenKeyOf(connection: Connection, refused: Refused): BrokenKey | undefined {
  if (refused.change.isTrial) return undefined;
  const { schema, definition } = refused.change.table;
  const { own, others } = keysAsked(connection, refused.change);
  const all = [...own, ...others];
  const place = all.length > 1 ? lookForKey(connection, refused, own, others) : 0;
  if (!all[place]) return undefined;
  const { child, key } = all[place];
  const isOwn = place < own.length;
  const isKnown = connection.owner.knows(schema, isOwn ? key.table.name : child.name);
  const name = [schema, child.name].map(quotedName).join(".");
  return {
    isOwn,
    text: isKnown && !definition.temporary ? ` (${name}, ${foreignKeyLine(key)})` : "",
  };
}

/** The foreign keys that a change can break: those of its table, and others' that refer to it. */
function keysAsked(connection: Connection, { event, sets = [], table }: TranslatedChange) {
  const { definition, schema } = table;
  const isSet = (name: string) => sets.some((one) => sameName(one, name));
  const own = definition.foreignKeys
    .filter(({ columns }) => event === "INSERT" || columns.some(isSet))
    .map((key): KeyOfTable => ({ key, child: definition }));
  const refuses = ({ onDelete, onUpdate, referencedColumns }: ForeignKey) =>
    event === "DELETE"
      ? /RESTRICT|NO ACTION/.test(onDelete)
      : /RESTRICT|NO ACTION/.test(onUpdate) && referencedColumns.some(isSet);
  const others = connection.schemas
    .file(schema)
    .referringTables()
    .flatMap((child) => child.foreignKeys.map((key): KeyOfTable => ({ key, child })))
    .filter(({ key }) => sameName(key.table.name, definition.name) && refuses(key));
  return { own, others };
}

function lookForKey(
  connection: Connection,
  refused: Refused,
  own: KeyOfTable[],
  others: KeyOfTable[],
): number {
  const { definition, schema } = refused.change.table;
  const alias = connection.schemas.attach(schema);
  const rows = (table: string, columns: string[], row: string, values: string[]) => {
    const same = columns.map(
      (column, index) => `r.${quoteName(column)} = ${row}.${quoteName(values[index])}`,
    );
    return `(SELECT 1 FROM ${alias}.${quoteName(table)} AS r WHERE ${same.join(" AND ")})`;
  };
  const withoutParent = own.map(({ key }, place) => {
    const { columns, referencedColumns, table } = key;
    const areSet = columns.map((column) => `NEW.${quoteName(column)} IS NOT NULL`).join(" AND ");
    const parent = rows(table.name, referencedColumns, "NEW", columns);
    return `SELECT ostra_seen(${place}) WHERE ${areSet} AND NOT EXISTS ${parent}`;
  });
  const withChildren = others.map(({ child, key }, index) => {
    const children = rows(child.name, key.columns, "OLD", key.referencedColumns);
    return `SELECT ostra_seen(${own.length + index}) WHERE EXISTS ${children}`;
  });
  const looks: Looks = {
    ...(own.length > 0 && { INSERT: withoutParent }),
    ...(others.length > 0 && { DELETE: withChildren }),
    UPDATE: [...withoutParent, ...withChildren],
  };
  return Number(lookOn(connection, refused, definition, looks)[0] ?? -1);
}
