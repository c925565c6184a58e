import { serverError } from "../errors";
import { quoteName } from "../pieces/translation";
import { edited } from "../reading/rewritten";
import type { StatementOf } from "../reading/statement";
import type { LockTarget } from "../session/connection";
import { isFileFailure } from "../session/failures";
import type { Run, ServerSession } from "../session/server-session";
import { requireTables } from "../session/table-rights";
import { dualityObject } from "../translating/duality";
import { translateView } from "../translating/queries";
import { charsetOfCollation } from "../types/character-sets";
import type { SchemaOptions } from "../types/definitions";
import { isSystemSchema, sameName } from "../types/names";
import { ownDefiner } from "./programs";
import { runRows } from "./rows";
import { changeStructure, schemaForChange } from "./structure";
import { checkedCharset } from "./tables/table-definition";

function fullOptions(given: Partial<SchemaOptions>, before: SchemaOptions): SchemaOptions {
  const changesText = given.charset !== undefined || given.collation !== undefined;
  const text = changesText
    ? checkedCharset(given.charset ?? charsetOfCollation(given.collation!), given.collation)
    : { charset: before.charset, collation: before.collation };
  return { ...text, readOnly: given.readOnly ?? before.readOnly };
}

export function createSchema(
  session: ServerSession,
  { name, ifNotExists, options }: StatementOf<"create schema">,
): void {
  session.requireChanges();
  session.endTransaction();
  const refuse = () =>
    session.warnings.refuse(serverError("cannotCreateSchema", name), ifNotExists);
  if (isSystemSchema(name) || session.connection.schemas.find(name)) {
    refuse();
    return;
  }
  if (name.length > 64 || name.trim() === "" || name.endsWith(" ")) {
    throw serverError("wrongSchemaName", name);
  }
  const { settings } = session;
  const defaults = {
    charset: String(settings.get("", "character_set_server")),
    collation: String(settings.get("", "collation_server")),
    readOnly: false,
  };
  if (!session.connection.schemas.create(name, fullOptions(options, defaults))) refuse();
}

export function alterSchema(
  session: ServerSession,
  { name, options }: StatementOf<"alter schema">,
): void {
  const schema = session.schemaOf({ schema: name });
  const row = session.connection.schemas.find(schema);
  if (!row) throw serverError("unknownSchema", schema);
  session.requireChanges();
  session.endTransaction();
  session.connection.schemas.change(row.name, fullOptions(options, row));
}

export function dropSchema(
  session: ServerSession,
  { name, ifExists }: StatementOf<"drop schema">,
): void {
  if (isSystemSchema(name)) {
    throw serverError("accessDeniedToSchema", session.parts.account.user, "localhost", name);
  }
  session.requireChanges();
  session.endTransaction();
  const { schemas } = session.connection;
  const row = schemas.find(name);
  if (!row) {
    session.warnings.refuse(serverError("cannotDropSchema", name), ifExists);
    return;
  }
  session.tableLocks.alone(
    contentOf(session, row.name),
    session.patienceBy("lock_wait_timeout"),
    () => session.commit(() => schemas.drop(row), true),
  );
  schemas.clearAway(row);
  if (sameName(session.currentSchema, name)) {
    session.currentSchema = "";
  }
}

/** What others may use in their transactions: the schema's file and its tables. */
function contentOf(session: ServerSession, schema: string): LockTarget[] {
  try {
    const tables = session.connection.schemas.file(schema).names("table");
    return ["", ...tables].map((object) => ({ schema, object }));
  } catch (error) {
    if (!isFileFailure(error)) throw error;
    return [];
  }
}

export function createView(session: ServerSession, node: StatementOf<"create view">): void {
  const schema = schemaForChange(session, node);
  const { schemas } = session.connection;
  const { name } = node.definition;
  const file = schemas.file(schema);
  const known = file.object("view", name);
  if (file.object("table", name)) {
    throw node.orReplace || node.alter
      ? serverError("notATable", schema, name, "VIEW")
      : serverError("tableExists", name);
  }
  if (node.alter && !known) throw serverError("unknownTableName", schema, name);
  if (known && !node.orReplace && !node.alter) {
    session.warnings.refuse(serverError("tableExists", name), node.ifNotExists);
    return;
  }
  const home = session.currentSchema || schema;
  const t = session.translation();
  t.ownDepth = 1;
  t.view = { schema, hasNames: !node.isDuality, edits: new Map() };
  const { columns } = translateView(t, { ...node.definition, definer: "" }, home);
  // Even its columns would tell of what is closed.
  requireTables(session, t);
  if ([...t.tables.values()].some(({ table }) => table.definition === known)) {
    throw serverError("viewRecursion", schema, name);
  }
  if (node.definition.columns.length > 0 && node.definition.columns.length !== columns.length) {
    throw serverError("viewColumns");
  }
  const names = columns.map((column, index) => node.definition.columns[index] ?? column.name);
  const twice = names.find((name, index) =>
    names.slice(0, index).some((one) => sameName(one, name)),
  );
  if (twice !== undefined) throw serverError("duplicateColumn", twice);
  const definition = {
    ...node.definition,
    query: {
      ...node.definition.query,
      // A view keeps its columns when its tables get others.
      text: edited(node.definition.query.text, t.view.edits.values()),
    },
    duality: node.isDuality ? dualityObject(t, node.definition.query, home) : undefined,
    schema: home,
    definer: ownDefiner(session, node.definition.definer),
  };
  changeStructure(session, schema, () => schemas.save(schema, "view", definition));
}

/** ANALYZE, CHECK and OPTIMIZE answer a line for each table. */
export function maintain(
  session: ServerSession,
  { operation, tables }: StatementOf<"maintain">,
  run: Run,
): void {
  session.endTransaction();
  const { database, schemas } = session.connection;
  const rows = tables.map((name) => {
    const t = session.translation();
    const schema = session.schemaOf(name);
    const label = `${schema}.${name.name}`;
    try {
      const found = t.table(name);
      if (found.kind === "table" && !isSystemSchema(schema)) {
        const alias = schemas.attach(schema);
        const table = quoteName(found.definition.name);
        if (operation === "analyze") {
          database.exec(`ANALYZE ${alias}.${table}`);
        } else if (operation === "check") {
          const problems = database
            .prepare(`PRAGMA ${alias}.integrity_check(${table})`)
            .pluck()
            .all() as string[];
          return [
            label,
            operation,
            problems[0] === "ok" ? "status" : "error",
            problems[0] === "ok" ? "OK" : problems[0],
          ];
        } else if (operation === "optimize") {
          database.exec(`VACUUM ${alias}`);
        }
      }
      return [label, operation, "status", "OK"];
    } catch (error) {
      return [label, operation, "Error", (error as Error).message];
    }
  });
  runRows(run, ["Table", "Op", "Msg_type", "Msg_text"], rows);
}
