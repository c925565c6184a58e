import type { FormatOptions } from "./format-sql";
import { far, nest, type Piece, phraseAt, piecesOf } from "./pieces";
import { stepsOf } from "./steps";
import type { Token } from "./tokens";
import { tableOptions } from "./words";

/**
 * Statements, clauses of queries, columns of tables and steps of programs begin lines. What does not fit on
 * its line is broken: a list has an item a line, conditions begin with AND or OR, parentheses open up.
 */
export function layOutScript(tokens: Token[], options: FormatOptions): string {
  const pieces = piecesOf(tokens, options);
  const layout = new Layout(options);
  for (const [step, level] of stepsOf(pieces)) layout.statement(nest(step), level);
  return write(pieces, options.indentWidth);
}

/** Blank lines stay where lines begin, one at a time. */
function write(pieces: Piece[], indentWidth: number): string {
  let text = "";
  const begin = ({ lines }: Token, level: number) => {
    if (text) text += lines > 1 ? "\n\n" : "\n";
    text += " ".repeat(level * indentWidth);
  };
  for (const piece of pieces) {
    const { above, closes, level } = piece;
    if (level === undefined) text += piece.gap;
    else {
      for (const comment of above) {
        begin(comment, closes ? level + 1 : level);
        text += comment.text;
      }
      begin(piece, level);
    }
    text += piece.text + piece.behind;
  }
  return text;
}

/** Marks where lines begin, and how far they are indented. */
class Layout {
  /** The line that is being filled. */
  private level = 0;
  private start = 0;

  constructor(private readonly options: FormatOptions) {}

  statement(pieces: Piece[], level: number): void {
    const end = pieces[pieces.length - 1];
    // Below a comment the semicolon stands alone.
    if (pieces.length > 1 && end.isBelow && /semicolon|Comment/.test(end.kind)) {
      this.statement(pieces.slice(0, -1), level);
      this.begin(end, level);
      return;
    }
    this.begin(pieces[0], level);
    const { word } = pieces[0];
    const columns = pieces.findIndex(({ body }) => body);
    if (isQuery(pieces)) this.lines(clausesOf(pieces), level);
    else if (columns > 0 && /^CREATE .*\bTABLE\b/.test(phraseAt(pieces, 0))) {
      this.table(pieces, columns);
    } else if (this.fits(pieces)) return;
    else if (word === "DECLARE") this.hang(clausesOf(pieces));
    else this.hang(word === "ALTER" ? itemsOf(pieces) : [pieces]);
  }

  private table(pieces: Piece[], index: number): void {
    const { level } = this;
    const columns = pieces[index];
    const { body = [] } = columns;
    const rest = pieces.slice(index + 1);
    this.flow(pieces.slice(0, index));
    columns.gap = " ";
    if (columns.isBelow) this.begin(columns, level);
    this.open(columns, isQuery(body) ? clausesOf(body) : itemsOf(body));
    this.hang(this.options.tableOptionsPerLine ? optionsOf(rest) : [rest]);
  }

  private begin(piece: Piece, level: number): void {
    piece.level = level;
    this.level = level;
    this.start = piece.start;
  }

  /** Whether the pieces have room on the line that is being filled. */
  private fits(pieces: Piece[]): boolean {
    const { indentWidth, maxInlineLength } = this.options;
    const { end } = pieces[pieces.length - 1];
    return this.level * indentWidth + end - this.start <= maxInlineLength;
  }

  private lines(parts: Piece[][], level: number): void {
    for (const part of parts) {
      this.begin(part[0], level);
      this.part(part);
    }
  }

  /** The first part goes on where the line stands, the others are indented below it. */
  private hang([first = [], ...others]: Piece[][]): void {
    const { level } = this;
    this.flow(first);
    this.lines(others, level + 1);
  }

  /** A clause, an item or a condition. */
  private part(pieces: Piece[]): void {
    if (this.fits(pieces)) return;
    const { level } = this;
    const length = headLength(pieces, 0);
    const items = itemsOf(pieces.slice(length));
    if (items.length < 2) this.hang(conditionsOf(pieces));
    else if (length === 0) this.hang(items);
    else {
      this.flow(pieces.slice(0, length));
      for (const item of items) {
        this.begin(item[0], level + 1);
        // The rows of an INSERT stay rows.
        if (pieces[0].word !== "VALUES" || !isLine(item)) this.part(item);
      }
    }
  }

  /** One after the other, but for what a comment stands above. */
  private flow(pieces: Piece[]): void {
    const { level } = this;
    for (const piece of pieces) {
      if (piece.isBelow && piece.level === undefined) this.begin(piece, level + 1);
      if (piece.body) this.group(piece, piece.body);
    }
  }

