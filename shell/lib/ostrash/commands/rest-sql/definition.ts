import type { Found, Place } from "./place";
import type { RestReader } from "./reader";

/** What is to be done once all of a statement is read. */
export type Work = (place: Place) => Promise<void>;

/** What to do when the thing is there already. */
export type Mode = "fail" | "keep" | "replace";

/** A kind of thing that statements make, change and remove. Each reads behind the words of its kind. */
export interface Definition {
  create(reader: RestReader, mode: Mode): Work;
  alter(reader: RestReader): Work;
  /** Answers the command that removes what is named, or nothing when that is not there. */
  drop(reader: RestReader): (place: Place) => Promise<[command: string, args: Found] | undefined>;
}

export async function put(
  what: string,
  held: Found | undefined,
  mode: Mode,
  { add, update }: { add(): Promise<unknown>; update(held: Found): Promise<unknown> },
): Promise<void> {
  if (!held) await add();
  else if (mode === "fail") throw new Error(`The ${what} exists already.`);
  else if (mode === "replace") await update(held);
}
