// Not from the indexes of the folders: those need a page, and these rules are tested without one.
import { EntityType } from "../../app/entries/entity-types";
import { baseFileName } from "../../base";
import type { ConnectionPage, DocumentTab } from "./open-document";
import type { ConnectionDocumentEntry } from "./open-document-entry";

/** "Shop", then "Shop (2)": never a caption that another page of the connection still has. */
export function pageCaption(connection: string, pages: readonly string[]): string {
  const number = Math.max(0, ...pages.map((caption) => pageNumber(connection, caption))) + 1;
  return number > 1 ? `${connection} (${number})` : connection;
}

/** The text of a tab, which a new file is called after. */
export function tabCaption({ document, entry, number = 0 }: DocumentTab): string {
  const { fileName } = document.file ?? {};
  if (fileName) return fileNameOfPath(fileName);
  const extension = extensionOf(entry as ConnectionDocumentEntry);
  return extension ? `Untitled${number > 0 ? `-${number}` : ""}${extension}` : entry.caption;
}

/** The last part of a path; the whole path when it ends with a separator. */
export function fileNameOfPath(path: string): string {
  return baseFileName(path) || path;
}

/**
 * What tells an unsaved document from the others of its page. It keeps its number when others close:
 * a name that changes under the user's hands is none.
 */
export function freeNumber({ connection, entry, tabs }: ConnectionPage, wanted?: number): number {
  let number = wanted ?? pageNumber(connection.details.caption, entry.caption) - 1;
  while (tabs.some((tab) => tab.number === number)) number++;
  return number;
}

/** The pages of the connection "Prod" are called "Prod", "Prod (2)", "Prod (3)". */
function pageNumber(connection: string, page: string): number {
  const number = page.startsWith(connection) && /^ \((\d+)\)$/.exec(page.slice(connection.length));
  return number ? Math.max(1, Number(number[1])) : 1;
}

function extensionOf({ language, type }: ConnectionDocumentEntry): string {
  if (type === EntityType.Notebook) return ".ostra-notebook";
  if (type !== EntityType.Script) return "";
  return { javascript: ".js", typescript: ".ts" }[language ?? ""] ?? ".sql";
}
