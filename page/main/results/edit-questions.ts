import { DialogHost } from "../../app";
import { DialogResponseClosure, DialogType, errorText, keysAtRest, ui } from "../../base";
import type { CommitResult } from "./apply-edits";
import type { EditingInfo, Refusal } from "./editing-info";
import type { ResultSet } from "./result-set";

/** What the document does for the changes of its results. */
export interface EditHandlers {
  /** Answers nothing when the user has thought better of it. */
  onCommitChanges(set: ResultSet): Promise<CommitResult | undefined>;
  /** The rows tell now what was applied. */
  onCommitted?(): void;
  /** What the page of the result is called, when the user has gone to another one or to another tab. */
  leftPage?(): string | undefined;
  /** Runs the statement again for this page, which may be the one that is shown. Resolves at its end. */
  onResultPageChange(set: ResultSet, page: number): Promise<void>;
}

/** Ends with the next commit, and what was said of this one with it. */
let lastCommit = new AbortController();

/**
 * Applies what the user has changed, what is still being typed included. False when something stands
 * in the way: the changes stay then, with the reason under its statement.
 */
export async function commitEdits(set: ResultSet, handlers: EditHandlers): Promise<boolean> {
  if (set.grid?.endCellEdit(true) === false) return false;
  const { editing } = set;
  // The key was pressed twice.
  if (editing && editing === set.applying) return false;
  // The user may have stopped them. Asked for twice, the rows come once.
  if (set.edited.isWaiting && set.origin.repeatable)
    void handlers.onResultPageChange(set, set.currentPage);
  if (set.isCommitting || set.isOutdated || set.edited.isWaiting) return refuse();
  if (!editing) return true;
  lastCommit.abort();
  lastCommit = new AbortController();
  const until = lastCommit.signal;
  const fail = (reason: string) => {
    const text = `The changes could not be applied: ${reason}`;
    // The next commit can be one of another page, where he is by now.
    const isHere = handlers.leftPage?.() === undefined;
    void ui.showErrorMessage(named(text, set, handlers), { until: isHere ? until : undefined });
  };
  set.applying = editing;
  set.changed();
  try {
    const result = await handlers.onCommitChanges(set).finally(() => {
      set.applying = undefined;
    });
    if (!result) return false;
    const { affectedRows, isRowMissing, isUnknown, refusal, taken = new Map() } = result;
    if (isUnknown) readAnew(set, handlers, editing);
    if (refusal) {
      if (handlers.leftPage?.() !== undefined) fail(refusal.reason);
      void showRefusal(set, refusal);
    }
    if (isUnknown || refusal) return false;
    set.keepEdits(editing, taken);
    handlers.onCommitted?.();
    set.affectedRows = affectedRows;
    if (isRowMissing) void ui.showWarningMessage(named(missingRow, set, handlers), { until });
    else void ui.showInformationMessage(named(success, set, handlers), { until });
    return true;
  } catch (error) {
    fail(errorText(error));
    return false;
  } finally {
    set.changed();
  }
}

/** Elsewhere, it would look like news of what he does there. */
function named(text: string, { fullTableName }: ResultSet, { leftPage }: EditHandlers): string {
  const page = leftPage?.();
  return page === undefined ? text : `${fullTableName} in "${page}": ${text}`;
}

const success = "Changes committed successfully.";

const missingRow =
  "The changes were committed, but a row to delete was not found. It is gone already, or was changed meanwhile.";

/** Over the rows, the statements would hide what is typed by now. */
async function showRefusal(set: ResultSet, refusal: Refusal): Promise<void> {
  await typingOver(set);
  // What was refused can have been discarded or applied since then.
  if (!set.editing?.rowChanges.has(refusal.id)) return;
  set.edit((editing) => ({ ...editing, refusal, previewActive: true }));
}

/** Resolves when the user has finished the text of a cell, and begins no other one. */
export async function typingOver(set: ResultSet): Promise<void> {
  do {
    await set.grid?.cellEditOver();
    await keysAtRest();
  } while (set.grid?.cellEditOver());
}

