import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { isBackup, isUsable, type Operation } from "./history";
import type { BackupHome } from "./home";
import { failureText, timeText } from "./texts";

/** Where a backup lies while it is being deleted: half of one must never look whole. */
const goneFolder = (folder: string) => `${folder}.deleted`;

/** Deletes a backup with its files, or only the entry of anything else. */
export async function deleteEntry(home: BackupHome, id: string): Promise<void> {
  const operation = home.history.find(id);
  const problem = inUse(home, operation);
  if (problem) throw new Error(problem);
  const folder = isBackup(operation) ? ownFolderOf(home, operation) : undefined;
  if (folder && existsSync(folder)) {
    try {
      await rename(folder, goneFolder(folder));
    } catch (error) {
      throw new Error(failureText(error), { cause: error });
    }
  }
  try {
    home.history.save({ ...operation, state: "deleting" });
  } catch {
    // On a full disk only the files' end makes room for a note.
  }
  await clearDeleted(home, operation);
}

/** Removes what is left of an entry. */
export async function clearDeleted(home: BackupHome, operation: Operation): Promise<void> {
  const folder = ownFolderOf(home, operation);
  if (folder) await rm(goneFolder(folder), { recursive: true, force: true });
  await rm(home.logOf(operation), { force: true });
  home.history.remove(operation.id);
}

/** Nothing when an entry names a folder elsewhere: that belongs to somebody else, and the entry can go. */
function ownFolderOf(home: BackupHome, operation: Operation): string | undefined {
  if (!operation.folder) return undefined;
  try {
    return home.folderOf(operation);
  } catch (error) {
    // A disk that cannot be read says nothing of whose it is.
    if ((error as NodeJS.ErrnoException).code !== undefined) throw error;
    return undefined;
  }
}

function inUse(home: BackupHome, { id, state }: Operation): string | undefined {
  const others = home.history.list();
  const isWorking = home.isLocked;
  if (state === "running" && isWorking) return "It is still running.";
  const later = others.filter((one) => one.subject === id && isUsable(one));
  if (later.length > 0) {
    const times = later.map(({ startedAt }) => timeText(startedAt)).join(", ");
    return `Later backups build upon this one: ${times}. Delete them first.`;
  }
  const isUsed = others.some(({ state, subject }) => state === "running" && subject === id);
  return isWorking && isUsed ? "Another operation works with this backup." : undefined;
}
