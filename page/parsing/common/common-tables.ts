import type { Token } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import type { NameTokens } from "./qualifiers";

/** A query that a WITH or FROM clause gives a name, so that its statement can use it like a table. */
export interface CommonTable {
  name: string;
  columns: string[];
  /** Where the columns of a "*" come from: the text from the query's FROM on, and the table named. */
  wildcards: { from: string; table: string }[];
}

/** The tokens of a dialect by which WITH clauses are read. */
export interface WithTokens extends NameTokens {
  with: number;
  from: number;
  openPar: number;
  closePar: number;
  comma: number;
  semicolon: number;
}

/** The common tables that can be named behind the last of these tokens. */
export function commonTablesBehind(tokens: readonly Token[], types: WithTokens): CommonTable[] {
  const levels: CommonTable[][] = [[]];
  for (let index = 0; index < tokens.length; index++) {
    const { type } = tokens[index];
    if (type === types.semicolon) levels.splice(0, levels.length, []);
    if (type === types.openPar) levels.push([]);
    if (type === types.closePar && levels.length > 1) levels.pop();
    if (type === types.with) levels.at(-1)!.push(...readWithClause(tokens, index + 1, types));
  }
  return levels.flat();
}

function readWithClause(tokens: readonly Token[], start: number, types: WithTokens): CommonTable[] {
  const found: CommonTable[] = [];
  const word = (at: number) => tokens[at]?.text?.toLowerCase();
  const isRecursive = word(start) === "recursive";
  for (let at = isRecursive ? start + 1 : start; ; at++) {
    const name = tokens[at];
    if (!name || !types.isIdentifier(name.type)) return found;
    const table: CommonTable = { name: nameOf(name, types), columns: [], wildcards: [] };
    let query = at + 1;
    if (tokens[query]?.type === types.openPar) {
      const end = closingOf(tokens, query, types);
      const names = tokens.slice(query, end).filter(({ type }) => types.isIdentifier(type));
      table.columns = names.map((each) => nameOf(each, types));
      query = end + 1;
    }
    if (word(query) !== "as") return found;
    while (tokens[query] && tokens[query].type !== types.openPar) query++;
    at = closingOf(tokens, query, types);
    if (table.columns.length === 0) readColumns(tokens.slice(query + 1, at), table, types);
    // Within its own query a table can be named only when it is recursive.
    if (at < tokens.length || isRecursive) found.push(table);
    if (tokens[++at]?.type !== types.comma) return found;
  }
}

/** The queries that a FROM clause names, which these tokens begin with. */
export function derivedTablesIn(tokens: readonly Token[], types: WithTokens): CommonTable[] {
  const found: CommonTable[] = [];
  let depth = 0;
  for (let at = 1; at < tokens.length; at++) {
    const { text = "", type } = tokens[at];
    if (type === types.closePar) depth--;
    if (depth < 0 || type === types.semicolon || (depth === 0 && endOfFrom.test(text))) break;
    if (type !== types.openPar) continue;
    if (!startOfQuery.test(tokens[at + 1]?.text ?? "")) {
      // Joined tables can stand in parentheses, too.
      depth++;
      continue;
    }
    const end = closingOf(tokens, at, types);
    const name = /^as$/i.test(tokens[end + 1]?.text ?? "") ? tokens[end + 2] : tokens[end + 1];
    if (name && types.isIdentifier(name.type)) {
      const table: CommonTable = { name: nameOf(name, types), columns: [], wildcards: [] };
      readColumns(tokens.slice(at + 1, end), table, types);
      found.push(table);
    }
    at = end;
  }
  return found;
}

/** The index of the parenthesis that closes one, or behind the last token. */
function closingOf(tokens: readonly Token[], open: number, types: WithTokens): number {
  let depth = 0;
  for (let at = open; at < tokens.length; at++) {
    if (tokens[at].type === types.openPar) depth++;
    if (tokens[at].type === types.closePar && --depth === 0) return at;
  }
  return tokens.length;
}

/** The titles of what a query selects, as far as its words tell them. */
function readColumns(query: readonly Token[], table: CommonTable, types: WithTokens): void {
  const { closePar, comma, dot, isIdentifier, openPar } = types;
  const items: Token[][] = [];
  let from = "";
  let depth = 0;
  for (const token of query) {
    const { text, type } = token;
    if (type === openPar) depth++;
    if (type === closePar) depth--;
    const isOwn = depth === 0;
    if (items.length === 0) {
      if (isOwn && text?.toLowerCase() === "select") items.push([]);
    } else if (isOwn && type === types.from) {
      from = token.inputStream?.getTextFromRange(token.start, token.inputStream.size - 1) ?? "";
      break;
    } else if (isOwn && endOfItems.test(text ?? "")) break;
    else if (isOwn && type === comma) items.push([]);
    else items.at(-1)!.push(token);
  }
  for (const item of items) {
    const last = item.at(-1);
    const before = item.at(-2);
    if (!last) continue;
    if (last.text === "*") {
      const isOfTable = before?.type === dot && item.length > 2;
      if (!before || isOfTable || /^(all|distinct)$/i.test(before.text ?? ""))
        table.wildcards.push({ from, table: isOfTable ? nameOf(item.at(-3)!, types) : "" });
    } else if (isIdentifier(last.type) && isTitle(item, types)) {
      table.columns.push(nameOf(last, types));
    }
  }
}

/** Whether the last word of an item names it: `a.b`, `a + b AS c` and `f(a) b`, but not `a + b`. */
function isTitle(item: readonly Token[], { closePar, dot, isIdentifier }: WithTokens): boolean {
  const before = item.at(-2);
  if (!before || before.type === closePar || isIdentifier(before.type)) return true;
  if (/^(as|all|distinct|end|null|[\d'].*)$/is.test(before.text ?? "")) return true;
  return item.every(({ type }) => type === dot || isIdentifier(type));
}

/** Stands behind what a query selects when it has no FROM. */
const endOfItems = /^(except|intersect|limit|order|union|where)$/i;

const startOfQuery = /^(select|with)$/i;
const endOfFrom = /^(where|group|having|window|order|limit|union|except|intersect|set|returning)$/i;

const nameOf = ({ text }: Token, { quotes }: NameTokens) => unquote(text ?? "", quotes);
