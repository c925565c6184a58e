import type { CancellationToken, editor, languages, Range } from "monaco-editor";
import type { EditorModel } from "../editor-model";
import { blockColors, statementTextColors } from "../services/block-colors";
import type { LineToken } from "../services/token-lines";

/** The first part of a scope. */
const types =
  "keyword identifier operator delimiter markup number string comment regexp support entity type operator namespace struct class interface enum typeParameter function member macro variable parameter property label command".split(
    " ",
  );

/** All further parts, of which a scope can have several. */
const modifiers =
  "other bracket square parenthesis float hex octal binary regexp escape invalid control line block doc quoted single double function variable user system entity name identifier language predefined angle".split(
    " ",
  );

/** Numbers as the editor component wants them: each place is told from the one before. */
function encodeTokens(tokens: readonly LineToken[]): Uint32Array {
  const data: number[] = [];
  let [lastLine, lastColumn] = [0, 0];
  for (const { column, length, line, type } of tokens) {
    const [first, ...rest] = type.split(".");
    const index = types.indexOf(first);
    if (index < 0) continue;
    const bits = rest
      .map((part) => modifiers.indexOf(part))
      .reduce((sum, bit) => (bit < 0 ? sum : sum | (1 << bit)), 0);
    const isSameLine = line === lastLine;
    data.push(line - lastLine, isSameLine ? column - lastColumn : column, length, index, bits);
    [lastLine, lastColumn] = [line, column];
  }
  return Uint32Array.from(data);
}

/** Texts without blocks are read as a whole. Longer ones keep the colours of general SQL. */
const longestPreview = 100_000;

/** Colours what is in view, each block by its own language. */
export const blockTokens: languages.DocumentRangeSemanticTokensProvider = {
  getLegend: () => ({ tokenTypes: types, tokenModifiers: modifiers }),

  async provideDocumentRangeSemanticTokens(
    model: editor.ITextModel,
    range: Range,
    cancelled: CancellationToken,
  ) {
    const { executionContexts = [] } = model as EditorModel;
    const isPreview = !("executionContexts" in model) && model.getLanguageId() === "ostra";
    if (isPreview && model.getValueLength() < longestPreview) {
      const own = await statementTextColors(model.getValue());
      return cancelled.isCancellationRequested ? null : { data: encodeTokens(own) };
    }
    const tokens: LineToken[] = [];
    for (const block of executionContexts) {
      const { endLine, startLine } = block;
      if (endLine < range.startLineNumber || startLine > range.endLineNumber) continue;
      const own = await blockColors(block, range);
      // An empty answer would take all colours away; none leaves them.
      if (cancelled.isCancellationRequested || model.isDisposed()) return null;
      for (const token of own) tokens.push({ ...token, line: token.line + startLine - 1 });
    }
    return { data: encodeTokens(tokens) };
  },
};
