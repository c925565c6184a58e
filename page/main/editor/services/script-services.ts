import type { IPosition, languages } from "monaco-editor";
import type { Span } from "../blocks/block-text";
import type { ExecutionContext } from "../blocks/execution-context";
import { monaco } from "../monaco";
import { ScriptFile } from "./script-file";

/** What the script service says in several pieces. */
type Parts = readonly { text: string }[] | undefined;

interface FoundPlace {
  fileName: string;
  textSpan: Span;
  isWriteAccess?: boolean;
}

const textOf = (parts: Parts): string => (parts ?? []).map(({ text }) => text).join("");

const asCode = (text: string) => ({ value: `\`\`\`ts\n${text}\n\`\`\`` });

/** The editor's icons for the kinds of the script service. */
const icons: Record<string, keyof typeof languages.CompletionItemKind> = {
  "primitive type": "Keyword",
  keyword: "Keyword",
  var: "Variable",
  "local var": "Variable",
  property: "Field",
  getter: "Field",
  setter: "Field",
  function: "Function",
  method: "Function",
  construct: "Function",
  call: "Function",
  index: "Function",
  enum: "Enum",
  module: "Module",
  class: "Class",
  interface: "Interface",
  warning: "File",
};

/** The service and where to ask it about a position of the whole text. */
async function ask(block: ExecutionContext, position: IPosition) {
  const file = ScriptFile.of(block);
  const offset = block.getOffsetAt(block.toLocal(position));
  const service = await file?.service();
  return file && service && !file.isClosed ? { file: file.name, offset, service } : undefined;
}

export async function scriptCompletions(
  block: ExecutionContext,
  position: IPosition,
  range: languages.CompletionItem["range"],
): Promise<languages.CompletionItem[]> {
  const asked = await ask(block, position);
  const found = await asked?.service.getCompletionsAtPosition(asked.file, asked.offset);
  const entries: { name: string; kind: string; insertText?: string; sortText: string }[] =
    found?.entries ?? [];
  return entries.map(({ insertText, kind, name, sortText }) => ({
    label: name,
    insertText: insertText ?? name,
    sortText,
    kind: monaco.languages.CompletionItemKind[icons[kind] ?? "Property"],
    range,
  }));
}

export async function scriptHover(
  block: ExecutionContext,
  position: IPosition,
): Promise<languages.Hover | undefined> {
  const asked = await ask(block, position);
  const info = await asked?.service.getQuickInfoAtPosition(asked.file, asked.offset);
  if (!info) return undefined;
  const contents = [asCode(textOf(info.displayParts)), { value: textOf(info.documentation) }];
  return { range: block.fromLocal(info.textSpan), contents };
}

export async function scriptSignatureHelp(
  block: ExecutionContext,
  position: IPosition,
): Promise<languages.SignatureHelpResult | undefined> {
  const asked = await ask(block, position);
  const help = await asked?.service.getSignatureHelpItems(asked.file, asked.offset, {});
  if (!help) return undefined;
  interface Signature {
    prefixDisplayParts: Parts;
    separatorDisplayParts: Parts;
    suffixDisplayParts: Parts;
    parameters: { displayParts: Parts; documentation: Parts }[];
  }
  const signatures = (help.items as Signature[]).map((item) => {
    const parameters = item.parameters.map(({ displayParts, documentation }) => {
      return { label: textOf(displayParts), documentation: textOf(documentation) };
    });
    const inner = parameters.map(({ label }) => label).join(textOf(item.separatorDisplayParts));
    const label = textOf(item.prefixDisplayParts) + inner + textOf(item.suffixDisplayParts);
    return { label, parameters };
  });
  const { argumentIndex, selectedItemIndex } = help;
  return {
    value: { signatures, activeSignature: selectedItemIndex, activeParameter: argumentIndex },
    dispose: () => {},
  };
}

type Search = "getDocumentHighlights" | "getReferencesAtPosition" | "getDefinitionAtPosition";

/** Places of a name in its own block; what stands in libraries is nothing to go to. */
export async function scriptPlaces(
  block: ExecutionContext,
  position: IPosition,
  search: Search,
): Promise<{ range: languages.Location["range"]; isWritten: boolean }[]> {
  const asked = await ask(block, position);
  if (!asked) return [];
  const { file, offset, service } = asked;
  const found =
    search === "getDocumentHighlights"
      ? (await service.getDocumentHighlights(file, offset, [file]))?.flatMap((each) =>
          (each.highlightSpans as (Omit<FoundPlace, "fileName"> & { kind: string })[]).map(
            ({ kind, textSpan }) => {
              return { fileName: file, textSpan, isWriteAccess: kind === "writtenReference" };
            },
          ),
        )
      : await service[search](file, offset);
  return ((found ?? []) as FoundPlace[])
    .filter(({ fileName }) => fileName === file)
    .map(({ isWriteAccess = false, textSpan }) => {
      return { range: block.fromLocal(textSpan), isWritten: isWriteAccess };
    });
}

export async function scriptRenamePlaces(
  block: ExecutionContext,
  position: IPosition,
): Promise<languages.Location["range"][]> {
  const asked = await ask(block, position);
  if (!asked) return [];
  const { file, offset, service } = asked;
  const places = await service.findRenameLocations(file, offset, false, true, false);
  return ((places ?? []) as FoundPlace[])
    .filter(({ fileName }) => fileName === file)
    .map(({ textSpan }) => block.fromLocal(textSpan));
}
