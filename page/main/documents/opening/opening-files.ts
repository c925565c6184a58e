import { NamedTurns } from "../../../../protocol/turns";
import { EntityType } from "../../../app";
import { appParameters, DBType, errorText, nextTask, selectFile, ui, uuid } from "../../../base";
import { requisitions } from "../../../messaging";
import { fileNameOfPath } from "../captions";
import { isUnsaved } from "../closing";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";
import type { DocumentRequest } from "./document-opening";
import { readText } from "./text-format";

/** What the host answers under begins with it. */
export const openedFileId = "desktopOpenSupportedFile";

/** By the id of their question. Those that were cancelled stay: nobody tells of it. */
export const wishes = new Map<string, Wish>();

export function wishFor(id: string): Wish | undefined {
  const wish = wishes.get(id);
  wishes.delete(id);
  return wish;
}

/** By the caption under which a dialog offers them. */
type FileFilters = Record<string, string[]>;

export const supportedFiles: FileFilters = {
  "Supported Files": ["sql", "ostra", "js", "ts", "ostra-notebook"],
};
export const sqlFiles: FileFilters = { "SQL Files": ["sql"] };
export const notebookFiles: FileFilters = { "Ostra Notebook": ["ostra-notebook"] };

/** Lets the user choose a file for the connection on the screen. */
export async function openFile(workplace: Workplace, filters: FileFilters): Promise<void> {
  const wish = new Wish(workplace);
  if (appParameters.embedded) {
    const id = `${openedFileId} ${uuid()}`;
    wishes.set(id, wish);
    requisitions.executeRemote("showOpenDialogWithRead", {
      id,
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
  if (!file) return;
  await showFile(workplace, file.name, new Uint8Array(await file.arrayBuffer()), undefined, wish);
}

/** Shows a file in the user's page of the connection that it was asked for at. False when there is none. */
export async function showFile(
  workplace: Workplace,
  path: string,
  bytes: Uint8Array | ArrayBuffer,
  fingerprint?: string,
  wish = new Wish(workplace),
): Promise<boolean> {
  const { details } = wish.workspace;
  if (!details) {
    void ui.showInformationMessage(`Open a connection first, to work with ${path} there.`);
    return false;
  }
  const document = documentOfFile(path, details.dbType);
  if (!document || (document.type === EntityType.Notebook && !canOpenNotebooks(workplace))) {
    void ui.showErrorMessage(`Unsupported file type: ${path}`);
    return false;
  }
  const file = await readText(bytes).catch((error) => {
    // Some of its letters would be lost when it is saved again.
    const isForeign = error instanceof TypeError;
    void ui.showErrorMessage(`This file is ${isForeign ? "not in UTF-8" : "too long"}: ${path}`);
  });
  if (!file) return false;
  const { format, text } = file;
  await nextTask();
  // Only now: it could have been closed while a dump was read.
  const page = await workplace.opening.userPage(undefined, wish);
  if (!page) return false;
  const show = async () => {
    const open = page.tabs.filter((tab) => tab.document.file?.fileName === path);
    // Without a host, another file can have the same name.
    const same = fingerprint && open.find((tab) => tab.document.file?.fingerprint === fingerprint);
    if (same) return workplace.showPage(page, same, wish);
    const caption = fileNameOfPath(path);
    const content = { text, fileName: path, fingerprint };
    const tab = await workplace.add(page, { ...document, caption, content }, wish);
    if (tab?.document.file) tab.document.file.format = format;
    // What others have written takes the place of the former text, or stands beside what is unsaved there.
    if (tab) for (const former of open) if (!isUnsaved(former)) await workplace.close([former]);
    return true;
  };
  try {
    return await showing.take([path], show);
  } catch (error) {
    // A notebook that is none, for example.
    void ui.showErrorMessage(errorText(error));
    return false;
  }
}

/** Asked for twice, a file is open already when its turn comes again. */
const showing = new NamedTurns();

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
