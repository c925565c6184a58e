import { EntityType } from "../../../app";
import { appParameters, DBType, selectFile, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import { fileNameOfPath } from "../captions";
import type { ConnectionPage, DocumentTab } from "../open-document";
import type { Workplace } from "../workplace";
import type { DocumentRequest } from "./document-opening";
import { readText } from "./text-format";

/** Ties the host's answer to this question. Files from the host's recent list come under it, too. */
export const openedFileId = "desktopOpenSupportedFile";

/** By the caption under which a dialog offers them. */
type FileFilters = Record<string, string[]>;

export const supportedFiles: FileFilters = {
  "Supported Files": ["sql", "ostra", "js", "ts", "ostra-notebook"],
};
export const sqlFiles: FileFilters = { "SQL Files": ["sql"] };
export const notebookFiles: FileFilters = { "Ostra Notebook": ["ostra-notebook"] };

/** Lets the user choose a file for the connection on the screen. */
export async function openFile(workplace: Workplace, filters: FileFilters): Promise<void> {
  if (appParameters.embedded) {
    requisitions.executeRemote("showOpenDialogWithRead", {
      id: openedFileId,
      title: "Open File",
      openLabel: "Open",
      canSelectFiles: true,
      canSelectFolders: false,
      canSelectMany: false,
      filters,
    });
    return;
  }
  const extensions = Object.values(filters).flat();
  const [file] =
    (await selectFile(
      extensions.map((extension) => `.${extension}`),
      false,
    )) ?? [];
  if (file) await showFile(workplace, file.name, new Uint8Array(await file.arrayBuffer()));
}

/** Shows a file in the user's page of the connection on the screen. False when there is none. */
export async function showFile(
  workplace: Workplace,
  path: string,
  bytes: Uint8Array<ArrayBuffer> | ArrayBuffer,
): Promise<boolean> {
  if (!workplace.workspace.details) {
    void ui.showInformationMessage(`Open a connection first, to work with ${path} there.`);
    return false;
  }
  const page = await workplace.opening.userPage();
  if (!page) return false;
  const document = documentOfFile(path, page.connection.details.dbType);
  if (!document || (document.type === EntityType.Notebook && !canOpenNotebooks(workplace))) {
    void ui.showErrorMessage(`Unsupported file type: ${path}`);
    return false;
  }
  try {
    const { format, text } = readText(bytes);
    const open = await findFile(page, path, text);
    const caption = fileNameOfPath(path);
    const content = { text, fileName: path };
    if (open) await workplace.showPage(page, open);
    else {
      const tab = await workplace.add(page, { ...document, caption, content });
      if (tab?.document.file) tab.document.file.format = format;
    }
  } catch (error) {
    if (!(error instanceof TypeError)) throw error;
    // Some of its letters would be lost when it is saved again.
    void ui.showErrorMessage(`This file is not in UTF-8: ${path}`);
    return false;
  }
  return true;
}

/** A second tab with the same text would only be saved over the first one. */
async function findFile(
  { tabs }: ConnectionPage,
  path: string,
  text: string,
): Promise<DocumentTab | undefined> {
  for (const tab of tabs) {
    const { file } = tab.document;
    if (file?.fileName !== path) continue;
    if (file.matches?.(text) ?? (await file.content()) === text) return tab;
  }
  return undefined;
}

export function canOpenNotebooks({ documents }: Workplace): boolean {
  return documents.opensFiles(EntityType.Notebook);
}

/** What shows a file, by its ending. */
export function documentOfFile(
  path: string,
  dbType: DBType,
): Pick<DocumentRequest, "type" | "language"> | undefined {
  const extension = /\.([\w-]+)$/.exec(path.toLowerCase())?.[1] ?? "";
  if (extension === "ostra-notebook") return { type: EntityType.Notebook };
  const sql = dbType === DBType.Ostra ? "ostra" : "sql";
  const languages = new Map([
    ["js", "javascript"],
    ["ts", "typescript"],
    ["sql", sql],
    ["ostra", sql],
  ]);
  const language = languages.get(extension);
  return language ? { type: EntityType.Script, language } : undefined;
}
