import { DialogHost } from "../../../app";
import { type ConnectionDetails, DialogResponseClosure, DialogType, uuid } from "../../../base";
import { requisitions } from "../../../messaging";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { connectionCommands, newSessionCommand } from "./menu-entries";

interface ConnectionActionsOwner {
  /** Opens the editor, for a copy when the connection shall be a new one. */
  edit(details: ConnectionDetails, isNew: boolean): Promise<void>;
  remove(entry: ConnectionEntryImpl): void;
}

/** Does with a connection what its tile, its menu or another part of the page asks for. */
export class ConnectionActions {
  constructor(private readonly owner: ConnectionActionsOwner) {}

  run = async (
    action: string,
    entry: ConnectionEntryImpl,
    { editor }: { editor?: string } = {},
  ): Promise<void> => {
    const { details } = entry;
    switch (action) {
      case "edit":
      case "duplicate":
        await this.owner.edit(details, action === "duplicate");
        break;
      case "remove":
        if (await confirmRemoval(entry)) this.owner.remove(entry);
        break;
      case "open":
      case "open:script":
      case "open:notebook": {
        const initialEditor = action.split(":")[1] ?? editor ?? "default";
        const request = { connection: entry, createNewWorkspace: true, initialEditor };
        void requisitions.execute("openConnectionWorkspace", request);
        requisitions.executeRemote("selectConnectionWorkspace", { connectionId: details.id });
        break;
      }
      case newSessionCommand: {
        const session = { sessionId: uuid(), dbConnectionId: details.id, caption: entry.caption };
        await requisitions.execute("openSession", session);
        break;
      }
      default:
        await connectionCommands.get(action)?.(entry);
    }
  };
}

async function confirmRemoval({ caption }: ConnectionEntryImpl): Promise<boolean> {
  const { closure } = await DialogHost.showDialog({
    id: "deleteConnection",
    type: DialogType.Confirm,
    parameters: {
      prompt: `You are about to remove the connection "${caption}" from the list.`,
      refuse: "Cancel",
      accept: "Confirm",
      default: "Cancel",
    },
  });
  return closure === DialogResponseClosure.Accept;
}
