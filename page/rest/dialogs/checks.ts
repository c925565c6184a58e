import { readExactly, writeJson } from "../../../protocol/exact-json";
import { errorText } from "../../base";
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
    try {
      readJson(textIn(this.entries, key));
    } catch (error) {
      this.messages[key] = error instanceof SyntaxError ? message : errorText(error);
    }
    return this;
  }

  itemsPerPage(): this {
    if (/^\s*\d*\s*$/.test(textIn(this.entries, "itemsPerPage"))) return this;
    this.messages.itemsPerPage = "The number of items per page must be a whole number above 0.";
    return this;
  }

  password(key: string): this {
    const message = passwordProblem(textIn(this.entries, key));
    if (message) this.messages[key] = message;
    return this;
  }
}

/** Null for an empty text. Long numbers are names of something, which must not become another. */
export function readJson(text: string) {
  return text.trim() ? readExactly(text, keptNumber) : null;
}

function keptNumber(digits: string): number {
  const value = Number(digits);
  const isInteger = /^-?\d+$/.test(digits);
  if (!isInteger || (Number.isFinite(value) && BigInt(value) === BigInt(digits))) return value;
  throw new Error(`The number ${digits} would lose digits. Write it as a text.`);
}

const characterClasses = [/[A-Z]/, /[a-z]/, /\d/, /[^\w]/];

function passwordProblem(password: string): string | undefined {
  if (password.length < 8) return "The minimum authentication string length is 8 characters.";
  if (characterClasses.every((each) => each.test(password))) return undefined;
  return "The authentication string needs to contain at least one uppercase, lowercase, a special and a numeric character.";
}

/** As forms show a record that the user may edit. */
export function jsonLines(record: unknown): string {
  return record === undefined || record === null ? "" : writeJson(record, { indent: "    " });
}
