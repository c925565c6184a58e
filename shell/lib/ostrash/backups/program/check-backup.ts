import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Operation } from "../history";
import { failureText } from "../texts";
import { chainOf, partsOf } from "./manifest";
import { rebuildFile, sha256Of } from "./stored-files";
import { problemsIn } from "./tables";
import type { Work } from "./work";

/** Reads all that a restore would need and compares it with what was written. */
export async function verifyBackup({ home, operation, signal, log }: Work, backup: Operation) {
  const chain = chainOf(home, backup);
  log(`Verifying the backup in ${home.folderOf(backup)}`);
  if (chain.length > 1) log(`With the ${chain.length - 1} that it builds upon`);
  let wrong = 0;
  const complain = (text: string) => {
    wrong++;
    log(`WARNING: ${text}`);
  };
  for (const parts of partsOf(home, chain).values()) {
    for (const { path, file } of parts) {
      try {
        const isSame = (await sha256Of(path, signal)) === file.storedSha256;
        if (isSame) log(`${path}: OK`);
        else complain(`"${path}" is damaged.`);
      } catch (error) {
        signal.throwIfAborted();
        complain(failureText(error));
      }
    }
  }
  operation.detail = wrong > 0 ? `${wrong} damaged or missing` : "No problems found";
  operation.state = wrong > 0 ? "failed" : "done";
  log(operation.detail);
}

/** Puts a backup together as a restore would, and checks the databases that come of it. */
export async function applyLogs({ home, operation, signal, log }: Work, backup: Operation) {
  const folder = home.folderOf(backup);
  log(`Applying logs to the backup in ${folder}`);
  const trial = mkdtempSync(join(folder, "trial-"));
  try {
    for (const [file, parts] of partsOf(home, chainOf(home, backup))) {
      const target = join(trial, file.name);
      await rebuildFile(parts, target, signal);
      const problems = problemsIn(target);
      if (problems.length > 0) throw new Error(`"${file.name}" is damaged: ${problems[0]}`);
      await rm(target);
      log(`${file.schema ? `Schema "${file.schema}"` : "Accounts and settings"}: OK`);
    }
  } finally {
    await rm(trial, { recursive: true, force: true });
  }
  home.history.save({ ...backup, state: "done" });
  operation.state = "done";
  operation.detail = "The backup can be restored";
  log(operation.detail);
}
