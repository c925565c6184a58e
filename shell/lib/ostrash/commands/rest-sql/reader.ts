import { syntaxError } from "../../engines/ostra/errors";

type TokenKind = "path" | "name" | "text" | "number" | "word" | "sign" | "end";

interface Token {
  kind: TokenKind;
  /** Without quotes. */
  value: string;
  /** As written. */
  text: string;
  at: number;
}

const patterns: ReadonlyArray<readonly [TokenKind | "blank", RegExp]> = [
  ["blank", /(?:\s+|(?:#|--(?=\s))[^\n]*|\/\*(?:[^*]|\*(?!\/))*\*\/)+/y],
  ["path", /\/[\w$.~%\u0080-\uffff-][\w$.~%*/\u0080-\uffff-]*/y],
  ["name", /`(?:[^`]|``)*`/y],
  /** Its beginning. */
  ["text", /["']/y],
  ["number", /\d+(?:\.\d+)?(?:[eE][+-]?\d+)?(?![\w$\u0080-\uffff])/y],
  ["word", /[\w$\u0080-\uffff]+/y],
  ["sign", /[@{}()[\],:.;+-]/y],
];

/** Two spellings of the same words. */
const synonyms: Record<string, string> = { DATABASE: "SCHEMA", DATABASES: "SCHEMAS" };

/** Reads a statement on REST services from its beginning to its end. */
export class RestReader {
  private readonly tokens: Token[] = [];
  private next = 0;
  /** The files and folders of this machine that were named. */
  readonly files: string[] = [];
  /** To whose pages a service would be open, besides those of this machine. */
  readonly pages: string[] = [];

  constructor(private readonly sql: string) {
    for (let at = 0; at < sql.length; ) at = this.readToken(at);
    this.tokens.push({ kind: "end", value: "", text: "", at: sql.length });
  }

  /** Goes past these words and signs when all of them follow. */
  take(words: string): boolean {
    if (!this.isNext(words)) return false;
    this.next += words.split(" ").length;
    return true;
  }

  isNext(words: string): boolean {
    return words.split(" ").every((word, index) => this.isAt(word, this.next + index));
  }

  expect(words: string): void {
    if (!this.take(words)) this.fail();
  }

  /** The first of these words that follows. */
  takeOneOf(...all: string[]): string {
    return all.find((words) => this.take(words)) ?? this.fail();
  }

  is(...kinds: TokenKind[]): boolean {
    return kinds.includes(this.tokens[this.next].kind);
  }

  path(): string {
    if (this.isOfDeveloper()) {
      throw new Error("REST services of single developers are not supported.");
    }
    return this.value("path", "name");
  }

  /** Nothing where the statement goes on without one. */
  optionalPath(): string | undefined {
    return this.is("path", "name") || this.isOfDeveloper() ? this.path() : undefined;
  }

  /** The first service that is named. */
  get service(): string | undefined {
    return this.tokens.find((_, index) => index > 0 && this.isAt("SERVICE", index - 1))?.value;
  }

  /** Has all statements mean this service instead of the first one that is named. */
  renameService(path: string): void {
    const { service } = this;
    for (const [index, one] of this.tokens.entries()) {
      if (index > 0 && this.isAt("SERVICE", index - 1) && one.value === service) one.value = path;
    }
  }

  text(): string {
    return this.value("text");
  }

  /** The path of a file or folder of this machine. */
  file(): string {
    const path = this.text();
    this.files.push(path);
    return path;
  }

  /** A name, or a text in its place. */
  name(): string {
    return this.value("name", "word", "text");
  }

  /** `schema.name`, or the name alone. */
  names(): string[] {
    const names = [this.name()];
    while (this.take(".")) names.push(this.name());
    return names;
  }

  number(): number {
    return Number(this.value("number"));
  }

  json(): unknown {
    const sign = this.take("-") ? -1 : this.take("+") ? 1 : undefined;
    if (sign !== undefined || this.is("number")) return this.jsonNumber() * (sign ?? 1);
    if (this.take("{")) {
      const members = this.list("}", () => {
        const name = this.jsonText();
        this.expect(":");
        return [name, this.json()] as const;
      });
      return Object.fromEntries(members);
    }
    if (this.take("[")) return this.list("]", () => this.json());
    if (this.is("text")) return this.jsonText();
    return JSON.parse(this.takeOneOf("TRUE", "FALSE", "NULL").toLowerCase());
  }

  /** What stands between commas up to a closing sign. */
  list<Item>(close: string, item: () => Item): Item[] {
    const items: Item[] = [];
    if (this.take(close)) return items;
    do items.push(item());
    while (this.take(","));
    this.expect(close);
    return items;
  }

  end(): void {
    this.take(";");
    if (!this.is("end")) this.fail();
  }

  fail(): never {
    throw syntaxError(this.sql, this.tokens[this.next].at);
  }

  private value(...kinds: TokenKind[]): string {
    if (!this.is(...kinds)) this.fail();
    return this.tokens[this.next++].value;
  }

  /** Long ones are the names of something, which must not become another. */
  private jsonNumber(): number {
    const text = this.value("number");
    const number = Number(text);
    const [whole] = /^\d+(?=e0$|$)/i.exec(text) ?? [];
    const isKept =
      whole === undefined || (Number.isFinite(number) && BigInt(whole) === BigInt(number));
    if (isKept) return number;
    throw new Error(`The number ${text} would lose digits. Write it as a text.`);
  }

  /** Texts of JSON have escapes of their own. */
  private jsonText(): string {
    const { text } = this.tokens[this.next];
    if (!text.startsWith('"')) this.fail();
    try {
      const value = JSON.parse(text) as string;
      this.next++;
      return value;
    } catch {
      return this.fail();
    }
  }

  /** As in `eve, bob@/service`. */
  private isOfDeveloper(): boolean {
    return ["@", ","].some((sign) => this.isAt(sign, this.next + 1));
  }

  private isAt(word: string, index: number): boolean {
    const { kind, value = "" } = this.tokens[index] ?? {};
    if (kind === "sign") return value === word;
    const upper = value.toUpperCase();
    return kind === "word" && (synonyms[upper] ?? upper) === word;
  }

  private readToken(at: number): number {
    for (const [kind, pattern] of patterns) {
      pattern.lastIndex = at;
      if (!pattern.test(this.sql)) continue;
      const end = kind === "text" ? endOfText(this.sql, at) : pattern.lastIndex;
      if (end === undefined) break;
      const text = this.sql.slice(at, end);
      if (kind !== "blank") this.tokens.push({ kind, text, at, value: withoutQuotes(kind, text) });
      return end;
    }
    throw syntaxError(this.sql, at);
  }
}

/** Up to the next quote or backslash. The last group is the quote that ends a text. */
const textPieces: Readonly<Record<string, RegExp>> = {
  '"': /[^"\\]*(?:""|\\[\s\S]|("))/y,
  "'": /[^'\\]*(?:''|\\[\s\S]|('))/y,
};

/** Where a text ends, if it does. A pattern for the whole would fail on those of some megabytes. */
function endOfText(sql: string, start: number): number | undefined {
  const piece = textPieces[sql[start]];
  piece.lastIndex = start + 1;
  for (;;) {
    const found = piece.exec(sql);
    if (!found) return undefined;
    if (found[1]) return piece.lastIndex;
  }
}

const escapes: Record<string, string> = {
  "0": "\0",
  b: "\b",
  n: "\n",
  r: "\r",
  t: "\t",
  Z: "\x1a",
};

function withoutQuotes(kind: TokenKind, text: string): string {
  if (kind === "name") return text.slice(1, -1).replaceAll("``", "`");
  if (kind !== "text") return text;
  const [quote] = text;
  return text
    .slice(1, -1)
    .replaceAll(/\\([\s\S])|""|''/g, (written, escaped?: string) =>
      escaped !== undefined
        ? (escapes[escaped] ?? escaped)
        : written[0] === quote
          ? quote
          : written,
    );
}
