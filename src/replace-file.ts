import { randomUUID } from "node:crypto";
import {
  chmodSync,
  constants,
  realpathSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs";
import {
  access,
  type FileHandle,
  open,
  readlink,
  realpath,
  rename,
  rm,
  stat,
} from "node:fs/promises";
import { dirname, join, resolve } from "node:path";

/**
 * Gives a file new content, whole or not at all: when the disk is full, the old text is still there.
 * Links to the file, its owner and its rights stay as they are.
 */
export async function replaceFile(path: string, content: string | Uint8Array) {
  const file = await withoutLinks(path);
  const old = await stat(file).catch(() => undefined);
  // A file in its folder can be replaced even when it is protected against writing.
  if (old) await access(file, constants.W_OK);
  const bytes = Buffer.from(content);
  if (old && (!old.isFile() || old.nlink > 1)) {
    await overwrite(file, old, bytes);
    return;
  }
  const copy = join(dirname(file), `.${randomUUID()}.tmp`);
  try {
    await writeCopy(copy, old, bytes);
    await rename(copy, file);
    await flushFolder(dirname(file));
  } catch (error) {
    await rm(copy, { force: true });
    const { code, message } = error as NodeJS.ErrnoException;
    // The folder may be closed to new files, or the owner be somebody else.
    if (old && ["EACCES", "EPERM", "EBUSY"].includes(code ?? "")) await overwrite(file, old, bytes);
    else throw new Error(message.replace(copy, path), { cause: error });
  }
}

/** After a power cut the old file could be back otherwise. Not every file system can do it. */
async function flushFolder(folder: string) {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** The same for a small file of the host's own, done on return: the host may be about to end. */
export function replaceFileNow(path: string, text: string, mode: number) {
  const old = statSync(path, { throwIfNoEntry: false });
  const file = old ? realpathSync(path) : path;
  const copy = `${file}.new`;
  try {
    writeFileSync(copy, text, { mode, flush: true });
    if (old) chmodSync(copy, old.mode);
    renameSync(copy, file);
  } catch (error) {
    rmSync(copy, { force: true });
    throw error;
  }
}

/** Where a link leads, also when nothing is there yet. */
async function withoutLinks(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    const target = await readlink(path).catch(() => undefined);
    return target === undefined ? path : withoutLinks(resolve(dirname(path), target));
  }
}

async function writeCopy(copy: string, old: Stats | undefined, bytes: Buffer) {
  const handle = await open(copy, "wx");
  try {
    await handle.writeFile(bytes);
    if (old) {
      await handle.chown(old.uid, old.gid);
      await handle.chmod(old.mode);
    }
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Writes what is longer than before first: only that needs room on the disk. */
async function overwrite(file: string, old: Stats, bytes: Buffer) {
  const handle = await open(file, constants.O_WRONLY);
  try {
    if (!old.isFile()) {
      await handle.writeFile(bytes);
      return;
    }
    try {
      await writeAt(handle, old.size, bytes.subarray(old.size));
    } catch (error) {
      await handle.truncate(old.size);
      throw error;
    }
    await writeAt(handle, 0, bytes.subarray(0, old.size));
    await handle.truncate(bytes.length);
    await handle.sync();
  } finally {
    await handle.close();
  }
}

async function writeAt(handle: FileHandle, position: number, bytes: Buffer) {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await handle.write(bytes, done, undefined, position + done);
    done += bytesWritten;
  }
}