  private group(piece: Piece, body: Piece[]): void {
    // Opening up now() or VARCHAR(200) would win nothing.
    const isShort = body.length < 2 && !body[0]?.body && isLine([piece]);
    if (isShort || this.fits([piece])) return;
    if (piece.word === "CASE") {
      const branches = splitBefore(body, ({ word }) => word === "WHEN" || word === "ELSE");
      if (body[0]?.word !== "WHEN") this.flow(branches.shift() ?? []);
      this.open(piece, branches);
    } else {
      const parts = isQuery(body) ? clausesOf(body) : itemsOf(body);
      this.open(piece, parts.length > 1 ? parts : conditionsOf(body));
    }
  }

  private open({ close }: Piece, parts: Piece[][]): void {
    const { level } = this;
    // Plain names and values follow each other like the words of a text.
    const areWords = parts.every((part) =>
      part.every((piece, i) => !piece.body && (i === 0 || !piece.gap)),
    );
    parts.forEach((part, index) => {
      if (index === 0 || !areWords || !this.fits(part)) this.begin(part[0], level + 1);
      this.part(part);
    });
    if (!close) return;
    this.begin(close, level);
    close.closes = true;
  }
}

/** Whether nothing in them needs a line of its own. */
const isLine = (pieces: Piece[]) => pieces[pieces.length - 1].end - pieces[0].start < far;

const clauseHead = new RegExp(
  `^(?:${[
    "SELECT(?: DISTINCT)?|(?:GROUP|ORDER|PARTITION) BY|ON DUPLICATE KEY UPDATE|WITH RECURSIVE",
    "(?:(?:NATURAL|INNER|CROSS|LEFT|RIGHT|OUTER) )*JOIN|STRAIGHT_JOIN",
    "(?:UNION|EXCEPT|INTERSECT)(?: ALL| DISTINCT)?|FOR (?:SHARE|UPDATE)|LOCK IN SHARE MODE",
    "(?:INSERT|REPLACE)(?: IGNORE)? INTO|DELETE(?: FROM)?|UPDATE|WITH(?! ROLLUP)",
    "FROM|WHERE|HAVING|LIMIT|SET|VALUES|WINDOW|INTO",
  ].join("|")})(?= |$)`,
);

/** How many words begin a clause here: "GROUP BY", "LEFT OUTER JOIN". */
function headLength(pieces: Piece[], index: number): number {
  // Behind an operator it is a function.
  if (pieces[index]?.word === "VALUES" && pieces[index - 1]?.kind === "operator") return 0;
  return clauseHead.exec(phraseAt(pieces, index))?.[0].split(" ").length ?? 0;
}

/** Or a window, which has clauses too. */
const isQuery = (pieces: Piece[]): boolean =>
  pieces[0]?.kind === "open" ? isQuery(pieces[0].body!) : headLength(pieces, 0) > 0;

function clausesOf(pieces: Piece[]): Piece[][] {
  let end = 0;
  return splitBefore(pieces, (_, index) => {
    const length = index < end ? 0 : headLength(pieces, index);
    if (length > 0) end = index + length;
    return length > 0;
  });
}

/** With their commas, which begin a line only below a comment. */
const itemsOf = (pieces: Piece[]) =>
  splitBefore(pieces, ({ isBelow, kind }, index) => {
    const before = pieces[index - 1];
    return kind === "comma" ? isBelow : before?.kind === "comma" && !before.isBelow;
  });

/** The AND of a BETWEEN joins no conditions. */
function conditionsOf(pieces: Piece[]): Piece[][] {
  let isBetween = false;
  return splitBefore(pieces, ({ word }) => {
    const isStart = /^(?:AND|OR|XOR)$/.test(word) && !(isBetween && word === "AND");
    if (word === "BETWEEN" || word === "AND") isBetween = word === "BETWEEN";
    return isStart;
  });
}

const optionsOf = (pieces: Piece[]) =>
  splitBefore(pieces, ({ word }, index) => {
    const isOption = tableOptions.has(word) || word === "DEFAULT" || word === "COLLATE";
    return isOption && pieces[index - 1]?.word !== "DEFAULT";
  });

function splitBefore(
  pieces: Piece[],
  isStart: (piece: Piece, index: number) => boolean,
): Piece[][] {
  const parts: Piece[][] = [];
  pieces.forEach((piece, index) => {
    if (isStart(piece, index) || index === 0) parts.push([]);
    parts[parts.length - 1].push(piece);
  });
  return parts;
}
