import { quoted } from "../../../../../../../protocol/quoted-names";
import { serverError } from "../../errors";
import { shown, withDefaultsMoved } from "../../pieces/stamps";
import { quoteName, type StoredTable, type Translation } from "../../pieces/translation";
import type { StatementOf } from "../../reading/statement";
import type { Alteration, TableElements } from "../../reading/tables";
import type { ServerSession } from "../../session/server-session";
import { columnText, keyTexts, tableText } from "../../storage/table-text";
import { defaultOf, stored } from "../../translating/column-values";
import { newRow } from "../../translating/inserts";
import type { ColumnType } from "../../types/column-type";
import type { ColumnDefinition, ForeignKey, TableDefinition } from "../../types/definitions";
import { findNamed, sameName } from "../../types/names";
import { emptyValue } from "../../types/store";
import { foreignKeyLine } from "../../types/table-statement";
import { changeStructure, schemaForChange } from "../structure";
import {
  build,
  buildKeys,
  checkForeignKeys,
  dropKeys,
  hasSequence,
  hasUniqueKey,
  startNumbersAt,
  withoutForeignKeys,
} from "./build";
import { withKeptDefaults } from "./create";
import { inSchema, requireCalls } from "./defaults";
import { checkRenaming, renameTables } from "./rename";
import { type AlteredTable, alteredTable } from "./table-definition";

export function alterTable(
  session: ServerSession,
  { table, alterations }: StatementOf<"alter table">,
): void {
  const schema = schemaForChange(session, table);
  const found = session.translation().table({ schema, name: table.name });
  if (found.kind !== "table" || found.definition.temporary) {
    throw found.kind === "table"
      ? serverError("notSupported", "ALTER TABLE of a temporary table")
      : serverError("notATable", schema, table.name, "BASE TABLE");
  }
  const altered = alteredTable(
    found.definition,
    alterations.map((one) => withOwnDefaults(session, found, one)),
    session.parse,
  );
  const renaming: StatementOf<"rename tables"> = {
    kind: "rename tables",
    pairs: altered.renamedTo ? [{ from: { schema, name: table.name }, to: altered.renamedTo }] : [],
  };
  checkRenaming(session, renaming);
  checkForeignKeys(session, schema, altered.definition);
  const children = changedChildren(session, schema, found.definition, altered);
  const alter = (t: Translation) => {
    const texts = addedTexts(session, t, found.definition, altered);
    if (texts) {
      for (const text of texts) {
        session.connection.database.exec(`ALTER TABLE ${found.sql} ADD COLUMN ${text}`);
      }
      replaceKeys(session, t, schema, found.definition, altered.definition);
    } else {
      rebuild(session, t, schema, found, altered);
    }
    session.connection.schemas.save(schema, "table", altered.definition);
    for (const { before, after } of children) {
      const child = session.translation().table({ schema, name: before.name }) as StoredTable;
      const formerNames = new Map(after.columns.map(({ name }) => [name, name]));
      rebuild(session, t, schema, child, { definition: after, formerNames });
      session.connection.schemas.save(schema, "table", after);
    }
    startNumbersAt(session, schema, altered.definition, altered.autoIncrement);
    renameTables(session, renaming);
  };
  withoutForeignKeys(session, () => changeStructure(session, schema, alter, found.definition.name));
}

function withOwnDefaults(
  session: ServerSession,
  { definition, schema }: StoredTable,
  one: Alteration,
): Alteration {
  const kept = <Elements extends TableElements>(elements: Elements): Elements => {
    const found = withKeptDefaults(session, schema, elements);
    for (const column of found.columns) requireCalls(session, column.default);
    return found;
  };
  if (one.kind === "add") return kept(one);
  if (one.kind === "change") return { ...one, elements: kept(one.elements) };
  const type = one.kind === "default" && findNamed(definition.columns, one.column)?.type;
  if (!type) return one;
  const [column] = withDefaultsMoved([{ type, default: one.value }], session.zone, session.home);
  const value = inSchema(schema, column.default);
  requireCalls(session, value);
  return { ...one, value };
}

