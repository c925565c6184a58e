/*
 * Creates, renames and deletes connection folders, with the questions that this takes. Creating
 * and renaming share one prompt that repeats until the name fits, then change the storage, refresh
 * the parent in the tree and send a remote request to refresh that group. Deleting first lists
 * everything below the folder, asks if there is anything, and then removes that very list from the
 * bottom up.
 */
import { DialogHost } from "../../../app";
import { DialogResponseClosure, DialogType, errorText, pluralize, ui } from "../../../base";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import { type ConnectionGroupEntry, isGroup } from "../tree/catalogue-entries";
import { folderNameProblem } from "../tree/folder-paths";

interface NameQuestion {
  title: string;
  prompt: string;
  /** For who comes from a menu, without the home screen's folders in view. */
  description?: string[];
}

const purpose = ["A connection folder is an organizational unit for connections."];
const newFolder: NameQuestion = {
  title: "Create New Folder",
  prompt: "Enter the name of the new folder.",
};
export const newSubfolder: NameQuestion = {
  title: "Add Subfolder",
  prompt: "Enter the name of the new folder:",
  description: purpose,
};
const editFolder: NameQuestion = {
  title: "Edit Folder",
  prompt: "Enter the new name of the folder:",
  description: purpose,
};

/** Asks for a name until it fits. Nothing when the user gives up. */
async function promptForFolderName(
  parent: ConnectionGroupEntry,
  { description, prompt, title }: NameQuestion,
  current = "",
): Promise<string | undefined> {
  // The loop has no condition and ends by a return. The value carries the rejected name into the
  // next dialog, so the user can correct it instead of typing it again.
  for (let value = current || "folder"; ; ) {
    const { closure, values } = await DialogHost.showDialog({
      id: "connectionFolderPath",
      type: DialogType.Prompt,
      title,
      description,
      values: { prompt, placeholder: "Folder name", value },
    });
    if (closure !== DialogResponseClosure.Accept) return undefined;
    const name = (values?.input ?? "").trim();
    // An unchanged name counts as giving up. For a new folder the current name is empty, so
    // accepting an empty field ends the prompt without an error.
    if (name === current) return undefined;
    // The folder's own caption is left out, so that "sales" can be renamed to "Sales" although the
    // two count as the same name.
    const isTaken = parent.entries.some(
      (entry) => isGroup(entry) && entry.caption !== current && isSameName(entry.caption, name),
    );
    const problem =
      folderNameProblem(name) ??
      (isTaken ? `A folder named "${name}" already exists here.` : undefined);
    if (!problem) return name;
    void ui.showErrorMessage(problem);
    value = name;
  }
}

/** Answers the new folder, or nothing when the user gave up or it could not be made. */
export async function createFolder(
  parent: ConnectionGroupEntry,
  question = newFolder,
): Promise<ConnectionGroupEntry | undefined> {
  const name = await promptForFolderName(parent, question);
  if (name === undefined) return undefined;
  try {
    const { currentProfileId } = webSession;
    const { id } = parent.folderPath;
    const folder = await ShellInterface.dbConnections.addFolderPath(currentProfileId, name, id);
    // The refresh has to come before the search below, which looks for the new folder among the
    // parent's entries.
    await parent.refresh();
    requisitions.executeRemote("refreshConnectionGroup", parent.folderPath);
    // Found by id, so that the caller gets the entry that stands in the tree, not the record from
    // the storage.
    return parent.entries.filter(isGroup).find(({ folderPath }) => folderPath.id === folder.id);
  } catch (error) {
    void requisitions.execute("showError", `Cannot create folder: ${errorText(error)}`);
    return undefined;
  }
}

export async function renameFolder(group: ConnectionGroupEntry): Promise<void> {
  // A group without a parent is treated as lying at the top level.
  const { caption, folderPath, model, parent = model.rootGroup } = group;
  const name = await promptForFolderName(parent, editFolder, caption);
  if (name === undefined) return;
  await ShellInterface.dbConnections.renameFolderPath(folderPath.id, name);
  await parent.refresh();
  requisitions.executeRemote("refreshConnectionGroup", parent.folderPath);
}

/** Deletes a folder with all that is in it. Asks first, unless it is empty. */
export async function removeFolder(group: ConnectionGroupEntry): Promise<boolean> {
  const { model } = group;
  // The list of groups includes the folder itself, hence the minus one below: three groups mean
  // two subfolders. An empty folder leaves the contents empty and is removed without a question.
  const { connections, groups } = await model.flattenGroupList(group);
  const contents = [
    ...(groups.length > 1 ? [pluralize("subfolder", groups.length - 1)] : []),
    ...(connections.length > 0 ? [pluralize("connection", connections.length)] : []),
  ];
  if (contents.length > 0) {
    const { closure } = await DialogHost.showDialog({
      id: "deleteFolder",
      type: DialogType.Confirm,
      parameters: {
        title: "Confirmation",
        prompt: `Are you sure you want to remove the folder "${group.caption}", including all its contents? This operation cannot be reverted!`,
        accept: "Delete Folder",
        refuse: "Cancel",
        default: "Cancel",
      },
      description: [`The folder contains ${contents.join(" and ")}.`],
    });
    // Closing the dialog in any other way than by accepting keeps the folder.
    if (closure !== DialogResponseClosure.Accept) return false;
  }
  // A failure is shown and answered with false, so true means that the whole list was worked
  // through.
  try {
    // What lies deepest goes first. Nothing goes that has come since the question was asked.
    await model.changeEach(
      [...connections.reverse(), ...groups.reverse()],
      async (entry, changes) => {
        await model.dropItem(entry);
        await model.removeEntry(entry, changes);
      },
    );
    void ui.showInformationMessage(`The connection group "${group.caption}" has been deleted.`);
    return true;
  } catch (error) {
    void ui.showErrorMessage(`Error while executing the command: ${errorText(error)}`);
    return false;
  }
}

/** Names that differ in case or accents alone would look like one folder. */
function isSameName(left: string, right: string): boolean {
  // Base sensitivity makes "Café" and "cafe" equal, while "cafe" and "cafes" stay different.
  return left.localeCompare(right, undefined, { sensitivity: "base" }) === 0;
}
