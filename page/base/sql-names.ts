import { quoted, quotedName } from "../../protocol/quoted-names";

/** Writing and reading quoted names and texts of SQL. */

export { quotedName as quoteIdentifier };

export function unquoteIdentifier(text: string): string {
  const trimmed = text.trim();
  if (trimmed.length > 2 && trimmed.startsWith("`") && trimmed.endsWith("`")) {
    return trimmed.slice(1, -1).replaceAll("``", "`");
  }
  return trimmed;
}

/** Joins the quoted parts by dots, as far as they are given. */
export function buildQualifiedIdentifier(first: string, second?: string, third?: string): string {
  const parts = second ? [first, second] : [first];
  if (second && third) parts.push(third);
  return quoted(...parts);
}

/** Reads the first back-quoted name of a text, wherever it begins. */
export function nextQuotedIdentifier(
  text: string,
): { token: string; remaining: string } | undefined {
  const start = text.indexOf("`");
  if (start < 0) return undefined;
  let end = start + 1;
  while (end < text.length) {
    if (text[end] !== "`") {
      end++;
    } else if (text[end + 1] === "`") {
      end += 2;
    } else {
      break;
    }
  }
  return {
    token: text.slice(start + 1, end).replaceAll("``", "`"),
    remaining: text.slice(end + 1),
  };
}

export interface QualifiedIdentifier {
  schema: string;
  objectName?: string;
  name?: string;
}

/** Reads up to three back-quoted names with dots between them. */
export function parseQualifiedIdentifier(text: string): QualifiedIdentifier | undefined {
  const parts: string[] = [];
  let rest = text.trim();
  while (parts.length < 3) {
    const next = nextQuotedIdentifier(rest);
    if (!next) break;
    parts.push(next.token);
    rest = next.remaining.trim();
    if (parts.length < 3 && !rest.startsWith(".")) break;
  }
  const [schema, objectName, name] = parts;
  if (schema === undefined || (parts.length === 3 && rest !== "")) return undefined;
  return {
    schema,
    ...(objectName !== undefined && { objectName }),
    ...(name !== undefined && { name }),
  };
}

const closingQuotes: Record<string, string> = { "(": ")", "{": "}", "[": "]" };

/** Strips one pair of quotes or brackets, when it is one of the given ones. */
export function unquote(text: string, quotes = "\"'`"): string {
  const trimmed = text.trim();
  const opening = trimmed[0];
  if (trimmed.length > 1 && quotes.includes(opening)) {
    if (trimmed.endsWith(closingQuotes[opening] ?? opening)) return trimmed.slice(1, -1);
  }
  return trimmed;
}

const stringEscapes: Record<string, string> = {
  "\0": "\\0",
  "\b": "\\b",
  "\t": "\\t",
  "\n": "\\n",
  "\r": "\\r",
  '"': '\\"',
  "'": "\\'",
  "\\": "\\\\",
};

/**
 * Makes a text fit to stand between quotes in a statement for an Ostra server. Control-Z stays as it
 * is: servers read the letter of its escape in one case only, and the bare character always.
 */
export function escapeSqlString(text: string): string {
  return text.replace(/[\0\b\t\n\r"'\\]/g, (character) => stringEscapes[character]);
}

/** A text as an Ostra server reads it whole in this SQL mode. */
export function textLiteral(text: string, sqlMode = ""): string {
  const inQuotes = sqlMode.includes("NO_BACKSLASH_ESCAPES")
    ? text.replaceAll("'", "''")
    : text.replace(/[\0\t\n\r'\\]/g, (character) => stringEscapes[character]);
  return `'${inQuotes}'`;
}

/** A text for SQLite, which reads a statement only as far as the first NUL. */
export function sqliteTextLiteral(text: string): string {
  const inQuotes = `'${text.replaceAll("'", "''")}'`;
  return text.includes("\0") ? `(${inQuotes.replaceAll("\0", "'||char(0)||'")})` : inQuotes;
}

/** Splits after each line feed that lies outside quotes and block comments. */
export function splitLinesOutsideQuotes(text: string): string[] {
  const lines: string[] = [];
  let start = 0;
  let position = 0;
  while (position < text.length) {
    const character = text[position];
    if (character === "\n") {
      lines.push(text.slice(start, position + 1));
      start = position + 1;
    } else if (character === "/" && text[position + 1] === "*") {
      const end = text.indexOf("*/", position + 2);
      position = end < 0 ? text.length : end + 1;
    } else if (character === '"' || character === "'" || character === "`") {
      position++;
      while (position < text.length && text[position] !== character) {
        position += text[position] === "\\" ? 2 : 1;
      }
    }
    position++;
  }
  return lines;
}
