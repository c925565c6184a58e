import { type Token, tokenize } from "./tokens";

const mask = "'***'";

const speaksOfSecrets = /identified|password|(?:app|client)\s+secret/i;

/** What stands right before a password, once a statement has spoken of one. */
const leads = new Set(["BY", "AS", "TO", "=", "("]);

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
  tokens.forEach((token, index) => {
    const start = sql.indexOf(token.text, position);
    const before = tokens[index - 1]?.word ?? "";
    const isOfApp = before === "SECRET" && /^(APP|CLIENT)$/.test(tokens[index - 2]?.word ?? "");
    const isSecret =
      isOfApp || (expected && leads.has(before)) || /(^REPLACE|PASSWORD)$/.test(before);
    if (token.kind === "string" && isSecret) {
      kept += sql.slice(position, start) + mask;
      expected = false;
    } else {
      kept += sql.slice(position, start + token.text.length);
      if (token.kind === "semicolon") expected = false;
      if (/^IDENTIFIED$|PASSWORD$/.test(token.word)) expected = true;
    }
    position = start + token.text.length;
  });
  return kept + sql.slice(position);
}

/** For a piece of SQL, in which no one can tell where a password begins and ends. */
export function withoutRest(piece: string): string {
  const [word] = speaksOfSecrets.exec(piece) ?? [];
  return word ? `${piece.slice(0, piece.indexOf(word) + word.length)} ${mask}` : piece;
}
