import type { TreeCommand } from "../../../app/commands/commands";
import { ui } from "../../../base";
import { requisitions } from "../../../messaging";
import type { CdmEntry } from "../../connections/tree/cdm-entry";

/** The same text for the clipboard and for the editor: two commands. */
export function textCommands(
  id: string,
  copied: string,
  textOf: (entry: CdmEntry, inEditor: boolean) => Promise<string> | string,
  isEnabled?: (entry: CdmEntry) => boolean,
): TreeCommand<CdmEntry>[] {
  return [
    {
      id: `${id}ToClipboard`,
      title: "Copy to Clipboard",
      isEnabled,
      run: async (entry) => {
        await requisitions.writeToClipboard(await textOf(entry, false));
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
        const { connection } = entry;
        const text = Promise.resolve(textOf(entry, true));
        if (connection) await requisitions.execute("editorInsertText", { connection, text });
        return undefined;
      },
    },
  ];
}