/** Applied once more without a look at the table, a new row could be there twice. */
function readAnew(set: ResultSet, handlers: EditHandlers, applied: EditingInfo): void {
  const { currentPage, origin } = set;
  const advice = origin.repeatable
    ? "The rows are read again, and what is not stored stays marked there. New rows do not: add them again if they are missing."
    : "Look into the table before you change anything again.";
  const text = `The connection was lost while the changes were being committed, so nobody knows whether they are stored. ${advice}`;
  void ui.showWarningMessage(named(text, set, handlers));
  set.isOutdated = true;
  set.executionInfo = { text: "These rows may be out of date." };
  const changes = new Map(set.editing?.rowChanges);
  for (const [id, { added }] of applied.rowChanges) if (added) changes.delete(id);
  set.keepChanges(changes);
  if (origin.repeatable) {
    void handlers.onResultPageChange(set, currentPage);
  } else {
    set.updatable = false;
    void set.discardEdits();
  }
}

/** Asked before changes would be lost. False when they are to stay, or could not be applied. */
export async function confirmCommitOrRollback(
  set: ResultSet,
  handlers: EditHandlers,
): Promise<boolean> {
  if (set.isCommitting) return refuse();
  if (set.grid?.endCellEdit(true) === false) return false;
  if (!set.hasEdits) return true;
  const closure = await ask({
    id: "commitOrCancelChanges",
    prompt:
      `The result set for table ${set.fullTableName} is currently being edited, do you want to ` +
      "commit or discard the changes before continuing?",
    accept: "Commit",
    refuse: "Discard",
    alternative: "Cancel",
  });
  if (closure === DialogResponseClosure.Accept) return commitEdits(set, handlers);
  if (closure !== DialogResponseClosure.Decline) return false;
  await set.discardEdits();
  return true;
}

/** Asks for each of the results before they go, or the user does. False as soon as changes are to stay. */
export const mayGo = (sets: readonly ResultSet[], handlers: EditHandlers): Promise<boolean> =>
  whileGoing(sets, async () => {
    for (const set of sets) if (!(await confirmCommitOrRollback(set, handlers))) return false;
    return true;
  });

/** Until the work is done, nothing more can be typed into results that are to go with it: it would be lost. */
export async function whileGoing<Result>(
  sets: readonly ResultSet[],
  work: () => Promise<Result>,
): Promise<Result> {
  // Others may have to go already with what waits for its turn.
  const held = sets.filter(({ isHeld }) => !isHeld);
  for (const set of held) set.isHeld = true;
  try {
    return await work();
  } finally {
    for (const set of held) set.isHeld = false;
  }
}

/** There while somebody types on whose first letters were refused. */
let refused: Promise<void> | undefined;

/** The rows can come between two of his letters, and the rest of the list would stand in wrong ones. */
export const isClosed = ({ isGoing }: ResultSet): boolean => isGoing || refused !== undefined;

/** Asked when the user begins to change something. If he cannot, he is told why. */
export function mayEdit(set: ResultSet): boolean {
  if (set.isForRefresh) {
    tellTyping("These rows are as they were saved. Refresh them before you change anything.");
    return false;
  }
  if (!set.updatable || !isClosed(set)) return true;
  refused ??= keysAtRest().finally(() => {
    refused = undefined;
  });
  if (set.isGoing) refuse();
  return false;
}

function refuse(): false {
  tellTyping("This result is still waiting for the database. Stop that, or wait for it.");
  return false;
}

/** What can still be read on the screen. */
const told = new Set<string>();

/** Says why a key does nothing. The next ones do nothing either, and once is enough. */
export function tellTyping(text: string): void {
  if (told.has(text)) return;
  told.add(text);
  setTimeout(() => told.delete(text), 5000);
  void ui.showInformationMessage(text);
}

export async function confirmRollback(set: ResultSet): Promise<boolean> {
  if (!set.hasEdits) return true;
  const closure = await ask({
    id: "cancelChanges",
    prompt: "Do you really want to discard all changes?",
    accept: "Discard",
    refuse: "Cancel",
  });
  return closure === DialogResponseClosure.Accept;
}

async function ask({ id, ...parameters }: { id: string; [name: string]: string }) {
  try {
    const { closure } = await DialogHost.showDialog({
      id,
      type: DialogType.Confirm,
      parameters: { title: "Confirmation", default: "Cancel", ...parameters },
    });
    return closure;
  } catch {
    // Another question is open: this one counts as not answered.
    return DialogResponseClosure.Cancel;
  }
}
