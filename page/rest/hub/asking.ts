import { writeJson } from "../../../protocol/exact-json";
import { type DialogRequest, DialogResponseClosure, errorText, ui } from "../../base";
import { requisitions } from "../../messaging";

/** Opens the dialog that a request is for. Resolves with its result, or with Cancel. */
export type ShowDialog = (request: DialogRequest) => Promise<unknown>;

/**
 * Asks until what was entered is stored, or the user gives up. The same request gives the form back
 * as it was left.
 */
export async function askAndStore<Result>(
  show: ShowDialog,
  request: DialogRequest,
  store: (result: Result) => Promise<boolean>,
): Promise<Result | undefined> {
  for (;;) {
    const answer = await show(request);
    if (answer === DialogResponseClosure.Cancel) return undefined;
    if (await store(answer as Result)) return answer as Result;
  }
}

/** Says what has failed. Answers whether nothing has. */
export async function succeeds(failure: string, work: () => Promise<unknown>): Promise<boolean> {
  try {
    await work();
    return true;
  } catch (error) {
    void ui.showErrorMessage(`${failure}${errorText(error)}`);
    return false;
  }
}

export async function withStatus<Result>(
  text: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const item = ui.createStatusBarItem();
  item.text = `$(loading~spin) ${text}`;
  try {
    return await work();
  } finally {
    item.dispose();
  }
}

/** Tells the host and the user that something is stored. */
export function report(message: string): void {
  requisitions.executeRemote("refreshConnection");
  void ui.showInformationMessage(message);
}

/**
 * Of a form's record, what differs from the one that the form was filled from. The rest may have been changed
 * elsewhere since.
 */
export function changesOf<Entered extends object>(
  entered: Entered,
  held: object,
): Partial<Entered> {
  const changed = Object.entries(entered).filter(
    ([name, value]) => plainText(value) !== plainText(held[name as keyof typeof held]),
  );
  return Object.fromEntries(changed) as Partial<Entered>;
}

/** Records hold flags as numbers, and nothing where forms hold an empty text. */
const plainText = (value: unknown) => writeJson(value === true ? 1 : value || null);

/** A tree may have read its records long ago. What is edited is what holds now. */
export async function renew<Held extends { id?: string }>(
  record: Held | undefined,
  read: () => Promise<Held[]>,
): Promise<void> {
  if (!record?.id) return;
  const held = (await read()).find(({ id }) => id === record.id);
  if (!held) throw new Error("It has been deleted meanwhile.");
  Object.assign(record, held);
}
