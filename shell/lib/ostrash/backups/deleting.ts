import { existsSync } from "node:fs";
import { rename, rm, rmdir } from "node:fs/promises";
import { join } from "node:path";
import { isBackup, isUsable, type Operation } from "./history";
import type { BackupHome } from "./home";
import { manifestName, readManifest } from "./program/manifest";
import { sumsFile } from "./program/stored-files";
import { failureText, timeText } from "./texts";

/** What a backup's manifest is called while it is being deleted: half of one must never look whole. */
const goneManifest = `${manifestName}.deleted`;

/** Deletes a backup with its files, or only the entry of anything else. */
export async function deleteEntry(home: BackupHome, id: string): Promise<void> {
  const operation = home.history.find(id);
  const problem = inUse(home, operation);
  if (problem) throw new Error(problem);
  const folder = isBackup(operation) ? ownFolderOf(home, operation) : undefined;
  if (folder && existsSync(join(folder, manifestName))) {
    try {
      await rename(join(folder, manifestName), join(folder, goneManifest));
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
  if (folder) await removeBackup(folder);
  await rm(home.logOf(operation), { force: true });
  home.history.remove(operation.id);
}

/** Removes what the backup has made. Its folder stays when the user has saved files there. */
async function removeBackup(folder: string): Promise<void> {
  const manifest = join(folder, goneManifest);
  if (existsSync(manifest)) {
    for (const { name, stored } of readManifest(folder, goneManifest).files) {
      for (const file of [join(folder, stored), sumsFile(folder, name)]) {
        await rm(file, { force: true });
      }
    }
    await rm(manifest);
  }
  await rmdir(folder).catch(() => {});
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
