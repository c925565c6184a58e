import type { FormatOptions } from "./format-sql";
import {
  firstToken,
  type Group,
  gap,
  inline,
  isComment,
  isGroup,
  lastToken,
  type Node,
  nest,
  wordOf,
} from "./nodes";
import { endsHead, isProgram, layOutProgram } from "./program-layout";
import { layOutTable } from "./table-layout";
import type { Token } from "./tokens";

/** Lays out statement after statement. */
export function layOutScript(tokens: Token[], options: FormatOptions): string {
  const layout = new Layout(options);
  let text = "";
  for (let start = 0; start < tokens.length; ) {
    const program = layOutProgram(tokens, start, layout);
    const end = program?.end ?? endOfStatement(tokens, start);
    if (start > 0) text += gapBefore(tokens, start);
    text += program?.text ?? layout.statement(tokens.slice(start, end), 0);
    start = end;
  }
  return text;
}

/**
 * What comes before a statement. A comment that ends the line of another one stays there, and blank lines
 * stay, one at a time.
 */
export function gapBefore(tokens: Token[], start: number): string {
  const { lines } = tokens[start];
  const endsLine = tokens[start + 1]?.lines !== 0;
  if (isComment(tokens[start]) && lines === 0 && endsLine) return " ";
  return lines > 1 ? "\n\n" : "\n";
}

/** After the semicolon. Client commands stand alone, and comments unless they are a statement to some servers. */
function endOfStatement(tokens: Token[], start: number): number {
  const next = tokens[start + 1];
  const isEnded = next?.kind === "semicolon" && next.lines === 0;
  if (isStandalone(tokens[start]) && !isEnded) return start + 1;
  let end = start;
  while (end < tokens.length && tokens[end].kind !== "semicolon") end++;
  return Math.min(end + 1, tokens.length);
}

export const isStandalone = (token: Token) => token.kind === "command" || isComment(token);

const isLineOfComment = (node: Node | undefined) =>
  node !== undefined && !isGroup(node) && isComment(node) && node.lines > 0;

const queryStarts = new Set(["SELECT", "WITH", "INSERT", "REPLACE", "UPDATE", "DELETE", "VALUES"]);
const changes = new Set(["INSERT", "REPLACE", "UPDATE", "DELETE"]);
const explains = new Set(["EXPLAIN", "DESCRIBE", "DESC"]);
const joinWords = new Set(["NATURAL", "LEFT", "RIGHT", "INNER", "CROSS", "OUTER", "JOIN"]);
const logicalClauses = new Set(["WHERE", "HAVING", "JOIN"]);
const logicalWords = new Set(["AND", "OR", "XOR"]);

/** Writes single statements and their parts, each from a level of indentation on. */
export class Layout {
  constructor(readonly options: FormatOptions) {}

  statement(tokens: Token[], level: number): string {
    // Below a comment the semicolon, or another delimiter, stands alone.
    const end = tokens.at(-1);
    if (end?.kind === "semicolon" && tokens.at(-2)?.kind === "lineComment") {
      return `${this.statement(tokens.slice(0, -1), level)}\n${this.indent(level)}${end.text}`;
    }
    const nodes = nest(tokens);
    const word = wordOf(nodes[0]);
    if (queryStarts.has(word) || isGroup(nodes[0])) return this.query(nodes, level);
    if (word === "CREATE") {
      const table = layOutTable(nodes, level, this);
      if (table !== undefined) return table;
    }
    const query = queryIn(nodes);
    // Only what a view or table is made of has lines of its own always.
    if (query > 0 && (wordOf(nodes[query - 1]) === "AS" || !this.fits(nodes, level))) {
      const inner = word === "DECLARE" ? level + 1 : level;
      const head = this.flow(nodes.slice(0, query), level);
      return `${head}\n${this.indent(inner)}${this.query(nodes.slice(query), inner)}`;
    }
    if (word === "ALTER" && !this.fits(nodes, level)) {
      const [head, ...items] = splitItems(nodes);
      const lines = [this.flow(head, level), ...this.items(items, level + 1)];
      return lines.join(`\n${this.indent(level + 1)}`);
    }
    return this.flow(nodes, level);
  }

  /** Each clause begins a line. */
  query(nodes: Node[], level: number): string {
    return splitClauses(nodes)
      .map((clause) => this.clause(clause, level))
      .join(`\n${this.indent(level)}`);
  }

