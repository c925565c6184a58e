import type { IRange, languages } from "monaco-editor";
import type { ExecutionContext } from "../blocks/execution-context";
import { ScriptFile } from "./script-file";

type Options = Pick<languages.FormattingOptions, "insertSpaces" | "tabSize">;

/** How far a code is indented as a whole, by its first line. */
function initialIndent(code: string, tabSize: number): number {
  const blanks = /^[ \t]*/.exec(code)![0];
  const width = [...blanks].reduce((sum, blank) => sum + (blank === "\t" ? tabSize : 1), 0);
  return Math.floor(width / tabSize);
}

/** Lays out a script block anew. What is left of its last line takes the indentation of the first. */
export async function formatScript(
  block: ExecutionContext,
  { insertSpaces, tabSize = 4 }: Options,
): Promise<{ range: IRange; text: string }[]> {
  const file = ScriptFile.of(block);
  const service = await file?.service();
  if (!file || !service || file.isClosed) return [];
  const { code } = block;
  const level = initialIndent(code, tabSize);
  const lastLine = code.lastIndexOf("\n") + 1;
  const isLastBlank = lastLine > 0 && code.slice(lastLine).trim() === "";
  const end = isLastBlank ? lastLine - 1 : code.length;
  const edits: { span: { start: number; length: number }; newText: string }[] =
    await service.getFormattingEditsForRange(file.name, 0, end, {
      ConvertTabsToSpaces: insertSpaces,
      TabSize: tabSize,
      IndentSize: tabSize,
      // 2 stands for the layout that follows the code.
      IndentStyle: 2,
      NewLineCharacter: "\n",
      BaseIndentSize: tabSize * level,
      InsertSpaceAfterCommaDelimiter: true,
      InsertSpaceAfterSemicolonInForStatements: true,
      InsertSpaceBeforeAndAfterBinaryOperators: true,
      InsertSpaceAfterKeywordsInControlFlowStatements: true,
    });
  const found = edits
    .filter(({ span }) => span.start + span.length <= end)
    .map(({ newText, span }) => ({ range: block.fromLocal(span), text: newText }));
  if (!isLastBlank) return found;
  const indent = insertSpaces ? " ".repeat(level * tabSize) : "\t".repeat(level);
  const range = block.fromLocal({ start: lastLine, length: code.length - lastLine });
  return [...found, { range, text: indent }];
}
