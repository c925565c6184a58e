import { spawn } from "node:child_process";
import { chmodSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { BackupMode } from "../../../../protocol/backup-records";
import { writeWhole } from "../files";
import { type AccountServices, BackupAccount } from "./account";
import type { OperationKind } from "./history";
import type { BackupHome } from "./home";
import type { Job } from "./jobs";
import { attendedFlag, backupProgramFlag } from "./program/flags";
import { serverOf } from "./server";
import { othersHome } from "./setup";

export const programPath = (basedir: string) => join(basedir, "bin", "ostrabackup");

/**
 * Puts the program `ostrabackup` to where the embedded server has its programs. It leads to this
 * backend's own file, wherever that lies by now.
 */
export function installProgram(basedir: string): string {
  const path = programPath(basedir);
  const words = [process.execPath, ...programWords()].map(quoted).join(" ");
  const text = `#!/bin/sh\nexec ${words} "$@"\n`;
  if (!existsSync(path) || readFileSync(path, "utf8") !== text) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    writeWhole(path, text);
    chmodSync(path, 0o700);
  }
  return path;
}

/** With which Node.js becomes the program. */
const programWords = () => [process.argv[1], backupProgramFlag];

const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`;

/** Starts a job's backup, after its account has shown that it may make one. */
export async function startJob(
  home: BackupHome,
  job: Job,
  mode: BackupMode,
  services: AccountServices,
): Promise<Run> {
  const known = home.server!;
  if (job.isDamaged) throw new Error(`The file of the job "${job.label}" cannot be read.`);
  const account = new BackupAccount(known.account, known, services);
  const server = await account.withRights(serverOf);
  if (!home.belongsTo(server)) throw new Error(othersHome(home));
  // It may have moved since the last backup.
  home.saveServer({ ...server, account: account.id });
  // For whoever starts it by hand. Its folder may allow no programs, so it is not called here.
  installProgram(server.basedir);
  return startRun(home, mode, job.uuid);
}

/** A run of the program, once it has begun. */
export interface Run {
  /** Under which the home's history has it. */
  id: string;
  /** Resolves when the program has ended, whichever way. */
  ended: Promise<void>;
  stop(): void;
}

/**
 * Starts the program and waits until its work has begun. It rejects with the program's reason when
 * there is nothing to do. A backup goes on when the client closes; everything else ends with it.
 */
export function startRun(
  home: BackupHome,
  kind: OperationKind,
  subject: string,
  force = false,
): Promise<Run> {
  const goesOn = kind === "full" || kind === "incremental";
  const words = [...programWords(), kind, home.path, subject, ...(force ? ["--force"] : [])];
  const child = spawn(process.execPath, goesOn ? words : [...words, attendedFlag], {
    stdio: [goesOn ? "ignore" : "pipe", "pipe", "pipe"],
    detached: goesOn,
  });
  if (goesOn) child.unref();
  child.stdin?.on("error", () => {});
  return new Promise((resolve, reject) => {
    let output = "";
    let errors = "";
    const ended = new Promise<void>((end) => child.once("close", () => end()));
    child.stdout?.on("data", (text) => {
      if (output.includes("\n")) return;
      output += text;
      const [id, ...more] = output.split("\n");
      if (more.length > 0) resolve({ id, ended, stop: () => child.stdin?.end() });
    });
    child.stderr?.on("data", (text) => {
      errors += text;
    });
    child.once("error", (error) => {
      reject(new Error("The backup program cannot be started.", { cause: error }));
    });
    ended.then(() =>
      reject(new Error(errors.trim() || "The backup program has ended unexpectedly.")),
    );
  });
}