  private clause(nodes: Node[], level: number): string {
    const headLength = lengthOfHead(nodes);
    const head = nodes.slice(0, headLength);
    const body = nodes.slice(headLength);
    const items = splitItems(body);
    const isSelect = wordOf(nodes[0]) === "SELECT";
    const mustBreak = isSelect && this.options.breakSelectItems && items.length > 1;
    if (!mustBreak && this.fits(nodes, level)) return this.flow(nodes, level);
    if (head.some((node) => logicalClauses.has(wordOf(node)))) return this.conditions(nodes, level);
    if (items.length < 2) return this.flow(nodes, level);
    const inner = `\n${this.indent(level + 1)}`;
    return this.flow(head, level) + inner + this.items(items, level + 1).join(inner);
  }

  /** Breaks before each AND and OR, not before the AND of a BETWEEN. */
  private conditions(nodes: Node[], level: number): string {
    let between = false;
    const parts = splitBefore(nodes, (node) => {
      const word = wordOf(node);
      const endsBetween = between && word === "AND";
      between = word === "BETWEEN" || (between && !endsBetween);
      return !endsBetween && logicalWords.has(word);
    });
    return parts
      .map((part, index) => this.flow(part, index ? level + 1 : level))
      .join(`\n${this.indent(level + 1)}`);
  }

  items(items: Node[][], level: number): string[] {
    return items.map((item) => this.flow(item, level));
  }

  /**
   * One after the other; only parentheses that are too long are opened up. Comments that have lines of their
   * own keep them, and those at the beginning are no part of what stands below.
   */
  flow(nodes: Node[], level: number): string {
    let text = "";
    let hasBegun = false;
    let before: Token | undefined;
    let beforeThat: Token | undefined;
    for (const node of nodes) {
      const first = firstToken(node);
      const isBelow = first.lines > 0 && (!hasBegun || isComment(first));
      if (before && (before.kind === "lineComment" || isBelow)) {
        text += `\n${this.indent(hasBegun ? level + 1 : level)}`;
      } else if (before) text += gap(before, first, beforeThat);
      hasBegun ||= !isComment(first);
      text += isGroup(node)
        ? this.group(node, before, level, columnOf(text, level, this))
        : node.text;
      beforeThat = isGroup(node) ? undefined : before;
      before = lastToken(node);
    }
    return text;
  }

  private group(group: Group, before: Token | undefined, level: number, column: number): string {
    const text = inline([group]);
    const items = splitItems(group.body);
    const isCall = before?.kind === "word" && !group.open.spaced && items.length > 1;
    const mustBreak = isCall && this.options.breakFunctionArgs;
    // Opening up now() or VARCHAR(200) would win nothing.
    const isShort = group.body.length < 2 && !isGroup(group.body[0]);
    const fits = text !== undefined && column + text.length <= this.options.maxInlineLength;
    if (text !== undefined && !mustBreak && (fits || isShort)) return text;
    const inner = `\n${this.indent(level + 1)}`;
    const close = `\n${this.indent(level)}${group.close?.text ?? ""}`;
    // The head of a statement, whose branches are steps of their own.
    if (group.kind === "case" && !group.close) {
      return `${group.open.text} ${this.flow(group.body, level)}`;
    }
    if (group.kind === "case") {
      const parts = splitBefore(group.body, (node) => ["WHEN", "ELSE"].includes(wordOf(node)));
      const hasSubject = wordOf(group.body[0]) !== "WHEN" && !isLineOfComment(group.body[0]);
      const [subject, ...branches] = hasSubject ? parts : [[], ...parts];
      const head = [group.open.text, ...(subject.length ? [this.flow(subject, level)] : [])];
      return head.join(" ") + inner + this.items(branches, level + 1).join(inner) + close;
    }
    if (isQuery(group.body)) return `(${inner}${this.query(group.body, level + 1)}${close}`;
    const content =
      items.length > 1
        ? this.items(items, level + 1).join(inner)
        : this.conditions(group.body, level + 1);
    return `(${inner}${content}${close}`;
  }

  fits(nodes: Node[], level: number): boolean {
    const text = inline(nodes);
    const room = this.options.maxInlineLength - level * this.options.indentWidth;
    return text !== undefined && text.length <= room;
  }

  indent(level: number): string {
    return " ".repeat(level * this.options.indentWidth);
  }
}

/** Where the query begins that a statement explains, or that a view, cursor, trigger or event is made of. */
function queryIn(nodes: Node[]): number {
  const isExplained = explains.has(wordOf(nodes[0]));
  const ofProgram = isProgram(nodes.map(firstToken));
  return nodes.findIndex((_, index) => {
    if (index === 0) return false;
    const before = lastToken(nodes[index - 1]);
    const isBehindHead = ["AS", "FOR"].includes(before.word) || (ofProgram && endsHead(before));
    return (isExplained || isBehindHead) && isQuery(nodes.slice(index));
  });
}

