import type { TreeCommand } from "../../../app/commands/commands";
import { ui } from "../../../base";
import { requisitions } from "../../../messaging";
import type { CdmEntry } from "../../connections/tree/cdm-entry";

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    /** For the editor on the screen: runs a text in a block of its own. */
    editorRunCode: { code: string; language: string };
  }
}

/** Shows the page of a connection, or opens one. False when the user has given up meanwhile. */
export function showPageOf({ connection }: CdmEntry): Promise<boolean> {
  if (!connection) return Promise.resolve(false);
  return requisitions.execute("showPage", { connectionId: connection.details.id });
}

/** Puts a text at the caret of the page's editor. */
async function insertIntoEditor(entry: CdmEntry, text: string): Promise<void> {
  if (!(await showPageOf(entry))) return;
  // Offered until the editor is there to take it.
  await requisitions.execute("job", [{ requestType: "editorInsertText", parameter: text }]);
}

/** The same text for the clipboard and for the editor: two commands. */
export function textCommands(
  id: string,
  copied: string,
  textOf: (entry: CdmEntry) => Promise<string> | string,
  isEnabled?: (entry: CdmEntry) => boolean,
  endInEditor = "",
): TreeCommand<CdmEntry>[] {
  return [
    {
      id: `${id}ToClipboard`,
      title: "Copy to Clipboard",
      isEnabled,
      run: async (entry) => {
        await requisitions.writeToClipboard(await textOf(entry));
        // A folder's name is nothing that anybody waits for.
        if (entry.connection) void ui.showInformationMessage(copied);
        return undefined;
      },
    },
    {
      id: `${id}ToEditor`,
      title: "Send to SQL Editor",
      isEnabled,
      run: async (entry) => {
        await insertIntoEditor(entry, (await textOf(entry)) + endInEditor);
        return undefined;
      },
    },
  ];
}
