import type { TranslatedChange } from "../translating/changes";
import { findNamed } from "../translating/scope";
import { isStamp } from "../translating/stamps";
import { quoteName } from "../translating/translation";
import type { TableDefinition } from "../types/definitions";
import type { Connection } from "./connection";
import type { Refusal } from "./failures";

interface Refused {
  change: TranslatedChange;
  bindings: Record<string, unknown>;
  /** What SQLite says of it. */
  message: string;
}

/** Finds out which table has refused a row, since a foreign key may have changed it, and which values. */
export function refusalOf(connection: Connection, refused: Refused): Refusal {
  const { schema, definition } = refused.change.table;
  const place = refused.message.replace(/^.* constraint failed: (index ')?/, "");
  const refuses = ({ name, checks }: TableDefinition) =>
    place.startsWith(`${name}.`) || checks.some((check) => check.name === place);
  const isOwn = definition.temporary || refuses(definition);
  const other = isOwn ? undefined : connection.schemas.file(schema).objects("table").find(refuses);
  const table = other ?? definition;
  return {
    table,
    entry(columns) {
      const isWorkedOut = columns.some((name) => findNamed(table.columns, name)?.generated);
      return other || isWorkedOut
        ? entrySeen(connection, refused, table, columns)
        : entryOf(connection, refused, columns);
    },
  };
}

/** The new row's values as the session knows them. */
function told({ natives }: Connection, { columns }: TableDefinition, row: string, names: string[]) {
  const values = names.map((name) => {
    const sql = `${row}.${quoteName(name)}`;
    const type = findNamed(columns, name)?.type;
    return isStamp(type) ? `${natives.use("stamp_here")}(${sql})` : sql;
  });
  return values.join(" || '-' || ");
}

/** Looks for the row among those that were to be written. */
function entryOf(
  connection: Connection,
  { bindings, change: { table, candidates } }: Refused,
  columns: string[],
): string {
  if (!candidates) return "";
  const names = candidates.columns.map(quoteName).join(", ");
  const keys = columns.map(quoteName);
  const same = keys.map((key) => `old.${key} = "~new".${key}`).join(" AND ");
  const list = told(connection, table.definition, '"~new"', columns);
  const from = `WITH "~new"(${names}) AS (${candidates.sql}) SELECT ${list} FROM "~new"`;
  const groups = keys.map((key) => `${key} COLLATE NOCASE`).join();
  const queries = [
    `${from} WHERE EXISTS (SELECT 1 FROM ${table.sql} AS old WHERE ${same}) LIMIT 1`,
    `${from} GROUP BY ${groups} HAVING count(*) > 1`,
  ];
  try {
    const find = (sql: string) => connection.database.prepare(sql).pluck().get(bindings);
    return String(find(queries[0]) ?? find(queries[1]) ?? "");
  } catch {
    return "";
  }
}

/** Lets the change happen once more, while somebody looks at the rows that come to the table. */
function entrySeen(
  connection: Connection,
  { bindings, change: { sql, table } }: Refused,
  target: TableDefinition,
  columns: string[],
): string {
  const { database, schemas } = connection;
  const place =
    target === table.definition
      ? table.sql
      : `${schemas.attach(table.schema)}.${quoteName(target.name)}`;
  const values = told(connection, target, "NEW", columns);
  let entry = "";
  database.function("ostra_entry", (value) => {
    entry = String(value);
    return null;
  });
  database.exec('SAVEPOINT "~entry"');
  try {
    for (const event of ["INSERT", "UPDATE"]) {
      const look = `BEGIN SELECT ostra_entry(${values}); END`;
      database.exec(`CREATE TEMP TRIGGER "~${event}" BEFORE ${event} ON ${place} ${look}`);
    }
    database.prepare(sql).run(bindings);
  } catch {
    // As before.
  } finally {
    database.exec('ROLLBACK TO "~entry"; RELEASE "~entry"');
  }
  return entry;
}
