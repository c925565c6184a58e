/*
 * Shows the action menu for a tile of the home screen, one for connections and another for
 * folders. `open()` first waits for the entry that moves the tile to a folder, then builds the
 * entries, keeps them in a field and opens the matching menu, which gets at them through
 * `entriesOf`. The entries therefore have to be set before the menu opens.
 */
import { Component, createRef, type ReactNode } from "react";
import { CommandMenu, type MenuEntry } from "../../../app/commands/command-menu";
import { offered } from "../../../app/commands/commands";
import { type CatalogueEntry, isGroup } from "../tree/catalogue-entries";
import type { CdmEntry, TreeCommands } from "../tree/cdm-entry";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import { moveMenu } from "./folder-moves";

interface TileMenusProperties {
  commands: TreeCommands;
  /**
   * A function, so that `open()` asks for the model at each opening and doesn't keep one from
   * earlier.
   */
  model(): ConnectionDataModel;
}

type Entries = readonly MenuEntry<CdmEntry>[];

/** The action menus of connections and folders on the home screen. */
export class TileMenus extends Component<TileMenusProperties> {
  private readonly connectionMenuRef = createRef<CommandMenu<CdmEntry>>();
  private readonly groupMenuRef = createRef<CommandMenu<CdmEntry>>();
  private entries: Entries = [];
  /** Only the menu that was asked for last opens. */
  private requestId = 0;

  async open(entry: CatalogueEntry, anchor: DOMRect, byKeyboard: boolean): Promise<void> {
    const requestId = ++this.requestId;
    const moveToFolder = await moveMenu(entry, this.props.model());
    // The wait above can be overtaken: with two calls in a row the counter stands at 2 when the
    // first one, with 1, gets here, and it gives up without touching the entries of the second.
    if (requestId !== this.requestId) return;
    const menuOf = isGroup(entry) ? groupMenu : connectionMenu;
    this.entries = menuOf(this.props.commands, moveToFolder);
    const menu = isGroup(entry) ? this.groupMenuRef : this.connectionMenuRef;
    menu.current?.open(entry, anchor, byKeyboard);
  }

  override render(): ReactNode {
    // Reads the field when it is called, not when this is drawn: setting `entries` causes no new
    // rendering.
    const entriesOf = () => this.entries;
    return (
      <>
        <CommandMenu
          ref={this.connectionMenuRef}
          id="connectionTileActionMenu"
          entriesOf={entriesOf}
        />
        <CommandMenu ref={this.groupMenuRef} id="groupTileActionMenu" entriesOf={entriesOf} />
      </>
    );
  }
}

export const migrationCommand = "vyr.startOstraCloudMigrationAssistant";
const newSessionCommand = "vyr.newSessionUsingConnection";

function connectionMenu(commands: TreeCommands, moveToFolder: MenuEntry<CdmEntry>): Entries {
  return [
    offered(commands, "Connect with New SQL Script", "vyr.openConnection:script"),
    offered(commands, "Connect with New Notebook", "vyr.openConnection:notebook"),
    "-",
    offered(commands, "Edit Connection…", "vyr.editConnection"),
    offered(commands, "Duplicate Connection…", "vyr.duplicateConnection"),
    moveToFolder,
    "-",
    offered(commands, "Start Ostra Cloud Migration Assistant", migrationCommand),
    offered(commands, "Open New Ostra Shell Console for this Connection", newSessionCommand),
    "-",
    offered(commands, "Delete Connection…", "vyr.removeConnection"),
  ];
}

function groupMenu(commands: TreeCommands, moveToFolder: MenuEntry<CdmEntry>): Entries {
  return [moveToFolder, "-", offered(commands, "Delete Folder…", "vyr.removeFolder")];
}
