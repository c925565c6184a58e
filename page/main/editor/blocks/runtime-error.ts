import type { IMarkdownString, IRange } from "monaco-editor";
import { plainText } from "../statements/plain-text";
import type { BlockText } from "./block-text";

/** Why a stored program has failed, and where in the text it was written. */
export interface RuntimeErrorData {
  errorMessage: string;
  stacktraceInfo: { message: string; range?: IRange };
  /** The statement that has called the program. */
  errorStatementStr: string;
  /** The one that has created it. */
  jsCreateStatementStr: string;
  /** The user can ask what the error means. */
  hasExplainError?: boolean;
}

/** Marks where a program has failed. Answers with the ids of the marks. */
export function markRuntimeError(
  text: BlockText,
  old: string[],
  error?: RuntimeErrorData,
): string[] {
  if (text.isDisposed()) return [];
  const range = error?.stacktraceInfo.range;
  if (!range) return text.deltaDecorations(old, []);
  const options = {
    inlineClassName: "error",
    hoverMessage: hoverOf(error),
    minimap: { color: "red", position: 1 },
    stickiness: 1,
  };
  return text.deltaDecorations(old, [{ range, options }]);
}

/** The server's words lead nowhere: the one link that works is ours. */
function hoverOf({ errorMessage, hasExplainError }: RuntimeErrorData): IMarkdownString {
  const message = plainText(errorMessage);
  if (!hasExplainError) return message;
  return {
    value: `${message.value}\n\n[Explain](command:explainError)`,
    isTrusted: { enabledCommands: ["explainError"] },
  };
}
