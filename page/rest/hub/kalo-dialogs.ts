import type { KaloHub } from "./kalo-hub";

/** Loads the dialogs; set while they have a place on the page. */
export const kaloDialogs: { load?(): Promise<KaloHub> } = {};

export async function withDialogs<Result>(
  work: (dialogs: KaloHub) => Promise<Result>,
): Promise<Result | undefined> {
  const dialogs = await kaloDialogs.load?.();
  return dialogs && work(dialogs);
}
