import type { Value } from "../types/column-type";
import type { ServerSession } from "./server-session";

/** What is noted of a statement's changes while SQLite makes them. */
export class ChangeNotes {
  /** How many rows were changed because they were there already, and the number of the last. */
  updated: { count: number; last: Value } = { count: 0, last: null };
  /** The number of the row that an INSERT has found, where triggers wait for it. */
  met: Value = null;
  /** The statement itself has said what LAST_INSERT_ID is to answer. */
  isIdChosen = false;

  noteUpdated(number: Value): void {
    this.updated = { count: this.updated.count + 1, last: number };
  }
}

/** Answers what takes back all that a change leaves in its session from now on, beside the rows. */
export function traceOf({ changeNotes, variables, warnings }: ServerSession): () => void {
  const { isIdChosen, updated } = changeNotes;
  const { lastInsertId } = variables;
  const user = [...variables.user];
  const known = warnings.list.length;
  return () => {
    Object.assign(changeNotes, { isIdChosen, updated });
    variables.lastInsertId = lastInsertId;
    variables.user.clear();
    for (const [name, value] of user) variables.user.set(name, value);
    warnings.list.length = known;
  };
}
