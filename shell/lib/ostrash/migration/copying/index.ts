import { failureText } from "../../backups/texts";
import { readLines } from "../../read-lines";
import { dump } from "./dump";
import { follow } from "./follow";
import { load } from "./load";
import { provision } from "./provision";
import { rehearse } from "./rehearse";
import type { BrokenObject, ChannelState, CopyingNews, CopyingTask, CopyingTasks } from "./tasks";

/** How a task tells what it does, and learns that it is to stop. */
export interface Copying {
  signal: AbortSignal;
  log(line: string): void;
  progress(current: number, total: number, message: string): void;
  channel(state: ChannelState): void;
  broken(objects: BrokenObject[]): void;
}

const tasks: {
  [Name in keyof CopyingTasks]: (args: CopyingTasks[Name], copying: Copying) => Promise<void>;
} = { rehearse, provision, dump, load, follow };

/** Runs the task that stands on the first line of the input, until that closes. */
export function runMigrationCopying(): void {
  const stopping = new AbortController();
  // The backend decides when this ends, also when both hear of a Ctrl+C or a log-out.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});
  process.stdout.on("error", () => stopping.abort());
  const tell = (news: CopyingNews) => process.stdout.write(`${JSON.stringify(news)}\n`);
  const copying: Copying = {
    signal: stopping.signal,
    log: (log) => tell({ log }),
    channel: (channel) => tell({ channel }),
    broken: (broken) => tell({ broken }),
    progress: (current, total, message) => tell({ progress: { current, total, message } }),
  };
  const run = async (line: string) => {
    const { name, args } = JSON.parse(line) as CopyingTask;
    try {
      await (tasks[name] as (args: unknown, copying: Copying) => Promise<void>)(args, copying);
    } catch (error) {
      tell({ error: failureText(error) });
      process.exitCode = 1;
    }
    process.stdin.destroy();
  };
  readLines(process.stdin, run, () => stopping.abort());
}
