import type { CancellationToken, editor, IPosition, languages } from "monaco-editor";
import {
  DefinitionProvider,
  DocumentHighlightProvider,
  HoverProvider,
  ReferencesProvider,
  RenameProvider,
  SignatureHelpProvider,
} from "../../../app/code-editor/block-providers";
import { EditorMode } from "../../../base";
import type { Suggestion } from "../completion/completion-items";
import type { EditorModel } from "../editor-model";
import { monaco } from "../monaco";
import { formatBlock } from "../services/block-formatting";
import { ScriptingLanguageServices } from "../services/language-services";
import { internalCommands } from "./internal-completions";
import { blockTokens } from "./semantic-tokens";

/** The languages of texts that consist of blocks, or are one. */
const blockLanguages = ["vyr", "javascript", "typescript", "ostra", "sql", "python"];

/** Those where names can lead somewhere. The menu of other texts does not offer to go there. */
const languagesWithPlaces = ["vyr", "javascript", "typescript"];

const letters = "abcdefghijklmnopqrstuvwxyz";

const services = new ScriptingLanguageServices();

export function registerProviders(): void {
  const { languages } = monaco;
  languages.registerDocumentRangeSemanticTokensProvider(blockLanguages, blockTokens);
  languages.registerCompletionItemProvider(blockLanguages, {
    triggerCharacters: [...letters, ...letters.toUpperCase(), ".", "\\", "@", "("],
    provideCompletionItems,
    resolveCompletionItem: (item: languages.CompletionItem & Pick<Suggestion, "symbol">) => {
      const value = item.symbol?.description;
      return value ? { ...item, documentation: { value } } : item;
    },
  });
  languages.registerHoverProvider(blockLanguages, new HoverProvider(services));
  languages.registerSignatureHelpProvider(
    blockLanguages,
    Object.assign(new SignatureHelpProvider(services), {
      signatureHelpTriggerCharacters: ["(", ","],
    }),
  );
  languages.registerDocumentHighlightProvider(
    blockLanguages,
    new DocumentHighlightProvider(services),
  );
  languages.registerDefinitionProvider(languagesWithPlaces, new DefinitionProvider(services));
  languages.registerReferenceProvider(languagesWithPlaces, new ReferencesProvider(services));
  languages.registerDocumentFormattingEditProvider(blockLanguages, {
    provideDocumentFormattingEdits: async (model, options) => {
      await formatBlock(services, model as EditorModel, options);
      return [];
    },
  });
  languages.registerRenameProvider(languagesWithPlaces, new RenameProvider(services));
}

async function provideCompletionItems(
  model: editor.ITextModel,
  position: IPosition,
  { triggerKind }: languages.CompletionContext,
  cancelled: CancellationToken,
): Promise<languages.CompletionList | undefined> {
  const { editorMode = EditorMode.Standard, executionContexts } = model as EditorModel;
  const block = executionContexts?.contextFromPosition(position);
  if (!block) return undefined;
  if (!block.isInternal) {
    const { Invoke } = monaco.languages.CompletionTriggerKind;
    return services.getCodeCompletionItems(block, position, triggerKind === Invoke, cancelled);
  }
  const { column, lineNumber } = position;
  // The backslash is no part of a word, but of the command.
  const start = model.getLineContent(lineNumber).lastIndexOf("\\", column - 1) + 1;
  const range = new monaco.Range(lineNumber, start || column, lineNumber, column);
  const kind = monaco.languages.CompletionItemKind.Keyword;
  return {
    suggestions: internalCommands[editorMode].map(([command, detail]) => {
      return { label: command, insertText: command, detail, kind, range };
    }),
  };
}
