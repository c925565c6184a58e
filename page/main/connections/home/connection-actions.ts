import { DialogHost } from "../../../app";
import { runCommand } from "../../../app/commands/commands";
import { type ConnectionDetails, DialogResponseClosure, DialogType } from "../../../base";
import { requisitions } from "../../../messaging";
import type { TreeCommands } from "../tree/cdm-entry";
import type { ConnectionEntryImpl } from "../tree/connection-entry";

interface ConnectionActionsOwner {
  commands: TreeCommands;
  /** Opens the editor, for a copy when the connection shall be a new one. */
  edit(details: ConnectionDetails, isNew: boolean): Promise<void>;
  remove(entry: ConnectionEntryImpl): void;
}

/** Does with a connection what its tile or another part of the page asks for. */
export class ConnectionActions {
  /** Connections whose pages are on their way. */
  readonly opening = new Set<string>();

  constructor(private readonly owner: ConnectionActionsOwner) {}

  run = async (
    action: string,
    entry: ConnectionEntryImpl,
    { editor = "default" }: { editor?: string } = {},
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
      case "open": {
        const request = { connection: entry, createNewWorkspace: true, initialEditor: editor };
        this.opening.add(entry.id);
        void requisitions
          .execute("openConnectionWorkspace", request)
          .finally(() => this.opening.delete(entry.id));
        requisitions.executeRemote("selectConnectionWorkspace", { connectionId: details.id });
        break;
      }
      default: {
        const command = this.owner.commands.get(action);
        if (command) await runCommand(command, entry);
      }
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
