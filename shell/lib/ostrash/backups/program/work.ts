import { appendFileSync } from "node:fs";
import type { Operation } from "../history";
import type { BackupHome } from "../home";
import { secondsText } from "../texts";

/** One run of the program: what it works on, its log, and whether it is to stop. */
export interface Work {
  home: BackupHome;
  /** Kept in the home's history when the run has ended. */
  operation: Operation;
  signal: AbortSignal;
  log(text: string): void;
}

/** Writes each line to the log's file and to whoever has started the program. */
export function logger(file: string): Work["log"] {
  return (text) => {
    const lines = text
      .split("\n")
      .map((line) => `${secondsText(Date.now())} ${line}\n`)
      .join("");
    process.stdout.write(lines);
    try {
      appendFileSync(file, lines, { mode: 0o600 });
    } catch {
      // On a full disk the work fails for itself, and says so.
    }
  };
}
