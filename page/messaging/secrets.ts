import { isSecretName } from "../../protocol/connection-secrets";
import { ConnectionUriPattern } from "../base";

const mask = "********";

/** The password of an account or the secret of an app in a statement, with its quotes. */
const accountPassword =
  /(\bidentified\b[^'"]*\bby\s+|\b(?:app|client)\s+secret\s+|\bpassword\b[^=]*=\s*)(?:'(?:[^'\\]|\\.|'')*'|"(?:[^"\\]|\\.|"")*")/gis;

/** A copy of a request or reply that can be shown: rows as they are, secrets masked. */
export function withoutSecrets(message: object): object {
  const copy = masked(message) as Record<string, unknown>;
  return copy.request === "prompt_reply" ? { ...copy, reply: mask } : copy;
}

const namedText = /(["'`]?)([\w-]+)\1(\s*:\s*)(["'`])(?:\\.|(?!\4)[^\\])*\4/gs;

/** The text of a script in which the texts behind secret names are masked. */
export function codeWithoutSecrets(code: string): string {
  return code.replace(namedText, (whole, nameQuote, name, colon, quote) => {
    const start = `${nameQuote}${name}${nameQuote}${colon}${quote}`;
    return isSecretName(name) ? `${start}${mask}${quote}` : whole;
  });
}

function masked(value: unknown, key = ""): unknown {
  if (key === "rows" || value === null || value === undefined) return value;
  if (typeof value !== "object") {
    if (isSecretName(key) && typeof value !== "boolean") return mask;
    if (typeof value !== "string") return value;
    return maskUris(value).replace(accountPassword, `$1'${mask}'`);
  }
  if (Array.isArray(value)) return value.map((element) => masked(element, key));
  if ("toJSON" in value && typeof value.toJSON === "function") return masked(value.toJSON(), key);
  const copy = Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [name, masked(entry, name)]),
  );
  return { ...copy, ...withoutChosenPasswords(value) };
}

/** Servers answer the passwords that they have chosen for accounts as rows. */
function withoutChosenPasswords({ columns, rows }: { columns?: unknown; rows?: unknown }) {
  if (!Array.isArray(columns) || !Array.isArray(rows)) return undefined;
  const place = columns.findIndex((column) => column?.name === "generated password");
  return place < 0 ? undefined : { rows: rows.map((row: unknown[]) => row.with(place, mask)) };
}

/** Passwords also stand in connection URIs, as in "user:password@host". */
function maskUris(text: string): string {
  // The pattern is slow on long texts without blanks, and no URI is that long.
  if (text.length > 2000 || !text.includes("@")) return text;
  return text.replace(ConnectionUriPattern, (uri, ...groups) => {
    const password = groups[4] as string | undefined;
    return password ? uri.replace(password, `:${mask}`) : uri;
  });
}
