/**
 * Reads JSON without losing whole numbers beyond 2^53: they become big integers. The built-in
 * parser does the work wherever its answer would be the same.
 */
export const JsonParser = {
  parseJson(text: string): unknown {
    if (!hasLongInteger(text) && !hasNumberKey(text) && !hasSurrogateEscape(text)) {
      try {
        return JSON.parse(text);
      } catch {
        // The exact reader knows a few more forms, and says what is wrong.
      }
    }
    return new ExactReader(text).read();
  },

  /**
   * The keys of a parsed record in the order of its text. JavaScript itself puts keys like "1"
   * first, which would mix up the columns of a row.
   */
  keysOf(record: object): string[] {
    return textualKeys.get(record) ?? Object.keys(record);
  },
};

const textualKeys = new WeakMap<object, string[]>();

// Every line of the backend runs through the next functions: they are written for speed.

/** True for 16 digits in a row that do not begin behind a decimal point. */
function hasLongInteger(text: string): boolean {
  const last = text.length - 1;
  // One of the digits stands at a multiple of 16, and others around it.
  for (let i = 0; i <= last; i += 16) {
    if (!isDigitAt(text, i)) continue;
    if (!(i >= 7 && isDigitAt(text, i - 7)) && !(i + 8 <= last && isDigitAt(text, i + 8))) continue;
    let start = i;
    let end = i;
    while (start > 0 && isDigitAt(text, start - 1)) start--;
    while (end < last && isDigitAt(text, end + 1)) end++;
    if (end - start >= 15 && !(start > 0 && text[start - 1] === ".")) return true;
    i = end - (end % 16);
  }
  return false;
}

/** True when a key consists of digits. */
function hasNumberKey(text: string): boolean {
  for (let colon = text.indexOf(":"); colon >= 0; colon = text.indexOf(":", colon + 1)) {
    let i = colon - 1;
    while (i > 0 && text.charCodeAt(i) <= 0x20) i--;
    if (i < 2 || text.charCodeAt(i) !== Character.Quote || !isDigitAt(text, i - 1)) continue;
    i--;
    while (i > 0 && isDigitAt(text, i)) i--;
    if (text.charCodeAt(i) === Character.Quote) return true;
  }
  return false;
}

function hasSurrogateEscape(text: string): boolean {
  return text.includes("\\u") && /\\u[dD]/.test(text);
}

function isDigitAt(text: string, index: number): boolean {
  const code = text.charCodeAt(index);
  return code >= 48 && code <= 57;
}

enum Character {
  Tab = 0x09,
  LineFeed = 0x0a,
  CarriageReturn = 0x0d,
  Blank = 0x20,
  Quote = 0x22,
  Minus = 0x2d,
  Zero = 0x30,
  Backslash = 0x5c,
  NoBreakSpace = 0xa0,
}

/** What a token is; the value of a literal or string lies in the reader. */
type Token = "{" | "}" | "[" | "]" | "," | ":" | "string" | "literal" | "invalid" | "end";

const keywords = new Map<string, unknown>([
  ["null", null],
  ["true", true],
  ["false", false],
]);

const escapes: Record<string, string> = {
  '"': '"',
  "'": "'",
  "\\": "\\",
  "/": "/",
  b: "\b",
  f: "\f",
  n: "\n",
  r: "\r",
  t: "\t",
};

class ExactReader {
  private position = 0;
  private value: unknown;
  private special = -1;

  constructor(private readonly text: string) {}

  read(): unknown {
    const value = this.readValue(this.nextToken());
    if (this.nextToken() !== "end") throw new SyntaxError("Extraneous content.");
    return value;
  }

  private readValue(token: Token): unknown {
    if (token === "string" || token === "literal") return this.value;
    if (token === "{") return this.readObject();
    if (token === "[") return this.readList();
    throw new SyntaxError("Unexpected token.");
  }

  private readObject(): object {
    const record: Record<string, unknown> = {};
    let keys: string[] | undefined;
    let token = this.nextToken();
    while (token !== "}") {
      if (token !== "string") throw new SyntaxError("Expected a string key.");
      const key = this.value as string;
      if (this.nextToken() !== ":") throw new SyntaxError("Expected a colon.");
      token = this.nextToken();
      if (token === "}") throw new SyntaxError("Missing value.");
      const value = this.readValue(token);

      if (isDigitAt(key, 0)) keys ??= Object.keys(record);
      if (keys && !Object.hasOwn(record, key)) keys.push(key);
      if (key === "__proto__") {
        const property = { value, enumerable: true, configurable: true, writable: true };
        Object.defineProperty(record, key, property);
      } else {
        record[key] = value;
      }

      token = this.nextToken();
      if (token === ",") {
        token = this.nextToken();
        if (token !== "string" && token !== "literal") throw new SyntaxError("Missing next pair.");
      } else if (token !== "}") {
        throw new SyntaxError("Expected a comma or closing brace.");
      }
    }
    if (keys) textualKeys.set(record, keys);
    return record;
  }

