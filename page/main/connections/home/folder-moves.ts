import { type ConnectionDetails, errorText } from "../../../base";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import {
  type CatalogueEntry,
  type ConnectionGroupEntry,
  isConnection,
  isGroup,
  rootFolderId,
} from "../tree/catalogue-entries";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import { folderPathOf } from "../tree/folder-paths";
import type { MenuEntry } from "./menu-entries";

/** The way to a folder from the top level, which is "/". */
export function connectionGroupPath(group?: ConnectionGroupEntry): string {
  const captions: string[] = [];
  for (let above = group; above?.parent; above = above.parent) captions.unshift(above.caption);
  return folderPathOf(captions);
}

/** The folders that an entry can go to, as entries of a menu. */
export async function moveTargets(
  entry: CatalogueEntry,
  model: ConnectionDataModel,
): Promise<MenuEntry[]> {
  const groups = await model.groupList();
  const canTake = (group: ConnectionGroupEntry) =>
    group !== entry.parent && !isInside(group, entry);
  const isAtTop =
    !entry.parent || (entry.parent as ConnectionGroupEntry).folderPath.id === rootFolderId;
  return [
    ...(isAtTop ? [] : [{ title: "/", command: "move:root" }]),
    ...groups
      .filter(canTake)
      .map((group) => ({
        title: connectionGroupPath(group),
        command: `move:folder:${group.folderPath.id}`,
      }))
      .sort((left, right) => left.title.localeCompare(right.title)),
  ];
}

/** The folder that a command of the menu stands for. */
export async function moveTarget(
  command: string,
  model: ConnectionDataModel,
): Promise<ConnectionGroupEntry> {
  const id = Number(/^move:folder:(\d+)$/.exec(command)?.[1]);
  const groups = Number.isNaN(id) ? [] : await model.groupList();
  return groups.find(({ folderPath }) => folderPath.id === id) ?? model.rootGroup;
}

export async function moveEntry(
  entry: CatalogueEntry,
  target: ConnectionGroupEntry,
  model: ConnectionDataModel,
): Promise<void> {
  const source = (entry.parent as ConnectionGroupEntry | undefined) ?? model.rootGroup;
  if (source === target || isInside(target, entry)) return;
  const { dbConnections } = ShellInterface;
  let record: ConnectionDetails | undefined;
  try {
    if (isConnection(entry)) {
      record = { ...entry.details, folderPath: connectionGroupPath(target) };
      const { currentProfileId } = webSession;
      await dbConnections.updateDbConnection(currentProfileId, record, target.folderPath.id);
    } else {
      await dbConnections.moveFolder(entry.folderPath.id, target.folderPath.id);
    }
  } catch (error) {
    const what = isGroup(entry) ? "folder" : "DB connection";
    void requisitions.execute("showError", `Cannot move ${what}: ${errorText(error)}`);
    return;
  }
  for (const group of [source, target]) {
    await group.refresh();
    requisitions.executeRemote("refreshConnectionGroup", group.folderPath);
  }
  if (record) requisitions.executeRemote("connectionUpdated", record);
}

function isInside(group: ConnectionGroupEntry, entry: CatalogueEntry): boolean {
  for (let above: ConnectionGroupEntry | undefined = group; above; above = above.parent) {
    if (above === entry) return true;
  }
  return false;
}
