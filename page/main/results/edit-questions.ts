import { DialogHost } from "../../app";
import { DialogResponseClosure, DialogType, errorText, ui } from "../../base";
import type { CommitResult } from "./apply-edits";
import type { ResultSet } from "./result-set";

/** Answers nothing when the user has thought better of it. */
export type CommitHandler = (set: ResultSet) => Promise<CommitResult | undefined>;

/**
 * Applies what the user has changed, what is still being typed included. False when something stands
 * in the way: the changes stay then, with the reason under its statement.
 */
export async function commitEdits(set: ResultSet, onCommit: CommitHandler): Promise<boolean> {
  if (set.isCommitting || set.endCellEdit?.(true) === false) return false;
  if (!set.editing) return true;
  set.isCommitting = true;
  set.changed();
  try {
    const result = await onCommit(set);
    if (!result) return false;
    const { affectedRows, errors, isUnknown } = result;
    if (isUnknown) {
      void ui.showWarningMessage(unknownOutcome);
      // Applied once more, a new row could be there twice.
      set.updatable &&= set.origin.repeatable;
      await set.discardEdits();
      return true;
    }
    if (errors.length > 0) {
      set.editing = { ...set.editing, errors, previewActive: true };
      return false;
    }
    await set.keepEdits();
    set.affectedRows = affectedRows;
    void ui.showInformationMessage("Changes committed successfully.");
    return true;
  } catch (error) {
    void ui.showErrorMessage(`The changes could not be applied: ${errorText(error)}`);
    return false;
  } finally {
    await set.followRows();
    set.isCommitting = false;
    set.changed();
  }
}

const unknownOutcome =
  "The connection was lost while the changes were being committed, so nobody knows whether they are stored. Look at the rows as they are now before you change anything again.";

/** Asked before changes would be lost. False when they are to stay, or could not be applied. */
export async function confirmCommitOrRollback(
  set: ResultSet,
  onCommit: CommitHandler,
): Promise<boolean> {
  if (set.isCommitting) {
    const text = "The changes in this result are still being applied. Stop that, or wait for it.";
    void ui.showInformationMessage(text);
    return false;
  }
  if (set.endCellEdit?.(true) === false) return false;
  if (!set.editing?.rowChanges.size) return true;
  const closure = await ask({
    id: "commitOrCancelChanges",
    prompt:
      `The result set for table ${set.fullTableName} is currently being edited, do you want to ` +
      "commit or discard the changes before continuing?",
    accept: "Commit",
    refuse: "Discard",
    alternative: "Cancel",
  });
  if (closure === DialogResponseClosure.Accept) return commitEdits(set, onCommit);
  if (closure !== DialogResponseClosure.Decline) return false;
  await set.discardEdits();
  return true;
}

export async function confirmRollback(set: ResultSet): Promise<boolean> {
  if (!set.editing?.rowChanges.size) return true;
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
