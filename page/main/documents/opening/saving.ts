import { EntityType } from "../../../app";
import { appParameters, saveTextAsFile } from "../../../base";
import { requisitions } from "../../../messaging";
import { tabCaption } from "../captions";
import type { DocumentTab } from "../open-document";
import type { ConnectionDocumentEntry } from "../open-document-entry";
import { writeText } from "./text-format";

interface SavedScript {
  id: string;
  /** The name that the dialog proposes. */
  caption: string;
  fileName?: string;
  language?: string;
  saveAs: boolean;
  fingerprint?: string;
  /** Comes back with the answer: the user may have typed on. */
  version: number;
}

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    editorSaveScript: SavedScript & { content: string };
    /** A script was written. Nothing comes when the user cancels. */
    editorRenameScript: SavedScript & { fileName: string };
    /** With a file name the notebook was written there; else it is to be saved. */
    editorSaveNotebook:
      | {
          saveAs?: boolean;
          id?: string;
          fileName?: string;
          fingerprint?: string;
          content?: string;
          version?: number;
        }
      | undefined;
  }
}

export function canSave(tab: DocumentTab | undefined): boolean {
  if (!tab?.document.file) return false;
  // Its blocks and results have a format that it alone knows.
  const isNotebook = tab.entry.type === EntityType.Notebook;
  return !isNotebook || tab.document.requests?.editorSaveNotebook !== undefined;
}

/** The host writes the file and tells of it. Without a host, the browser takes it as a download. */
export async function saveDocument(tab: DocumentTab, saveAs: boolean): Promise<void> {
  const { document, entry } = tab;
  const { file, requests } = document;
  if (entry.type === EntityType.Notebook) {
    await requests?.editorSaveNotebook?.({ saveAs });
    return;
  }
  if (!file) return;
  const { fileName, fingerprint, version } = file;
  const content = writeText(await file.content(), file.format);
  const { language } = entry as ConnectionDocumentEntry;
  const { id } = entry;
  const caption = tabCaption(tab);
  if (appParameters.embedded) {
    const script = { id, caption, fileName, fingerprint, language, saveAs, version };
    requisitions.executeRemote("editorSaveScript", { ...script, content });
    return;
  }
  await saveTextAsFile(content, caption);
  file.savedVersion = version;
  tab.changed();
}
