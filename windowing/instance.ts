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
import { hostname } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { socketRoot } from "./chromium";

export interface Claim {
  release(): void;
}

/**
 * Makes this process the only instance for a user-data folder. When another one lives there, it is told
 * of this start and the result is empty.
 *
 * The lock file names its holder's process and a socket to talk to it. Whoever is there but silent has
 * only been suspended or waits for a slow disk, and keeps the lock.
 */
export async function claim(folder: string, onSecondStart: () => void): Promise<Claim | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = join(folder, "instance.lock");
  const own = await listen(onSecondStart);
  const draft = `${lock}.${own.id}`;
  const { close: _, ...holder } = own;
  writeFileSync(draft, JSON.stringify(holder), { mode: 0o600 });
  try {
    for (let tries = 0; tries < 100; tries++) {
      if (takeLock(draft, lock)) {
        // Another start may just be moving away the stale lock that stood here before.
        if (tries) await delay(30);
        if (readLock(lock)?.id === own.id) return { release: () => release(lock, own) };
        continue;
      }
      const holder = readLock(lock);
      if (holder && holder.id !== own.id && (await tell(holder, lock))) {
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

interface Holder extends Partial<Place> {
  id: string;
  socket: string;
}

/** Where a process runs. Numbers are given again, so its beginning belongs to it. */
interface Place {
  pid: number;
  beginning: string;
  boot: string;
  machine: string;
  /** For those who read it. */
  host: string;
}

/** Undefined where the system has no such files: there the socket alone has to do. */
function ownPlace(): Place | undefined {
  const beginning = beginningOf(process.pid);
  const boot = read("/proc/sys/kernel/random/boot_id");
  const host = hostname();
  const machine = read("/etc/machine-id") || host;
  return beginning && boot ? { pid: process.pid, beginning, boot, machine, host } : undefined;
}

/** Undefined for a process that has ended, also when nobody has noticed yet. */
function beginningOf(pid: number): string | undefined {
  const text = read(`/proc/${pid}/stat`);
  const [state, ...values] = text.slice(text.lastIndexOf(")") + 2).split(" ");
  return state === "Z" || state === "X" ? undefined : values[18];
}

function read(file: string): string {
  try {
    return readFileSync(file, "utf8").trim();
  } catch {
    return "";
  }
}

interface Listener extends Holder {
  close(): void;
}

/** Hears of later starts. The socket lies in a short path of its own: long ones are refused. */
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
  const place = ownPlace();
  // For those who don't find the socket: temporary folders are cleaned now and then.
  if (place) process.on("SIGUSR2", onSecondStart);
  const close = () => {
    process.off("SIGUSR2", onSecondStart);
    server.close();
    removeSocketFolder(socket);
  };
  return { id, socket, ...place, close };
}

const socketFolder = join(socketRoot(), "window-instance-");

/** Tells the holder of the lock of this start. False when there is none any more. */
async function tell(holder: Holder, lock: string): Promise<boolean> {
  if (await greet(holder.socket)) return true;
  const own = ownPlace();
  if (!own || !holder.pid) return false;
  if (holder.boot === own.boot) {
    if (beginningOf(holder.pid) !== holder.beginning) return false;
    process.kill(holder.pid, "SIGUSR2");
    return true;
  }
  if (holder.machine === own.machine) return false;
  throw new Error(
    `The program runs on "${holder.host}" with the same folder. End it there, or remove ${lock} if it has ended.`,
  );
}

/** Whether somebody answers, or has at least not gone. */
function greet(socket: string): Promise<boolean> {
  return new Promise((resolve) => {
    const connection = connect(socket, () => connection.write("start"));
    connection.setTimeout(3000, () => {
      resolve(!connection.connecting);
      connection.destroy();
    });
    connection.on("data", () => resolve(true));
    connection.on("error", () => {});
    connection.on("close", () => resolve(false));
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
