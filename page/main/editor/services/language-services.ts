import type { CancellationToken, editor, IPosition, languages, Range } from "monaco-editor";
import type {
  BlockLanguageServices,
  ProvidedBlock,
} from "../../../app/code-editor/block-providers";
import type { ExecutionContext } from "../blocks/execution-context";
import { SQLExecutionContext } from "../blocks/sql-execution-context";
import { isCallAt, snippetOf } from "../completion/completion-items";
import { replacedColumn } from "../completion/replaced-range";
import { sqlSuggestions } from "../completion/sql-completion";
import type { EditorModel } from "../editor-model";
import { monaco } from "../monaco";
import { DynamicSymbolTable } from "../symbols/dynamic-symbol-table";
import { reformatSQL } from "./reformat";
import { formatScript } from "./script-formatting";
import {
  scriptCompletions,
  scriptHover,
  scriptPlaces,
  scriptRenamePlaces,
  scriptSignatureHelp,
} from "./script-services";
import { askLanguageWorker } from "./worker-requests";

/** What the providers hand on: they know no more of a block than they need. */
const blockOf = (block: ProvidedBlock) => block as ExecutionContext;

/** The text that the user sees, of which the block is a part. */
const modelOf = (block: ExecutionContext) => block.text as editor.ITextModel;

function isCaretAtWord(model: EditorModel, word: Range): boolean {
  const { column, lineNumber } = model.executionContexts!.cursorPosition;
  if (lineNumber !== word.startLineNumber) return false;
  return replacedColumn(model.getLineContent(lineNumber), column) === word.startColumn;
}

const noSymbols = new DynamicSymbolTable();

/** Answers the editor's questions about a place, by the language of the block there. */
export class ScriptingLanguageServices implements BlockLanguageServices {
  async getCodeCompletionItems(
    block: ExecutionContext,
    position: IPosition,
    isAskedFor: boolean,
    cancelled: CancellationToken,
  ): Promise<languages.CompletionList | undefined> {
    const model = modelOf(block) as EditorModel;
    const { column, lineNumber } = position;
    const line = model.getLineContent(lineNumber);
    const startColumn = replacedColumn(line, column);
    const range = new monaco.Range(lineNumber, startColumn, lineNumber, column);
    // The editor would use an answer for the next word too, and not ask again.
    const isStillWanted = () =>
      !cancelled.isCancellationRequested && !model.isDisposed() && isCaretAtWord(model, range);
    if (!(block instanceof SQLExecutionContext)) {
      const suggestions = await scriptCompletions(block, position, range);
      return isStillWanted() ? { suggestions } : undefined;
    }
    const { symbols = noSymbols } = model;
    const found = await sqlSuggestions(block, block.toLocal(position), symbols, isStillWanted);
    if (!isStillWanted()) return undefined;
    const { CompletionItemInsertTextRule, CompletionItemKind } = monaco.languages;
    const isCall = isCallAt(line, startColumn, column);
    const suggestions: languages.CompletionItem[] = found.map(({ icon, insertText, ...item }) => ({
      ...item,
      insertText: snippetOf(insertText, isCall),
      insertTextRules: CompletionItemInsertTextRule.InsertAsSnippet,
      kind: CompletionItemKind[icon],
      range,
    }));
    if (suggestions.length === 0 && isAskedFor && startColumn === column) {
      const kind = CompletionItemKind.Text;
      suggestions.push({ label: "No Suggestions", kind, insertText: "", range });
    }
    return { suggestions };
  }

  async getHover(
    provided: ProvidedBlock,
    position: IPosition,
  ): Promise<languages.Hover | undefined> {
    const block = blockOf(provided);
    if (!(block instanceof SQLExecutionContext)) return scriptHover(block, position);
    const question = await block.statementAround(block.toLocal(position));
    if (!question) return undefined;
    const { info } = await askLanguageWorker("info", block.dialect, question);
    if (!info?.description) return undefined;
    // Of some functions it is not known what they return.
    const texts = info.description.map((text) => text.replace(/^returns: $/m, ""));
    return { contents: texts.map((value) => ({ value, supportThemeIcons: true })) };
  }

  async getSignatureHelp(
    provided: ProvidedBlock,
    position: IPosition,
  ): Promise<languages.SignatureHelpResult | undefined> {
    return scriptSignatureHelp(blockOf(provided), position);
  }

  async findDocumentHighlight(
    provided: ProvidedBlock,
    position: IPosition,
  ): Promise<languages.DocumentHighlight[]> {
    const places = await scriptPlaces(blockOf(provided), position, "getDocumentHighlights");
    const { Read, Write } = monaco.languages.DocumentHighlightKind;
    return places.map(({ isWritten, range }) => ({ range, kind: isWritten ? Write : Read }));
  }

  findDefinition(provided: ProvidedBlock, position: IPosition): Promise<languages.Location[]> {
    return this.locations(blockOf(provided), position, "getDefinitionAtPosition");
  }

  findReferences(provided: ProvidedBlock, position: IPosition): Promise<languages.Location[]> {
    return this.locations(blockOf(provided), position, "getReferencesAtPosition");
  }

  async getRenameLocations(
    provided: ProvidedBlock,
    position: IPosition,
    newName: string,
  ): Promise<languages.WorkspaceEdit> {
    const block = blockOf(provided);
    const model = modelOf(block);
    const versionId = model.getVersionId();
    const places = await scriptRenamePlaces(block, position);
    return {
      edits: places.map((range) => {
        return { resource: model.uri, versionId, textEdit: { range, text: newName } };
      }),
    };
  }

  /** SQLite has no layout of its own. */
  async format(
    block: ExecutionContext,
    options: languages.FormattingOptions,
  ): Promise<languages.TextEdit[]> {
    if (!(block instanceof SQLExecutionContext)) return formatScript(block, options);
    if (block.language !== "ostra") return [];
    const { code } = block;
    const text = await reformatSQL(code, block.sqlMode);
    // Others can have moved the block meanwhile.
    return text === code ? [] : [{ range: block.fullRange, text }];
  }

  private async locations(
    block: ExecutionContext,
    position: IPosition,
    search: "getDefinitionAtPosition" | "getReferencesAtPosition",
  ): Promise<languages.Location[]> {
    const places = await scriptPlaces(block, position, search);
    return places.map(({ range }) => ({ uri: modelOf(block).uri, range }));
  }
}
