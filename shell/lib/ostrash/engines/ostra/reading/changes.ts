import { serverError } from "../errors";
import type { ObjectName } from "../types/names";
import type { Cursor } from "./cursor";
import { readExpression, readOrder } from "./expressions";
import { isQueryAhead, readQuery, readSources, refusePartition } from "./queries";
import type { Assignment, Delete, Expression, Insert, Update, With } from "./syntax";

/** Reads INSERT or REPLACE. */
export function readInsert(cursor: Cursor): Insert {
  const replace = cursor.next().upper === "REPLACE";
  while (cursor.takeOne("LOW_PRIORITY", "DELAYED", "HIGH_PRIORITY")) {}
  const ignore = cursor.take("IGNORE");
  cursor.take("INTO");
  const insert: Insert = { kind: "insert", replace, ignore, table: cursor.objectName() };
  refusePartition(cursor);
  if (cursor.isMark("(") && !isQueryAhead(cursor)) {
    cursor.next();
    insert.columns = cursor.isMark(")") ? [] : cursor.list(() => readPath(cursor).at(-1)!);
    cursor.expectMark(")");
  }
  if (cursor.take("SET")) {
    const assignments = readAssignments(cursor);
    insert.columns = assignments.map((assignment) => assignment.path.at(-1)!);
    insert.rows = [assignments.map((assignment) => assignment.value)];
  } else if (cursor.isOne("VALUES", "VALUE") && cursor.peek().upper !== "ROW") {
    cursor.next();
    insert.rows = cursor.list(() => readRow(cursor));
  } else {
    insert.query = readQuery(cursor);
  }
  if (cursor.take("AS")) {
    const name = cursor.name();
    insert.rowAlias = { name, columns: cursor.isMark("(") ? cursor.columnNames() : [] };
  }
  if (!replace && cursor.take("ON", "DUPLICATE", "KEY", "UPDATE")) {
    insert.onDuplicate = readAssignments(cursor);
  }
  return insert;
}

function readRow(cursor: Cursor): Expression[] {
  return cursor.inParentheses(() =>
    cursor.isMark(")") ? [] : cursor.list(() => readExpression(cursor)),
  );
}

function readPath(cursor: Cursor): string[] {
  cursor.takeMark(".");
  const path = [cursor.name()];
  while (cursor.takeMark(".")) {
    if (cursor.isMark("*")) throw serverError("notSupported", "* among the columns to fill");
    path.push(cursor.nameAfterDot());
  }
  return path;
}

function readAssignments(cursor: Cursor): Assignment[] {
  return cursor.list(() => {
    const path = readPath(cursor);
    if (!cursor.takeMark("=")) {
      cursor.expectMark(":=");
    }
    return { path, value: readExpression(cursor) };
  });
}

export function readUpdate(cursor: Cursor, common?: With): Update {
  cursor.expect("UPDATE");
  cursor.take("LOW_PRIORITY");
  const ignore = cursor.take("IGNORE");
  const source = readSources(cursor);
  cursor.expect("SET");
  const assignments = readAssignments(cursor);
  return { kind: "update", ignore, with: common, source, assignments, ...readFilter(cursor) };
}

export function readDelete(cursor: Cursor, common?: With): Delete {
  cursor.expect("DELETE");
  while (cursor.takeOne("LOW_PRIORITY", "QUICK")) {}
  const ignore = cursor.take("IGNORE");
  if (!cursor.take("FROM")) {
    const targets = readTargets(cursor);
    cursor.expect("FROM");
    const source = readSources(cursor);
    return { kind: "delete", ignore, with: common, targets, source, ...readFilter(cursor) };
  }
  const before = cursor.at;
  const targets = readTargets(cursor);
  if (cursor.take("USING")) {
    const source = readSources(cursor);
    return { kind: "delete", ignore, with: common, targets, source, ...readFilter(cursor) };
  }
  cursor.at = before;
  const source = readSources(cursor);
  refusePartition(cursor);
  return { kind: "delete", ignore, with: common, source, ...readFilter(cursor) };
}

function readTargets(cursor: Cursor): ObjectName[] {
  return cursor.list(() => {
    const path = [cursor.name()];
    while (cursor.takeMark(".")) {
      if (!cursor.takeMark("*")) {
        path.push(cursor.nameAfterDot());
      }
    }
    return path.length > 1 ? { schema: path[0], name: path[1] } : { name: path[0] };
  });
}

function readFilter(cursor: Cursor): Pick<Update, "where" | "order" | "limit"> {
  return {
    where: cursor.take("WHERE") ? readExpression(cursor) : undefined,
    order: cursor.take("ORDER", "BY") ? readOrder(cursor) : undefined,
    limit: cursor.take("LIMIT") ? readExpression(cursor) : undefined,
  };
}
