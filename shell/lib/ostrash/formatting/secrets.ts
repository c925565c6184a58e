import { type Token, tokenize } from "./tokens";

const mask = "'***'";

const speaksOfSecrets = /identified|password|(?:app|client)\s+secret/i;

/** What stands right before a password, once a statement has spoken of one. */
const leads = new Set(["BY", "AS", "TO", "=", "("]);

/** Says nothing of the text behind it: a comment, or the beginning of N'…', X'…' and _utf8mb4'…'. */
const isAside = ({ kind, word }: Token, next?: Token) =>
  kind.endsWith("Comment") || (next?.kind === "string" && /^([NX]|_\w+)$/.test(word));

/**
 * SQL as it may be kept in files: without the passwords that statements about accounts contain.
 * Everything else stays as it is.
 */
export function withoutSecrets(sql: string): string {
  if (!speaksOfSecrets.test(sql)) return sql;
  let tokens: Token[];
  try {
    tokens = tokenize(sql);
  } catch {
    return withoutRest(sql);
  }
  let kept = "";
  let position = 0;
  let expected = false;
  let before = "";
  tokens.forEach((token, index) => {
    const start = sql.indexOf(token.text, position);
    const isOfApp = before === "SECRET" && /^(APP|CLIENT)$/.test(tokens[index - 2]?.word ?? "");
    // Texts side by side are one.
    const isSecret =
      before === mask ||
      isOfApp ||
      (expected && leads.has(before)) ||
      /(^REPLACE|PASSWORD)$/.test(before);
    if (token.kind === "string" && isSecret) {
      kept += sql.slice(position, start) + mask;
      expected = false;
      before = mask;
    } else {
      const text = token.kind === "string" ? withoutOwnSecrets(token.text) : token.text;
      kept += sql.slice(position, start) + text;
      if (token.kind === "semicolon") expected = false;
      if (/^IDENTIFIED$|PASSWORD$/.test(token.word)) expected = true;
      if (!isAside(token, tokens[index + 1])) before = token.word;
    }
    position = start + token.text.length;
  });
  return kept + sql.slice(position);
}

/** For a text that may be a statement itself, as PREPARE takes it. */
function withoutOwnSecrets(text: string): string {
  // Long texts that only speak of passwords are read once.
  const secret = /(identified\b.{0,200}?\b(by|as)|password\b.{0,200}?=)\s{0,9}(?=['"\\].)/is;
  const found = secret.exec(text);
  return found ? `${text.slice(0, found.index)}${found[0]}***${text[0]}` : text;
}

/** For a piece of SQL, in which no one can tell where a password begins and ends. */
export function withoutRest(piece: string): string {
  const [word] = speaksOfSecrets.exec(piece) ?? [];
  return word ? `${piece.slice(0, piece.indexOf(word) + word.length)} ${mask}` : piece;
}
