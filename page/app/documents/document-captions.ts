import { baseFileName } from "../../base";
import { EntityType } from "../entries/entity-types";

/** What the name of a document depends on. */
export interface CaptionedDocument {
  /** Where the document was loaded from or saved to; empty for one that never was. */
  fileName?: string;
  document: { type: EntityType; caption: string; language?: string };
}

/** The text of a document's tab, which is also the name it is proposed to be saved under. */
export function documentTabCaption(
  state: CaptionedDocument,
  { connectionCaption, pageCaption }: { connectionCaption?: string; pageCaption?: string } = {},
): string {
  const { document, fileName } = state;
  if (fileName) return fileNameOfPath(fileName);
  const isText = document.type === EntityType.Notebook || document.type === EntityType.Script;
  if (fileName === undefined && !isText) return document.caption;
  return untitledFileName(state, connectionCaption, pageCaption);
}

/** The last part of a path; the whole path when it ends with a separator. */
export function fileNameOfPath(path: string): string {
  return baseFileName(path) || path;
}

export function untitledFileName(
  { document }: CaptionedDocument,
  connectionCaption?: string,
  pageCaption?: string,
): string {
  const index = pageCaptionIndex(connectionCaption, pageCaption);
  return `Untitled${index > 0 ? `-${index}` : ""}${extensionOf(document)}`;
}

/** The pages of the connection "Prod" are called "Prod", "Prod (2)", "Prod (3)": 0, 1, 2. */
export function pageCaptionIndex(connectionCaption = "", pageCaption = ""): number {
  if (!connectionCaption || !pageCaption.startsWith(connectionCaption)) return 0;
  const number = /^ \((\d+)\)$/.exec(pageCaption.slice(connectionCaption.length))?.[1];
  return Math.max(0, Number(number ?? 1) - 1);
}

function extensionOf({ language, type }: CaptionedDocument["document"]): string {
  if (type === EntityType.Notebook) return ".ostra-notebook";
  if (type !== EntityType.Script) return "";
  return { javascript: ".js", typescript: ".ts" }[language ?? ""] ?? ".sql";
}
