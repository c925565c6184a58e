import type { Range } from "monaco-editor";
import { ServiceLanguage, StatementFinishState } from "../../../parsing/common/service-enums";
import type { ExecutionContext } from "../blocks/execution-context";
import { SQLExecutionContext } from "../blocks/sql-execution-context";
import { monaco } from "../monaco";
import { longStatement, type Statement } from "../statements/statement-list";
import { type LineToken, tokenLines } from "./token-lines";
import { askLanguageWorker } from "./worker-requests";

/** Of statements, as long as their texts stay the same. */
const known = new WeakMap<Statement, { version: number; tokens: LineToken[] }>();

/** Of script blocks, by their last text. */
const knownScripts = new WeakMap<ExecutionContext, { code: string; tokens: LineToken[] }>();

/** The colours of a block's text, at least where it touches some lines of the whole text. */
export async function blockColors(block: ExecutionContext, lines: Range): Promise<LineToken[]> {
  if (block.isInternal) return commandColors(block);
  if (block instanceof SQLExecutionContext) return statementColors(block, lines);
  return scriptColors(block);
}

/** A command of the editor itself is one thing. */
function commandColors({ code }: ExecutionContext): LineToken[] {
  return tokenLines(code, [{ type: "command", offset: 0, length: code.length }]);
}

async function scriptColors(block: ExecutionContext): Promise<LineToken[]> {
  const { code, language } = block;
  const former = knownScripts.get(block);
  if (former?.code === code) return former.tokens;
  // Loads the language when it is the first text in it.
  await monaco.editor.colorize("", language, {});
  const rows = monaco.editor.tokenize(code, language);
  const texts = code.split("\n");
  const tokens = rows.flatMap((row, line) =>
    row.map(({ offset, type }, index) => {
      const end = row[index + 1]?.offset ?? texts[line].length;
      return { line, column: offset, length: end - offset, type };
    }),
  );
  knownScripts.set(block, { code, tokens });
  return tokens;
}

/** The colours of statements that stand for themselves and are only read. */
export async function statementTextColors(text: string): Promise<LineToken[]> {
  const dialect = { language: ServiceLanguage.Ostra, version: 90500, sqlMode: "" };
  const statements = [{ text, offset: 0 }];
  const { tokens } = await askLanguageWorker("tokenize", dialect, { statements });
  return tokenLines(text, tokens);
}

/** The part of a statement that gets its colours by what its words mean. */
function coloredPart(
  block: SQLExecutionContext,
  start: number,
  { delimiter, length, state }: Statement,
): string {
  // Long ones keep the colours that the editor component finds line by line.
  if (length > longStatement) return "";
  const hasOwnDelimiter = state === StatementFinishState.Complete && delimiter !== ";";
  const text = block.read(start, start + length - (hasOwnDelimiter ? delimiter.length : 0));
  // Longer lines are data, as dumps have them. The component does not colour them either.
  return text.replace(/.{20000,}/g, (line) => " ".repeat(line.length));
}

/** Only what has changed is read again. */
async function statementColors(block: SQLExecutionContext, lines: Range): Promise<LineToken[]> {
  await block.splittingDone();
  const shown = block.statementsInLines(lines.startLineNumber, lines.endLineNumber);
  const changed = shown.filter(
    ({ statement }) => known.get(statement)?.version !== statement.version,
  );
  if (changed.length > 0) {
    // One request for all: each text stands behind the one before.
    let end = 0;
    const texts = changed.map(({ statement, start }) => {
      const text = coloredPart(block, start, statement);
      const offset = end;
      end += statement.length;
      return { text, offset, statement, version: statement.version };
    });
    const { tokens } = await askLanguageWorker("tokenize", block.dialect, {
      statements: texts.map(({ offset, text }) => ({ text, offset })),
    });
    let next = 0;
    for (const { offset, statement, text, version } of texts) {
      const first = next;
      while (next < tokens.length && tokens[next].offset < offset + text.length) next++;
      const own = tokens.slice(first, next).map((token) => {
        return { ...token, offset: token.offset - offset };
      });
      known.set(statement, { version, tokens: tokenLines(text, own) });
    }
  }
  if (block.text.isDisposed()) return [];
  return shown.flatMap(({ statement, start }) => {
    const { column, lineNumber } = block.getPositionAt(start);
    return (known.get(statement)?.tokens ?? []).map((token) => ({
      ...token,
      line: token.line + lineNumber - 1,
      column: token.line === 0 ? token.column + column - 1 : token.column,
    }));
  });
}
