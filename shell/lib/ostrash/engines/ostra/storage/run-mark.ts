import { existsSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** While this file lies in the server's folder, the server counts as stopped. */
const markOf = (folder: string) => join(folder, "stopped");

export const isRunning = (folder: string) => !existsSync(markOf(folder));

/** From now on no session opens. Those that are open have to be ended by the caller. */
export const markStopped = (folder: string) => writeFileSync(markOf(folder), "");

export const markStarted = (folder: string) => rmSync(markOf(folder), { force: true });
