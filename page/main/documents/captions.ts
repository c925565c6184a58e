import { documentTabCaption, pageCaptionIndex } from "../../app/documents/document-captions";
import type { ConnectionPage, DocumentTab } from "./open-document";

/** "Shop", then "Shop (2)": never a caption that another page of the connection still has. */
export function pageCaption(connection: string, pages: readonly string[]): string {
  const numbers = pages.map((caption) => pageCaptionIndex(connection, caption) + 1);
  return numbered(connection, Math.max(0, ...numbers) + 1);
}

/** The text of a tab, which a new file is called after. */
export function tabCaption({ document, entry, number }: DocumentTab, connection = ""): string {
  return documentTabCaption(
    { fileName: document.file?.fileName, document: entry },
    { connectionCaption: connection, pageCaption: numbered(connection, (number ?? 0) + 1) },
  );
}

/**
 * What tells an unsaved document from the others of its page. It keeps its number when others close:
 * a name that changes under the user's hands is none.
 */
export function freeNumber({ connection, entry, tabs }: ConnectionPage): number {
  let number = pageCaptionIndex(connection.details.caption, entry.caption);
  while (tabs.some((tab) => tab.number === number)) number++;
  return number;
}

function numbered(caption: string, number: number): string {
  return number > 1 ? `${caption} (${number})` : caption;
}
