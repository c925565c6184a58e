/*
 * Moves a connection or a folder to another folder and builds the menu that offers the targets.
 * Each menu command ends in moveEntry, which changes the storage first and the tree after that,
 * then refreshes both the old and the new parent. Walking up the parents serves to name a folder's
 * path and to keep a folder from being moved into itself.
 */
import type { SubMenu } from "../../../app/commands/command-menu";
import type { Command } from "../../../app/commands/commands";
import { type ConnectionDetails, errorText } from "../../../base";
import { Assets } from "../../../controls";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import {
  type CatalogueEntry,
  type ConnectionGroupEntry,
  isConnection,
  isGroup,
  putInto,
  rootFolderId,
} from "../tree/catalogue-entries";
import type { CdmEntry } from "../tree/cdm-entry";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import { folderPathOf } from "../tree/folder-paths";
import { createFolder } from "./folder-changes";

/** The way to a folder from the top level, which is "/". */
export function connectionGroupPath(group?: ConnectionGroupEntry): string {
  const captions: string[] = [];
  // Stops at the group without a parent, whose caption is left out. For B in A the captions are
  // "A" and "B"; for the top level there are none.
  for (let above = group; above?.parent; above = above.parent) captions.unshift(above.caption);
  return folderPathOf(captions);
}

/** The folders that an entry can go to. */
export async function moveMenu(
  entry: CatalogueEntry,
  model: ConnectionDataModel,
): Promise<SubMenu<CdmEntry>> {
  const moveTo = (title: string, group: ConnectionGroupEntry): Command<CdmEntry> => ({
    id: `move:${group.folderPath.id}`,
    title,
    run: () => moveEntry(entry, group, model),
  });
  const parent = (entry.parent as ConnectionGroupEntry | undefined) ?? model.rootGroup;
  // Leaves out the folder where the entry already is, the entry itself and all below it. The
  // numeric order puts "Folder 2" before "Folder 10".
  const targets = (await model.groupList())
    .filter((group) => group !== parent && !isInside(group, entry))
    .map((group) => moveTo(connectionGroupPath(group), group))
    .sort((left, right) => left.title.localeCompare(right.title, undefined, { numeric: true }));
  // Added after the sorting, so that the top level stays first.
  if (parent.folderPath.id !== rootFolderId) targets.unshift(moveTo("/", model.rootGroup));
  const newFolder: Command<CdmEntry> = {
    id: "move:newFolder",
    title: "New Folder…",
    run: async () => {
      // The new folder is made beside the entry, in its present parent. Giving up the name leaves
      // the entry where it is.
      const target = await createFolder(parent);
      if (target) await moveEntry(entry, target, model);
    },
  };
  return {
    title: "Move to Folder",
    icon: Assets.file.folderIcon,
    entries: [...targets, ...(targets.length > 0 ? ["-" as const] : []), newFolder],
  };
}

export async function moveEntry(
  entry: CatalogueEntry,
  target: ConnectionGroupEntry,
  model: ConnectionDataModel,
): Promise<void> {
  const source = (entry.parent as ConnectionGroupEntry | undefined) ?? model.rootGroup;
  // Checked here too, since not every caller has to come through the filtered menu. A folder put
  // below itself would make a loop of parents.
  if (source === target || isInside(target, entry)) return;
  const { dbConnections } = ShellInterface;
  let record: ConnectionDetails | undefined;
  try {
    if (isConnection(entry)) {
      // A copy, so the entry keeps its old path if the update fails.
      record = { ...entry.details, folderPath: connectionGroupPath(target) };
      const { currentProfileId } = webSession;
      await dbConnections.updateDbConnection(currentProfileId, record, target.folderPath.id);
    } else {
      await dbConnections.moveFolder(entry.folderPath.id, target.folderPath.id);
    }
  } catch (error) {
    const what = isGroup(entry) ? "folder" : "DB connection";
    void requisitions.execute("showError", `Cannot move ${what}: ${errorText(error)}`);
    // The tree has not been touched yet and still matches the storage.
    return;
  }
  putInto(target, entry);
  for (const group of [source, target]) {
    await group.refresh();
    requisitions.executeRemote("refreshConnectionGroup", group.folderPath);
  }
  // Set for a connection alone; a moved folder is covered by the two refreshes.
  if (record) requisitions.executeRemote("connectionUpdated", record);
}

function isInside(group: ConnectionGroupEntry, entry: CatalogueEntry): boolean {
  // The walk starts with the group itself, so a folder counts as inside itself.
  for (let above: ConnectionGroupEntry | undefined = group; above; above = above.parent) {
    if (above === entry) return true;
  }
  return false;
}
