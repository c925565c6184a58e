import { StatementFinishState } from "../../../parsing/common/service-enums";
import type { Span } from "../blocks/block-text";
import type { Statement } from "./statement-list";

/** Where a statement that is to run stands in its block. */
export interface ChosenStatement extends Span {
  /** Position in the list, from 0. */
  index: number;
}

type Chosen = Pick<Statement, "length" | "content" | "state" | "delimiter">;

const { Complete, DelimiterChange } = StatementFinishState;

/**
 * Those that a selection touches, or all. Commands for the delimiter are the editor's own, and a
 * comment is nothing to run.
 */
export function statementsToRun(
  statements: readonly Chosen[],
  selection?: Span,
): ChosenStatement[] {
  const runnable = placesOf(statements).filter(({ isRunnable }) => isRunnable);
  if (!selection) return runnable;
  const selectionEnd = selection.start + selection.length;
  // A comment behind a statement, and the line break, are before the next one, but say nothing of it.
  return runnable.filter(
    ({ end, index, start }) =>
      end > selection.start && start + statements[index].content < selectionEnd,
  );
}

/**
 * The one at the caret; between two it is the first. That still counts behind it on its last line, where
 * a blank or a comment may follow, and behind the last one.
 */
export function statementAtCaret(
  statements: readonly Chosen[],
  offset: number,
  line: Span = { start: offset, length: 0 },
): ChosenStatement | undefined {
  const places = placesOf(statements);
  const found = places.findIndex(({ end }) => offset <= end);
  const isBehind =
    places[found - 1]?.isRunnable &&
    places[found].start > line.start &&
    places[found].start + statements[found].content >= line.start + line.length;
  const index = isBehind ? found - 1 : found;
  const atCaret = places[index];
  if (!atCaret || atCaret.isRunnable) return atCaret;
  // A command for the delimiter is no reason to run what stands above it.
  const { content, state } = statements[index];
  if (state === DelimiterChange || content >= 0) return undefined;
  return places.slice(0, index).findLast(({ isRunnable }) => isRunnable);
}

interface PlacedStatement extends ChosenStatement {
  end: number;
  isRunnable: boolean;
}

/** Without their delimiters, which a server refuses when they are not its own. */
function placesOf(statements: readonly Chosen[]): PlacedStatement[] {
  let start = 0;
  return statements.map(({ content, delimiter, length, state }, index) => {
    const place = {
      index,
      start,
      length: state === Complete ? length - delimiter.length : length,
      end: start + length,
      isRunnable: content >= 0 && state !== DelimiterChange,
    };
    start += length;
    return place;
  });
}
