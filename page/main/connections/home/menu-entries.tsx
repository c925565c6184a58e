import type { ReactElement } from "react";
import { Assets, type IconGlyph, MenuItem } from "../../../controls";
import type { ConnectionEntryImpl } from "../tree/connection-entry";

/** An entry of a menu as data, for whoever offers the same commands. */
export interface MenuEntry {
  /** "-" makes a separator. */
  title: string;
  command: string;
  id?: string;
  icon?: string | IconGlyph;
  children?: MenuEntry[];
}

/**
 * Commands for a connection that features bring along, by id. Menus and tiles offer only those
 * that are here.
 */
export const connectionCommands = new Map<string, (entry: ConnectionEntryImpl) => unknown>();

export const migrationCommand = "vyr.startOstraCloudMigrationAssistant";
export const newSessionCommand = "vyr.newSessionUsingConnection";

const separator: MenuEntry = { title: "-", command: "" };

export function connectionTileMenu(moveToFolder: MenuEntry): MenuEntry[] {
  return [
    { title: "Connect with New SQL Script", command: "open:script" },
    { title: "Connect with New Notebook", command: "open:notebook" },
    separator,
    { title: "Edit Connection…", command: "edit" },
    { title: "Duplicate Connection…", command: "duplicate" },
    moveToFolder,
    separator,
    { title: "Start Ostra Cloud Migration Assistant", command: migrationCommand },
    { title: "Open New Ostra Shell Console for this Connection", command: newSessionCommand },
    separator,
    { title: "Delete Connection…", command: "remove", id: "remove" },
  ];
}

export function groupTileMenu(moveToFolder: MenuEntry): MenuEntry[] {
  return [moveToFolder, separator, { title: "Delete Folder…", command: "removeFolder" }];
}

export const browserMenu: readonly MenuEntry[] = [
  { title: "Export Connections...", command: "exportConnections" },
  { title: "Import Connections...", command: "importConnections" },
  {
    title: "Import Ostra Davenloft 8 connections file...",
    command: "importDavenloftConnections",
  },
];

/** The sub-menu with the folders that an entry can be moved to. */
export function moveToFolderMenu(targets: MenuEntry[]): MenuEntry {
  return {
    title: "Move to Folder",
    command: "",
    icon: Assets.file.folderIcon,
    children: [
      ...targets,
      ...(targets.length > 0 ? [separator] : []),
      { title: "New Folder…", command: "move:newFolder" },
    ],
  };
}

export function menuItems(entries: readonly MenuEntry[]): ReactElement[] {
  return entries.map(({ children, command, icon, id, title }, index) => (
    <MenuItem
      // biome-ignore lint/suspicious/noArrayIndexKey: separators have nothing of their own
      key={index}
      id={id}
      icon={icon}
      command={{ title, command }}
    >
      {children && menuItems(children)}
    </MenuItem>
  ));
}