function columnOf(text: string, level: number, { options }: Layout): number {
  const line = text.lastIndexOf("\n");
  return line < 0 ? level * options.indentWidth + text.length : text.length - line - 1;
}

function isQuery(nodes: Node[]): boolean {
  const first = nodes.find((node) => !isComment(firstToken(node)));
  return queryStarts.has(wordOf(first)) || (isGroup(first) && isQuery(first.body));
}

/**
 * At commas, which stay at the end of their items with a comment that ends the line. Behind a line comment
 * they begin the next one.
 */
export function splitItems(nodes: Node[]): Node[][] {
  const items: Node[][] = [[]];
  nodes.forEach((node, index) => {
    const [before, after] = [nodes[index - 1], nodes[index + 1]];
    const item = items.at(-1)!;
    const endsLine = !after || firstToken(after).lines > 0;
    const isRemark = isComment(firstToken(node)) && firstToken(node).lines === 0 && endsLine;
    const startsItem = isA("comma", before) && item.length > 1 && !isRemark;
    const afterRemark =
      item.length > 2 && isComment(firstToken(before)) && isA("comma", item.at(-2));
    const isCommaBelow = isA("comma", node) && isA("lineComment", before);
    if (startsItem || afterRemark || isCommaBelow) items.push([]);
    items.at(-1)?.push(node);
  });
  return items;
}

const isA = (kind: Token["kind"], node: Node | undefined) =>
  node !== undefined && !isGroup(node) && node.kind === kind;

/** Comments above a part, and those at the end, are parts of their own. */
function splitBefore(nodes: Node[], isStart: (node: Node, index: number) => boolean): Node[][] {
  const parts: Node[][] = [];
  let part: Node[] = [];
  const end = () => {
    const length = part.findLastIndex((node) => !isLineOfComment(node)) + 1;
    parts.push(part.slice(0, length), part.slice(length));
    part = [];
  };
  nodes.forEach((node, index) => {
    if (isStart(node, index)) end();
    part.push(node);
  });
  end();
  return parts.filter(({ length }) => length > 0);
}

/** The words that begin a clause, with the word that must follow. */
const clauseStarts: Record<string, string | undefined> = {
  SELECT: undefined,
  FROM: undefined,
  WHERE: undefined,
  GROUP: "BY",
  HAVING: undefined,
  ORDER: "BY",
  LIMIT: undefined,
  UNION: undefined,
  EXCEPT: undefined,
  INTERSECT: undefined,
  VALUES: undefined,
  SET: undefined,
  FOR: undefined,
};

function splitClauses(nodes: Node[]): Node[][] {
  return splitBefore(nodes, (node, index) => {
    const word = wordOf(node);
    const before = wordOf(nodes[index - 1]);
    const after = wordOf(nodes[index + 1]);
    if (word === "ON") return after === "DUPLICATE";
    // Behind the tables of a WITH. REPLACE(name, 'a', 'b') is a call.
    if (changes.has(word)) return !before && !isGroup(nodes[index + 1]);
    if (joinWords.has(word)) return !joinWords.has(before) && !isGroup(nodes[index + 1]);
    if (!(word in clauseStarts)) return false;
    if (word === "FROM") return before !== "DELETE";
    if (word === "VALUES") return isGroup(nodes[index - 1]) || isName(nodes[index - 1]);
    if (word === "SET") return before !== "CHARACTER";
    const next = clauseStarts[word];
    return next === undefined || next === after;
  });
}

const isName = (node: Node | undefined) =>
  node !== undefined && ["quotedName", "word"].includes(firstToken(node).kind);

/** How many words belong to the head of a clause: "GROUP BY", "LEFT OUTER JOIN". */
function lengthOfHead(nodes: Node[]): number {
  if (wordOf(nodes[0]) === "ON") return "ON DUPLICATE KEY UPDATE".split(" ").length;
  const last = nodes.findIndex((_, index) => {
    const next = wordOf(nodes[index + 1]);
    // LEFT(name, 1) is a call.
    const isJoin = joinWords.has(next) && !isGroup(nodes[index + 2]);
    return !(["BY", "DISTINCT", "INTO", "RECURSIVE"].includes(next) || isJoin);
  });
  return last + 1;
}
