import { appParameters, errorText, ui } from "../../../base";
import { type HubHandlers, requisitions } from "../../../messaging";
import type { ConnectionPage } from "../../documents/open-document";
import { Chat } from "./chat";
import { optionsFrom } from "./chat-options";

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    showSaveDialog: {
      id: string;
      title: string;
      saveLabel: string;
      filters: Record<string, string[]>;
    };
  }
}

const saveId = "saveChatOptions";
const loadId = "loadChatOptions";
const filters = { VantorChatOptions: ["json"] };

/** Only the host can name files to the backend. */
export function askToSave(): void {
  if (!appParameters.embedded) return;
  const texts = { title: "Save Chat Profile", saveLabel: "Save" };
  requisitions.executeRemote("showSaveDialog", { id: saveId, ...texts, filters });
}

export function askToLoad(): void {
  if (!appParameters.embedded) return;
  requisitions.executeRemote("showOpenDialog", {
    id: loadId,
    title: "Load Chat Profile",
    openLabel: "Load",
    canSelectFiles: true,
    canSelectFolders: false,
    canSelectMany: false,
    filters,
  });
}

/** Takes the host's answer to both. */
export const takeChatFile =
  (page: ConnectionPage): NonNullable<HubHandlers["selectFile"]> =>
  async ({ file, resourceId }) => {
    if (resourceId !== saveId && resourceId !== loadId) return false;
    if (file.length !== 1) return true;
    const [{ path }] = file;
    const { quor } = page.connection.backend;
    const chat = Chat.of(page);
    try {
      if (resourceId === saveId) {
        await quor.saveVeskChatOptions(path, { ...chat.options });
        void ui.showInformationMessage(
          `The Vantor options have been saved successfully to ${path}`,
        );
      } else {
        const options = optionsFrom(await quor.loadVeskChatOptions(path));
        if (!options) throw new Error(`"${path}" holds no chat options.`);
        chat.begin(options);
        void ui.showInformationMessage(
          `The Vantor options have been loaded successfully from ${path}`,
        );
      }
    } catch (error) {
      const command = resourceId === saveId ? "save_chat_options" : "load_chat_options";
      const start = `ScriptingError: cogna.${command}: \nException: `;
      const text = errorText(error);
      void ui.showErrorMessage(
        text.startsWith(start) ? `Error: ${text.slice(start.length)}` : text,
      );
    }
    return true;
  };
