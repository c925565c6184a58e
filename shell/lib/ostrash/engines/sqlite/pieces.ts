const pieces =
  /[\s;\uFEFF]+|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|((?:'[^']*')+|(?:"[^"]*")+|(?:`[^`]*`)+|\[[^\]]*\]|[\w$\u0080-\uffff]+|[\s\S])/g;

export interface Piece {
  text: string;
  start: number;
}

/** The words, texts and signs of a statement, without what is between them. */
export function* piecesOf(sql: string): Generator<Piece> {
  for (const { 1: text, index } of sql.matchAll(pieces)) {
    if (text !== undefined) yield { text, start: index };
  }
}

/** No more of a long statement is read than it takes. */
export function beginningOf(sql: string): Piece[] {
  const found: Piece[] = [];
  for (const piece of piecesOf(sql)) if (found.push(piece) === 6) break;
  return found;
}

export const isWord = (piece: Piece | undefined, word: string) =>
  piece?.text.toLowerCase() === word;
