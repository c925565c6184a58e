import type { editor } from "monaco-editor";
import { MessageType } from "../../../base/protocol-enums";
import { isRecord } from "../../../base/values";
import type { StatementSpan } from "../../../parsing/common/language-service";
import type { EditorModelOptions } from "../../editor/editor-model";
import type { OutputItem, PanelRecord } from "../../editor/results/result-records";
import type { ImageResult, Origin, RowPacket } from "../../results/result-set";
import { readTagged, writeTagged } from "./tagged-json";

/** What a file holds of a notebook: all that is needed to show it again without running anything. */
export interface NotebookFile {
  type: "OstraNotebook";
  version: "1.0";
  caption: string;
  content: string;
  options: EditorModelOptions;
  viewState: editor.ICodeEditorViewState | null;
  contexts: NotebookBlock[];
}

export interface NotebookBlock {
  state: {
    /** Lines of the content, from 1. */
    start: number;
    end: number;
    language: string;
    result?: NotebookResult;
    currentHeight?: number;
    currentSet?: number;
    maximizeResultPane?: boolean;
    /** For other readers. We cut the statements anew: who wrote the file may mean ill. */
    statements: StatementSpan[];
  };
  data: StoredPacket[];
}

/** The texts beside other results have a field of their own. */
export type NotebookResult =
  | { type: "resultIds"; list: string[]; text?: readonly OutputItem[] }
  | { type: "text"; text: readonly OutputItem[] }
  | (PanelRecord & { text?: readonly OutputItem[] });

/** Some rows of a result set. The first record of a set tells of its columns, the last one of its end. */
export interface StoredPacket extends RowPacket, Pick<Origin, "index" | "subIndex" | "sql"> {
  tabId: string;
  resultId: string;
  options?: Origin["options"];
  schema?: string;
  repeatable?: boolean;
  viewType?: "image";
}

const emptyNotebook: NotebookFile = {
  type: "OstraNotebook",
  version: "1.0",
  caption: "",
  content: "",
  options: {},
  viewState: null,
  contexts: [],
};

export function writeNotebook(file: Omit<NotebookFile, "type" | "version">): string {
  const { caption, content, contexts, options, viewState } = file;
  const { type, version } = emptyNotebook;
  return writeTagged({ type, version, caption, content, options, viewState, contexts });
}

/** Fails with a text for the user, unless the file is sound but for results, which then say so. */
export function readNotebook(text: string): NotebookFile {
  if (text.trim() === "") return emptyNotebook;
  let file: unknown;
  try {
    file = readTagged(text);
  } catch {
    throw new Error("The notebook file is not valid JSON.");
  }
  if (!isNotebook(file)) throw new Error("Invalid notebook content");
  for (const { data, state } of file.contexts ?? []) {
    const { result } = state;
    if (result && isResult(result) && isMissingOr(isListOf(isPacket))(data)) continue;
    state.result = result && damagedResult;
    state.currentHeight = undefined;
  }
  return { ...emptyNotebook, ...file };
}

/** It is saved with the notebook, and true then, too. */
const damagedResult: NotebookResult = {
  type: "text",
  text: [
    {
      type: MessageType.Error,
      content:
        "The result here was damaged in the file. Saving the notebook keeps nothing of it but this line.",
    },
  ],
};

type Fields<Record> = { [Name in keyof Record]?: unknown };

const isText = (value: unknown) => typeof value === "string";
const isNumber = (value: unknown) => typeof value === "number";
const isListOf = (isElement: (value: unknown) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.every(isElement);
const isMissingOr = (is: (value: unknown) => boolean) => (value: unknown) =>
  value === undefined || value === null || is(value);

function isNotebook(file: unknown): file is Partial<NotebookFile> {
  if (!isRecord(file)) return false;
  const { caption, content, contexts, options, type }: Fields<NotebookFile> = file;
  return (
    type === emptyNotebook.type &&
    [caption, content].every(isMissingOr(isText)) &&
    isMissingOr(isRecord)(options) &&
    isMissingOr(isListOf(isBlock))(contexts)
  );
}

function isBlock(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { state }: Fields<NotebookBlock> = value;
  if (!isRecord(state)) return false;
  const { currentHeight, currentSet, end, language, start }: Fields<NotebookBlock["state"]> = state;
  return (
    [start, end].every(isNumber) &&
    isText(language) &&
    [currentHeight, currentSet].every(isMissingOr(isNumber))
  );
}

function isResult(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { list, options, text, type } = value as Record<string, unknown>;
  if (!isMissingOr(isListOf(isOutput))(text)) return false;
  if (type === "resultIds") return isListOf(isText)(list);
  if (type === "graphData") return isRecord(options);
  return type === "text" || type === "chat" || type === "about";
}

function isOutput(value: unknown): boolean {
  return isRecord(value) && isText((value as Fields<OutputItem>).content);
}

function isPacket(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { columns, executionInfo, resultId, rows }: Fields<StoredPacket> = value;
  return (
    isText(resultId) &&
    isListOf(isRecord)(rows) &&
    isMissingOr(isListOf(isColumn))(columns) &&
    isMissingOr(isRecord)(executionInfo)
  );
}

/** A picture that is damaged costs no more than itself. */
export function soundImage(image: unknown): ImageResult | undefined {
  const { data, mimeType }: Fields<ImageResult> = isRecord(image) ? image : {};
  return isText(data) && isText(mimeType) ? (image as ImageResult) : undefined;
}

function isColumn(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const { dataType, field, title } = value as Record<string, unknown>;
  return isText(title) && isText(field) && isRecord(dataType);
}