/** Other tables whose foreign keys lead to columns that get new names; none may lose its target. */
function changedChildren(
  session: ServerSession,
  schema: string,
  old: TableDefinition,
  { definition, formerNames }: AlteredTable,
): { before: TableDefinition; after: TableDefinition }[] {
  const names = new Map([...formerNames].map(([name, former]) => [former.toLowerCase(), name]));
  const tables = session.connection.schemas.file(schema).referringTables();
  return tables.flatMap((before) => {
    if (sameName(before.name, old.name)) return [];
    const foreignKeys = before.foreignKeys.map((key) => {
      if (!sameName(key.table.name, old.name)) return key;
      const referencedColumns = key.referencedColumns.map((column) => {
        const name = names.get(column.toLowerCase());
        if (!name) throw serverError("neededColumn", column, key.name, before.name);
        return name;
      });
      if (!hasUniqueKey(definition, referencedColumns)) {
        const lost = old.keys.find((one) => !definition.keys.some(({ name }) => name === one.name));
        throw serverError("neededKey", lost?.name ?? "PRIMARY");
      }
      return { ...key, referencedColumns };
    });
    const isSame = JSON.stringify(foreignKeys) === JSON.stringify(before.foreignKeys);
    return isSame ? [] : [{ before, after: { ...before, foreignKeys } }];
  });
}

/** Whether every row is right as it stands: the file alone knows no lengths and no enums. */
function keepsRows(
  t: Translation,
  old: TableDefinition,
  { definition, formerNames }: AlteredTable,
): boolean {
  const keepsColumn = ({ name, nullable, type }: ColumnDefinition, index: number) => {
    const before = old.columns[index];
    return (
      before.name === name &&
      (formerNames.get(name) ?? name) === name &&
      before.nullable === nullable &&
      holdsAll(type, before.type)
    );
  };
  return (
    old.columns.length === definition.columns.length &&
    definition.columns.every(keepsColumn) &&
    tableText(t, old, "t") === tableText(t, definition, "t")
  );
}

/** Whether a type takes the values of another just as they are: the same one, or with more room. */
function holdsAll(type: ColumnType, before: ColumnType): boolean {
  const hasRoom = /^var/.test(type.name) && Number(type.length) > Number(before.length);
  return sameType(hasRoom ? { ...type, length: before.length } : type, before);
}

const sameType = (one: ColumnType, other: ColumnType) =>
  JSON.stringify(one) === JSON.stringify(other);

/** New last columns as SQLite can add them; undefined where the rows have to be written anew. */
function addedTexts(
  session: ServerSession,
  lasting: Translation,
  old: TableDefinition,
  altered: AlteredTable,
): string[] | undefined {
  const { definition, formerNames } = altered;
  const added = definition.columns.filter(({ name }) => !formerNames.has(name));
  const wider = { ...old, columns: [...old.columns, ...added] };
  if (!keepsRows(lasting, wider, altered)) return undefined;
  const t = session.translation();
  const texts = added.map((column, index) => {
    const text = columnText(lasting, definition, column);
    if (column.generated) {
      // SQLite takes the name of a column that is still to come for a text.
      const isLast = index === added.length - 1;
      return column.generated.stored || !column.nullable || !isLast ? undefined : text;
    }
    // What it is worked out from differs between the rows.
    if (column.default?.kind === "expression") return undefined;
    const value = firstValue(t, column);
    const isLiteral = /^(-?[\d.]+|x?'([^']|'')*')$/.test(value);
    if (!isLiteral && value !== "NULL") return undefined;
    return isLiteral ? `${text} DEFAULT ${value}` : text;
  });
  return texts.every((text) => text !== undefined) ? texts : undefined;
}

/** What the rows that are there get in a new column. */
function firstValue(t: Translation, column: ColumnDefinition): string {
  if (column.autoIncrement) return "row_number() OVER ()";
  return column.nullable || column.default
    ? defaultOf(t, column, 1, false)
    : stored(t, { sql: "", constant: emptyValue(column.type) }, column, 1, false);
}

