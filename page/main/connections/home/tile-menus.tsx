import { Component, createRef, type ReactNode } from "react";
import { ComponentPlacement, sleep } from "../../../base";
import { Menu, type MenuItemProperties } from "../../../controls";
import { requisitions } from "../../../messaging";
import {
  type CatalogueEntry,
  type ConnectionGroupEntry,
  isConnection,
  isGroup,
} from "../tree/catalogue-entries";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { createFolder, removeFolder } from "./folder-changes";
import { moveEntry, moveTarget, moveTargets } from "./folder-moves";
import {
  connectionCommands,
  connectionTileMenu,
  groupTileMenu,
  type MenuEntry,
  menuItems,
  moveToFolderMenu,
  newSessionCommand,
} from "./menu-entries";

export interface TileMenusProperties {
  model(): ConnectionDataModel;
  /** Runs what is not about folders. */
  onConnectionCommand(command: string, entry: ConnectionEntryImpl): Promise<void>;
}

/** The action menus of connections and folders on the home screen. */
export class TileMenus extends Component<TileMenusProperties, { moveTargets: MenuEntry[] }> {
  override state = { moveTargets: [] as MenuEntry[] };

  private readonly connectionMenuRef = createRef<Menu>();
  private readonly groupMenuRef = createRef<Menu>();
  /** Only the menu that was asked for last opens. */
  private requestId = 0;

  async open(entry: CatalogueEntry, anchor: DOMRect, byKeyboard: boolean): Promise<void> {
    const requestId = ++this.requestId;
    const targets = await moveTargets(entry, this.props.model());
    if (requestId !== this.requestId) return;
    this.setState({ moveTargets: targets }, () => {
      if (requestId !== this.requestId) return;
      const menu = isGroup(entry) ? this.groupMenuRef : this.connectionMenuRef;
      menu.current?.open(anchor, byKeyboard, undefined, entry);
    });
  }

  override render(): ReactNode {
    const moveToFolder = moveToFolderMenu(this.state.moveTargets);
    return (
      <>
        <Menu
          ref={this.connectionMenuRef}
          id="connectionTileActionMenu"
          placement={ComponentPlacement.BottomRight}
          isItemDisabled={isUnknownCommand}
          onItemClick={this.handleItem}
        >
          {menuItems(connectionTileMenu(moveToFolder))}
        </Menu>
        <Menu
          ref={this.groupMenuRef}
          id="groupTileActionMenu"
          placement={ComponentPlacement.BottomRight}
          onItemClick={this.handleItem}
        >
          {menuItems(groupTileMenu(moveToFolder))}
        </Menu>
      </>
    );
  }

  private handleItem = (
    { children, command }: Readonly<MenuItemProperties>,
    _altActive: boolean,
    entry: unknown,
  ): boolean => {
    if (children || !command) return false;
    void this.run(command.command, entry as CatalogueEntry);
    return true;
  };

  private async run(command: string, entry: CatalogueEntry): Promise<void> {
    // A closing menu gives the focus back. A dialog must open after that, to know who had it.
    await sleep(20);
    const model = this.props.model();
    if (command === "move:newFolder") {
      const parent = (entry.parent as ConnectionGroupEntry | undefined) ?? model.rootGroup;
      const target = await createFolder(parent);
      if (target) await moveEntry(entry, target, model);
    } else if (command.startsWith("move:")) {
      await moveEntry(entry, await moveTarget(command, model), model);
    } else if (isConnection(entry)) {
      await this.props.onConnectionCommand(command, entry);
    } else {
      await removeFolder(entry);
    }
  }
}

/** Commands of features that this version lacks are shown, but cannot be chosen. */
function isUnknownCommand({ command }: MenuItemProperties): boolean {
  const id = command?.command ?? "";
  if (id === newSessionCommand) return requisitions.registrations("openSession") === 0;
  return id.startsWith("vyr.") && !connectionCommands.has(id);
}
