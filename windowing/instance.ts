import { randomUUID } from "node:crypto";
import {
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";

export interface Claim {
  release(): void;
}

/**
 * Makes this process the only instance for a user-data folder. When another one lives there, it is told
 * of this start and the result is empty.
 *
 * The lock file names a socket and an id. Only a living instance answers there with that id: a process
 * number would not do, since numbers are given again.
 */
export async function claim(folder: string, onSecondStart: () => void): Promise<Claim | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = join(folder, "instance.lock");
  const own = await listen(onSecondStart);
  const draft = `${lock}.${own.id}`;
  writeFileSync(draft, JSON.stringify({ id: own.id, socket: own.socket }), { mode: 0o600 });
  try {
    for (let tries = 0; tries < 100; tries++) {
      if (takeLock(draft, lock)) {
        // Another start may just be moving away the stale lock that stood here before.
        if (tries) await delay(30);
        if (readLock(lock)?.id === own.id) return { release: () => release(lock, own) };
        continue;
      }
      const holder = readLock(lock);
      if (holder && holder.id !== own.id && (await greet(holder.socket)) === holder.id) {
        own.close();
        return undefined;
      }
      if (removeStale(lock, holder, `${draft}.${tries}`) && holder) {
        removeSocketFolder(holder.socket);
      }
      await delay(Math.random() * 20);
    }
    own.close();
    throw new Error(`The lock ${lock} cannot be taken.`);
  } finally {
    rmSync(draft, { force: true });
  }
}

interface Holder {
  id: string;
  socket: string;
}

interface Listener extends Holder {
  close(): void;
}

/** Answers later starts. The socket lies in a short path of its own: long ones are refused. */
async function listen(onSecondStart: () => void): Promise<Listener> {
  const id = randomUUID();
  const windows = process.platform === "win32";
  const socket = windows ? `\\\\.\\pipe\\${id}` : join(mkdtempSync(socketFolder), "socket");
  const server = createServer((connection) => {
    connection.on("error", () => {});
    connection.once("data", () => {
      connection.end(id);
      onSecondStart();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(socket, resolve);
  });
  server.unref();
  const close = () => {
    server.close();
    removeSocketFolder(socket);
  };
  return { id, socket, close };
}

const socketFolder = join(tmpdir(), "window-instance-");

/** Tells the holder of the lock of this start; the answer is its id. */
function greet(socket: string): Promise<string> {
  return new Promise((resolve) => {
    let answer = "";
    const connection = connect(socket, () => connection.write("start"));
    connection.setTimeout(3000, () => connection.destroy());
    connection.on("data", (data) => {
      answer += data;
    });
    connection.on("error", () => {});
    connection.on("close", () => resolve(answer));
  });
}

/** A link either comes into being whole or not at all, also with many starts at once. */
function takeLock(draft: string, lock: string): boolean {
  try {
    linkSync(draft, lock);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return false;
    throw error;
  }
}

function readLock(lock: string): Holder | undefined {
  try {
    return JSON.parse(readFileSync(lock, "utf8"));
  } catch {
    return undefined;
  }
}

/** Moves a dead instance's lock away. When it was another's after all, it is put back. */
function removeStale(lock: string, expected: Holder | undefined, grave: string): boolean {
  try {
    renameSync(lock, grave);
  } catch {
    return false;
  }
  const stale = readLock(grave)?.id === expected?.id;
  if (!stale) takeLock(grave, lock);
  rmSync(grave, { force: true });
  return stale;
}

function removeSocketFolder(socket: string): void {
  const folder = dirname(socket);
  if (folder.startsWith(socketFolder)) rmSync(folder, { recursive: true, force: true });
}

function release(lock: string, own: Listener): void {
  if (readLock(lock)?.id === own.id) rmSync(lock, { force: true });
  own.close();
}