/** Makes only those keys anew that hold something else than before: others can't write meanwhile. */
function replaceKeys(
  session: ServerSession,
  t: Translation,
  schema: string,
  old: TableDefinition,
  definition: TableDefinition,
): void {
  const textsOf = (table: TableDefinition) =>
    table.keys.map((key) => keyTexts(t, { ...table, keys: [key] }, "").join());
  const [former, wanted] = [textsOf(old), textsOf(definition)];
  const gone = old.keys.filter((_, index) => !wanted.includes(former[index]));
  const added = definition.keys.filter((_, index) => !former.includes(wanted[index]));
  dropKeys(session, schema, { ...old, keys: gone });
  buildKeys(session, t, schema, { ...definition, keys: added });
}

/** Fills a new table with the old one's rows and puts it in its place. */
function rebuild(
  session: ServerSession,
  lasting: Translation,
  schema: string,
  old: StoredTable,
  { definition, formerNames }: AlteredTable,
): void {
  const { database, schemas } = session.connection;
  const alias = schemas.attach(schema);
  build(session, lasting, schema, definition, "~new");
  // The file has its list of counters since its first table that counts.
  const sequence = hasSequence(definition)
    ? database.prepare(`SELECT seq FROM ${alias}.sqlite_sequence WHERE name = ?`).pluck()
    : undefined;
  const number = hasSequence(old.definition) ? sequence?.get(old.definition.name) : undefined;

  const t = session.translation();
  const table = { ...old, definition, sql: `${alias}."~new"`, passes: false };
  const columns = definition.columns.filter((column) => !column.generated);
  const isKnown = (column: ColumnDefinition) =>
    formerNames.has(column.name) || column.default?.kind !== "expression";
  const values = newRow(t, table, columns, columns.filter(isKnown), (column) => {
    const former = formerNames.get(column.name);
    const before = old.definition.columns.find((one) => one.name === former);
    if (!before) return firstValue(t, column);
    const { generated, name, nullable, type } = before;
    if (!generated && (column.nullable || !nullable) && sameType(column.type, type))
      return quoteName(name);
    return stored(t, { sql: shown(t, quoteName(name), type), type, declared: before }, column, 1);
  });
  const names = columns.map((column) => quoteName(column.name)).join(", ");
  // An index that holds all that is read would give the rows its own order for good.
  const rows = `SELECT ${values.join(", ")} FROM ${old.sql} NOT INDEXED`;
  const candidates = { columns: columns.map((column) => column.name), sql: rows };
  const sql = `INSERT INTO ${table.sql} (${names}) ${rows}`;
  session.connection.change({ table, event: "INSERT", sql, candidates }, t.bindings);
  database.exec(
    `DROP TABLE ${old.sql}; ALTER TABLE ${alias}."~new" RENAME TO ${quoteName(definition.name)}`,
  );
  if (number !== undefined) {
    database
      .prepare(`UPDATE ${alias}.sqlite_sequence SET seq = max(seq, ?) WHERE name = ?`)
      .run(number, definition.name);
  }
  buildKeys(session, lasting, schema, definition);
  const formOf = (key: ForeignKey) =>
    JSON.stringify({ ...key, columns: key.columns.map((one) => formerNames.get(one) ?? one) });
  const known = old.definition.foreignKeys.map((key) => JSON.stringify(key));
  const hasNew = definition.foreignKeys.some((key) => !known.includes(formOf(key)));
  if (hasNew && session.settings.get("", "foreign_key_checks")) {
    const wrong = database
      .prepare(`PRAGMA ${alias}.foreign_key_check(${quoteName(definition.name)})`)
      .get() as { fkid: bigint } | undefined;
    // SQLite counts them from the last.
    const key = wrong && definition.foreignKeys.at(-1 - Number(wrong.fkid))!;
    if (key) {
      throw serverError(
        "missingParent",
        ` (${quoted(schema, definition.name)}, ${foreignKeyLine(key)})`,
      );
    }
  }
}
