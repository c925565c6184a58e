import { serverError } from "../errors";
import type { SetItem } from "../reading/statement";
import type { Expression, SettingScope } from "../reading/syntax";
import type { Run, ServerSession } from "../session/server-session";
import { visibleSchema } from "../system/schema-objects";
import { characterSets } from "../types/character-sets";
import type { Value } from "../types/column-type";
import { isSystemSchema } from "../types/names";
import { assign, evaluate } from "./data";

export function changeSchema(session: ServerSession, schema: string): void {
  session.currentSchema = isSystemSchema(schema)
    ? schema.toLowerCase()
    : visibleSchema(session, schema).name;
}

export function set(session: ServerSession, items: SetItem[], run: Run): void {
  for (const item of items) {
    setOne(session, item, run);
  }
}

function setOne(session: ServerSession, item: SetItem, run: Run): void {
  if (item.kind === "variable") {
    session.variables.setUser(item.name, evaluate(session, [item.value], run)[0]);
  } else if (item.kind === "names") {
    setNames(session, item.charset, item.collation);
  } else if (item.kind === "isolation") {
    setIsolation(session, item);
  } else if (item.kind === "setting") {
    setSetting(session, item.scope, item.name, item.value, run);
  } else {
    setName(session, item.path, item.value, run);
  }
}

/** A bare name is a variable of the stored program, or else a setting. */
function setName(
  session: ServerSession,
  path: string[],
  value: Expression | "DEFAULT",
  run: Run,
): void {
  const name = path.join(".");
  const local = session.variables.findLocal(name);
  if (!local || value === "DEFAULT") {
    setSetting(session, "", name.toLowerCase(), value, run);
    return;
  }
  const given = evaluate(session, [value], run)[0];
  assign(session, { local: name }, given.value, given.type);
}

function setSetting(
  session: ServerSession,
  scope: SettingScope,
  name: string,
  node: Expression | "DEFAULT",
  run: Run,
): void {
  const value = node === "DEFAULT" ? node : settingValue(session, node, run);
  if (name === "last_insert_id" || name === "identity") {
    session.variables.lastInsertId = value;
    return;
  }
  const before = session.settings.get("", name);
  session.settings.set(scope, name, value);
  applySetting(session, name, before);
}

/** Words such as utf8mb4 and TRADITIONAL may stand without quotes. */
function settingValue(session: ServerSession, node: Expression, run: Run): Value {
  if (
    node.kind === "column" &&
    node.path.length === 1 &&
    !session.variables.findLocal(node.path[0])
  ) {
    return node.path[0];
  }
  return evaluate(session, [node], run)[0].value;
}

/** Some settings change what SQLite does. */
function applySetting(session: ServerSession, name: string, before: unknown): void {
  const value = session.settings.get("", name);
  if (name === "autocommit" && value && !before) {
    session.endTransaction();
  }
  if (name === "foreign_key_checks" && value !== before) {
    // SQLite changes this only between transactions.
    if (session.connection.inTransaction) {
      session.settings.set("", name, Number(before));
      throw serverError("notSupported", "SET foreign_key_checks within a transaction");
    }
    session.connection.database.pragma(`foreign_keys = ${value ? "on" : "off"}`);
  }
}

function setNames(session: ServerSession, charset: string, collation?: string): void {
  const known = characterSets[charset];
  if (!known) throw serverError("unknownCharacterSet", charset);
  for (const name of [
    "character_set_client",
    "character_set_connection",
    "character_set_results",
  ]) {
    session.settings.set("", name, charset);
  }
  session.settings.set("", "collation_connection", collation ?? known.collation);
}

function setIsolation(
  session: ServerSession,
  { scope, level, readOnly }: Extract<SetItem, { kind: "isolation" }>,
): void {
  if (scope === "" && session.connection.inTransaction) throw serverError("runningTransaction");
  if (level !== undefined) {
    session.settings.set(scope, "transaction_isolation", level);
  }
  if (readOnly === undefined) return;
  if (scope === "") session.nextReadOnly = readOnly;
  else session.settings.set(scope, "transaction_read_only", Number(readOnly));
}