  private readList(): unknown[] {
    const list: unknown[] = [];
    let token = this.nextToken();
    while (token !== "]") {
      list.push(this.readValue(token));
      token = this.nextToken();
      if (token === ",") {
        token = this.nextToken();
        if (token === "]") throw new SyntaxError("Unexpected closing bracket.");
      } else if (token !== "]") {
        throw new SyntaxError("Expected a comma or closing bracket.");
      }
    }
    return list;
  }

  private nextToken(): Token {
    const { text } = this;
    while (isWhiteSpace(text.charCodeAt(this.position))) this.position++;
    if (this.position >= text.length) return "end";
    const character = text[this.position];
    switch (character) {
      case "{":
      case "}":
      case "[":
      case "]":
      case ",":
      case ":":
        this.position++;
        return character;
      case '"':
        this.position++;
        this.value = this.readString();
        return "string";
      case "-":
        if (isDigitAt(text, this.position + 1)) return this.readNumber();
        this.position++;
        return "invalid";
    }
    return isDigitAt(text, this.position) ? this.readNumber() : this.readWord();
  }

  private readWord(): Token {
    const word = this.take(/[^ \t\n\r{}[\]":,/]*/y);
    this.value = keywords.get(word);
    return this.value === undefined ? "invalid" : "literal";
  }

  private readNumber(): Token {
    const start = this.position;
    if (this.text.charCodeAt(start) === Character.Minus) this.position++;
    if (this.text.charCodeAt(this.position) === Character.Zero) this.position++;
    else this.skipDigits();
    const end = this.position;
    if (this.text[end] === ".") {
      this.position++;
      this.requireDigits();
    }
    if (this.text[this.position] === "e" || this.text[this.position] === "E") {
      this.position++;
      if (this.text[this.position] === "-" || this.text[this.position] === "+") this.position++;
      this.requireDigits();
    }
    const number = Number(this.text.slice(start, this.position));
    const isExact = this.position > end || Number.isSafeInteger(number) || !Number.isFinite(number);
    this.value = isExact ? number : BigInt(this.text.slice(start, end));
    return "literal";
  }

  private requireDigits(): void {
    if (!isDigitAt(this.text, this.position)) throw new SyntaxError("Invalid number.");
    this.skipDigits();
  }

  private skipDigits(): void {
    while (isDigitAt(this.text, this.position)) this.position++;
  }

  private readString(): string {
    const { text } = this;
    let result = "";
    let quote = -1;
    for (;;) {
      const start = this.position;
      // Long texts have many escapes before the next quote: look for that only once.
      if (quote < start) quote = text.indexOf('"', start);
      if (quote < 0) quote = text.length;
      const special = this.nextSpecial(start);
      if (special < quote) {
        result += text.slice(start, special);
        if (text.charCodeAt(special) !== Character.Backslash) {
          throw new SyntaxError("Invalid control character in string.");
        }
        this.position = special + 1;
        result += this.readEscape();
      } else {
        if (quote === text.length) throw new SyntaxError("Unterminated string.");
        this.position = quote + 1;
        return result + text.slice(start, quote);
      }
    }
  }

  /** The next backslash or control character: most strings have none, so the place is kept. */
  private nextSpecial(from: number): number {
    if (this.special < from) {
      // biome-ignore lint/suspicious/noControlCharactersInRegex: strings may not hold them.
      const pattern = /[\\\0-\x1f]/g;
      pattern.lastIndex = from;
      this.special = pattern.exec(this.text)?.index ?? this.text.length;
    }
    return this.special;
  }

  private readEscape(): string {
    const character = this.text[this.position++];
    if (character === undefined) throw new SyntaxError("Unterminated string.");
    if (character !== "u") {
      const escaped = escapes[character];
      if (escaped === undefined) throw new SyntaxError("Invalid escape sequence.");
      return escaped;
    }
    const first = this.readCodeUnit();
    if (first < 0xd800 || first > 0xdfff) return String.fromCharCode(first);
    if (first < 0xdc00 && this.text.startsWith("\\u", this.position)) {
      this.position += 2;
      const second = this.readCodeUnit();
      if (second >= 0xdc00 && second <= 0xdfff) return String.fromCharCode(first, second);
    }
    throw new SyntaxError("Invalid unicode surrogate pair.");
  }

  private readCodeUnit(): number {
    const digits = this.take(/[\da-fA-F]{4}/y);
    if (digits === "") throw new SyntaxError("Invalid unicode escape.");
    return Number.parseInt(digits, 16);
  }

  /** Moves behind what the sticky pattern matches here, and returns it. */
  private take(pattern: RegExp): string {
    pattern.lastIndex = this.position;
    const found = pattern.exec(this.text)?.[0] ?? "";
    this.position += found.length;
    return found;
  }
}

function isWhiteSpace(code: number): boolean {
  return (
    code === Character.Blank ||
    code === Character.LineFeed ||
    code === Character.CarriageReturn ||
    code === Character.Tab ||
    code === Character.NoBreakSpace
  );
}
