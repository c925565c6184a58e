/** The tokens by which the parts of a statement are told apart. */
export interface PartTokens {
  openPar: number;
  closePar: number;
  comma: number;
  semicolon: number;
  colon: number;
  values: number;
  case: number;
  end: number;
  /** What END ends, apart from CASE, wherever it stands. */
  blocks: readonly number[];
  /** What END ends when it begins a statement; elsewhere these are functions and options. */
  statementBlocks: readonly number[];
  /** The words inside a block behind which a list of statements begins. */
  lists: readonly number[];
  /** Such a word, too, unless it begins a statement of its own. */
  do: number;
  /** Whether a text may hold several statements, of which only the last counts then. */
  isScript: boolean;
}

/** A list of statements, by places in the shortened text. */
interface Block {
  /** Whether it is a CASE that gives a value, and so holds no statements. */
  isValue: boolean;
  /** Where the last finished statement begins. */
  finished?: number;
  current: number;
}

/**
 * Shortens a text, given as token types, to one that can go on in the same ways: of the finished
 * statements in a body, and of the finished rows behind VALUES, only the last ones stay.
 */
export function withoutFinishedParts(types: readonly number[], tokens: PartTokens): number[] {
  const text: number[] = [];
  const blocks: Block[] = [{ isValue: false, current: 0 }];
  const rows = new RowTracker(tokens);
  const beforeStatement = [tokens.semicolon, tokens.colon, tokens.do, ...tokens.lists];
  beforeStatement.push(...tokens.blocks, ...tokens.statementBlocks);

  for (const type of types) {
    rows.take(type, text);
    const before = text.at(-1);
    const block = blocks.at(-1)!;
    const isStart = before === undefined || beforeStatement.includes(before);
    text.push(type);
    if (type === tokens.semicolon) {
      // The one before is no longer needed to say what can follow.
      if (block.finished !== undefined) text.splice(block.finished, block.current - block.finished);
      block.finished ??= block.current;
      block.current = text.length;
    } else if (type === tokens.end) {
      if (blocks.length > 1) blocks.pop();
    } else if (
      before === tokens.end ||
      (blocks.length === 1 && text.length - 1 === block.current)
    ) {
      // END IF ends one block, and the first word of all begins none: BEGIN is a transaction there.
    } else if (type === tokens.case) {
      blocks.push({ isValue: !isStart || block.isValue, current: text.length });
    } else if (
      tokens.blocks.includes(type) ||
      (isStart && !block.isValue && tokens.statementBlocks.includes(type))
    ) {
      blocks.push({ isValue: false, current: text.length });
    } else if (tokens.lists.includes(type) || (type === tokens.do && !isStart)) {
      block.finished = undefined;
      block.current = text.length;
    }
  }
  return tokens.isScript ? text.slice(blocks[0].current) : text;
}

/** Forgets a row of values when the next one begins. */
class RowTracker {
  private readonly open: { start: number; isRow: boolean }[] = [];
  /** Where the row begins that ends the text, or stands before its last comma. */
  private last?: number;

  constructor(private readonly tokens: PartTokens) {}

  /** To be called before a token is added to the text. */
  take(type: number, text: number[]): void {
    const { closePar, comma, openPar, values } = this.tokens;
    const before = text.at(-1);
    if (type === openPar) {
      const isNext = this.last !== undefined && before === comma;
      if (isNext) text.length = this.last!;
      this.open.push({ start: text.length, isRow: isNext || before === values });
      this.last = undefined;
    } else if (type === closePar) {
      const parentheses = this.open.pop();
      this.last = parentheses?.isRow ? parentheses.start : undefined;
    } else if (type !== comma || before !== closePar) {
      this.last = undefined;
    }
  }
}
