import { exactJson } from "../../base";
import type { DialogValues } from "../../controls";

/** The values of a form by their keys, whatever section they stand in. */
export function entriesOf({ sections }: DialogValues): Record<string, unknown> {
  const all = Array.from(sections.values(), ({ values }) =>
    Object.entries(values).map(([key, { value }]) => [key, value] as const),
  );
  return Object.fromEntries(all.flat());
}

export const textIn = (entries: Record<string, unknown>, key: string) => String(entries[key] ?? "");

/** Collects what is wrong, by the key of the value that shows it. */
export class Problems {
  readonly messages: Record<string, string> = {};

  constructor(private readonly entries: Record<string, unknown>) {}

  needs(key: string, message: string): this {
    if (!textIn(this.entries, key)) this.messages[key] = message;
    return this;
  }

  /** A request path stands below others. */
  path(
    key: string,
    empty = "The request path must not be empty.",
    noSlash = "The request path must start with /.",
  ): this {
    const path = textIn(this.entries, key);
    if (!path) this.messages[key] = empty;
    else if (!path.startsWith("/")) this.messages[key] = noSlash;
    return this;
  }

  json(key: string, message = "Please provide a valid JSON object."): this {
    const text = textIn(this.entries, key);
    if (text && !isJson(text)) this.messages[key] = message;
    return this;
  }

  password(key: string): this {
    const message = passwordProblem(textIn(this.entries, key));
    if (message) this.messages[key] = message;
    return this;
  }
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

const characterClasses = [/[A-Z]/, /[a-z]/, /\d/, /[^\w]/];

function passwordProblem(password: string): string | undefined {
  if (password.length < 8) return "The minimum authentication string length is 8 characters.";
  if (characterClasses.every((each) => each.test(password))) return undefined;
  return "The authentication string needs to contain at least one uppercase, lowercase, a special and a numeric character.";
}

/** As forms show a record that the user may edit. */
export function jsonLines(record: unknown): string {
  return record === undefined || record === null ? "" : exactJson(record, 4);
}
