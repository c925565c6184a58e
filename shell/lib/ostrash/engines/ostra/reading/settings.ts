import { readDefaultRole, readSetPassword, readSetRole } from "./accounts";
import type { Cursor } from "./cursor";
import { readExpression, readSettingName } from "./expressions";
import type { SetItem, Statement } from "./statement";
import type { Expression, SettingScope } from "./syntax";

/** Reads SET in all its forms. */
export function readSet(cursor: Cursor): Statement {
  cursor.next();
  cursor.refuse("RESOURCE GROUP");
  if (cursor.take("PASSWORD")) return readSetPassword(cursor);
  if (cursor.take("DEFAULT", "ROLE")) return readDefaultRole(cursor);
  if (cursor.take("ROLE")) return readSetRole(cursor);
  return { kind: "set", items: cursor.list(() => readSetItem(cursor)) };
}

function readSetItem(cursor: Cursor): SetItem {
  const equals = () => {
    if (!cursor.takeMark(":=")) {
      cursor.expectMark("=");
    }
  };
  const value = (): Expression | "DEFAULT" => {
    if (cursor.is("DEFAULT") && cursor.peek().value !== "(") {
      cursor.next();
      return "DEFAULT";
    }
    // Words like ON, OFF and utf8mb4 are values here, not columns.
    const isBareWord =
      cursor.token.kind === "word" &&
      ((cursor.peek().kind === "operator" && [",", ";"].includes(cursor.peek().value)) ||
        cursor.peek().kind === "end");
    if (isBareWord && cursor.isOne("ON", "ALL", "BINARY", "ROW", "SYSTEM")) {
      const token = cursor.next();
      return {
        kind: "literal",
        type: "text",
        value: token.value,
        start: token.start,
        end: token.end,
      };
    }
    return readExpression(cursor);
  };
  const assigns = ["=", ":="].includes(cursor.peek().value);
  if ((!assigns && cursor.take("NAMES")) || cursor.takeCharset()) {
    const charset = cursor.take("DEFAULT") ? "utf8mb4" : cursor.textOrName().toLowerCase();
    return {
      kind: "names",
      charset,
      collation: cursor.take("COLLATE") ? cursor.textOrName().toLowerCase() : undefined,
    };
  }
  if (cursor.token.kind === "variable") {
    const name = cursor.next().value.toLowerCase();
    equals();
    return { kind: "variable", name, value: readExpression(cursor) };
  }
  if (cursor.token.kind === "setting") {
    const setting = readSettingName(cursor.next().value, cursor);
    equals();
    return { kind: "setting", ...setting, value: value() };
  }
  const scope = (
    cursor.takeOne("GLOBAL", "SESSION", "LOCAL", "PERSIST", "PERSIST_ONLY") ?? ""
  ).replace("LOCAL", "SESSION") as SettingScope;
  if (cursor.take("TRANSACTION")) return readIsolation(cursor, scope);
  // The server has one cache for its keys, and names no others.
  cursor.refuse("DEFAULT");
  const path = [cursor.name()];
  while (cursor.takeMark(".")) {
    path.push(cursor.nameAfterDot());
  }
  equals();
  // The row of a trigger does not know the defaults of its columns.
  if (path.length === 2 && path[0].toUpperCase() === "NEW") cursor.refuse("DEFAULT");
  return scope
    ? { kind: "setting", scope, name: path.join(".").toLowerCase(), value: value() }
    : { kind: "name", path, value: value() };
}

function readIsolation(cursor: Cursor, scope: SettingScope): SetItem {
  const item: SetItem = { kind: "isolation", scope };
  do {
    if (cursor.take("ISOLATION", "LEVEL")) {
      const levels = ["READ UNCOMMITTED", "READ COMMITTED", "REPEATABLE READ", "SERIALIZABLE"];
      const level = levels.find((words) => cursor.take(...words.split(" "))) ?? cursor.fail();
      item.level = level.replace(" ", "-");
    } else {
      cursor.expect("READ");
      item.readOnly = (cursor.takeOne("ONLY", "WRITE") ?? cursor.fail()) === "ONLY";
    }
  } while (cursor.takeMark(",") || cursor.isOne("ISOLATION", "READ"));
  return item;
}
