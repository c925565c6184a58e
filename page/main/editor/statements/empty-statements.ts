import type { StatementSpan } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";

/** Nobody writes a comment that is longer, and data need not be read for one. */
const longestComment = 100_000;

const onlyComments =
  /^(?:\s|(?:#|--(?=\s|$))[^\n]*(?:\n|$)|\/\*(?!!)[^*]*(?:\*(?!\/)[^*]*)*\*\/)*$/;

/**
 * Says of every statement without content that it has none. The server's dialect tells it of the last
 * one alone, and the server refuses to run nothing.
 */
export function markEmptyStatements(
  read: (from: number, to: number) => string,
  spans: readonly StatementSpan[],
): StatementSpan[] {
  return spans.map((each) => {
    const { contentStart, delimiter = "", span, state } = each;
    if (contentStart !== span.start) return each;
    const isComplete = state === StatementFinishState.Complete;
    const end = span.start + span.length - (isComplete ? delimiter.length : 0);
    const isEmpty = onlyComments.test(read(span.start, Math.min(end, span.start + longestComment)));
    return isEmpty ? { ...each, contentStart: span.start - 1 } : each;
  });
}
