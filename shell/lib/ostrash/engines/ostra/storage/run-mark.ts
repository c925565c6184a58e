import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const ending = ".stopped";

/**
 * While this file lies beside the server's folder, the server counts as stopped, also when somebody empties
 * the folder for a restore.
 */
const markOf = (folder: string) => folder + ending;

export const isRunning = (folder: string) => !existsSync(markOf(folder));

/** From now on no session opens. Those that are open have to be ended by the caller. */
export const markStopped = (folder: string) => writeFileSync(markOf(folder), "");

export const markStarted = (folder: string) => rmSync(markOf(folder), { force: true });

/** Starts all servers whose folders lie in a place, and those whose folder has gone. */
export function markAllStarted(place: string): void {
  for (const name of readdirSync(place)) {
    if (name.endsWith(ending)) rmSync(join(place, name), { force: true });
  }
}
