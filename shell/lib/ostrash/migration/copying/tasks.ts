import { spawn } from "node:child_process";
import { readLines } from "../../read-lines";
import type { NamedObject, Selection, VisibleObjects } from "../selection";

/** Tells the backend's program that it was started to copy data for a migration. */
export const copyingFlag = "--migration-copying";

/** Lies in the folder of a new server and tells which migration has made it. */
export const keyFile = "migration-key";

export interface CopyingTasks {
  /** Finds what could not do without that which is left out. */
  rehearse: RehearseTask;
  /** Makes the folder of a new server, with its administrator's account. */
  provision: { folder: string; key: string; user: string; password: string };
  /** Copies what is chosen, as it is at one moment, into a folder. */
  dump: DumpTask;
  /** Brings a dump to a server. What has arrived there already stays. */
  load: { dump: string; target: string; admin: string };
  /** Lets the changes of the source follow, until it is stopped. */
  follow: Omit<DumpTask, "accounts"> & {
    target: string;
    admin: string;
    /** Whether the source's account may read the others. */
    withAccounts: boolean;
  };
}

export interface RehearseTask {
  source: string;
  /** For a while it holds the server without its rows. */
  folder: string;
  selection: ReturnType<Selection["toJSON"]>;
  /** What the source's account can see, by schema, or null for everything. Nothing else is copied. */
  visible: Record<string, VisibleObjects> | null;
}

/** A view or a trigger that cannot be used, and what the server says of it. */
export interface BrokenObject {
  object: NamedObject;
  reason: string;
}

export interface DumpTask extends Omit<RehearseTask, "folder"> {
  dump: string;
  /** Views that cannot be used at the source either. Without a list nothing is checked. */
  brokenViews?: NamedObject[];
  accounts: string[];
}

export type CopyingTask = {
  [Name in keyof CopyingTasks]: { name: Name; args: CopyingTasks[Name] };
}[keyof CopyingTasks];

/** How far the target lies behind the source. */
export interface ChannelState {
  /** The number of schemas with changes that have not arrived. */
  backlog: number;
  status: string;
  details: string;
}

/** What the process tells, a line each. */
export interface CopyingNews {
  log?: string;
  /** Bytes. */
  progress?: { current: number; total: number; message: string };
  channel?: ChannelState;
  broken?: BrokenObject[];
  error?: string;
}

/** How long a task may take to stop. Those who follow changes bring the last ones before. */
const patience = { usual: 5000, follow: 60_000 };

/**
 * Runs a task in a process of its own, which ends with this one. The task comes over its standard input,
 * where nobody else can read the password.
 */
export function runCopying(
  task: CopyingTask,
  signal: AbortSignal,
  onNews: (news: CopyingNews) => void,
): Promise<void> {
  // Whoever is to follow brings the last changes also when there was no time for more.
  const isFollowing = task.name === "follow";
  if (!isFollowing) signal.throwIfAborted();
  const child = spawn(process.execPath, [process.argv[1], copyingFlag], {
    stdio: ["pipe", "pipe", "inherit"],
    windowsHide: true,
  });
  child.stdin.on("error", () => {});
  child.stdin.write(`${JSON.stringify(task)}\n`);
  let timer: NodeJS.Timeout | undefined;
  const stop = () => {
    child.stdin.end();
    const time = isFollowing ? patience.follow : patience.usual;
    timer = setTimeout(() => child.kill("SIGKILL"), time);
  };
  signal.addEventListener("abort", stop);
  if (signal.aborted) stop();
  return new Promise<void>((resolve, reject) => {
    let problem: string | undefined;
    readLines(child.stdout, (line) => {
      const news = JSON.parse(line) as CopyingNews;
      problem = news.error ?? problem;
      onNews(news);
    });
    child.once("error", reject);
    child.once("close", (code, killedBy) => {
      if (code === 0) resolve();
      else if (signal.aborted && !isFollowing) reject(signal.reason);
      else if (problem) reject(new Error(problem));
      else {
        const reason = killedBy ? `something else has ended it (${killedBy})` : `code ${code}`;
        reject(new Error(`The process that copies the data has stopped: ${reason}. Try it again.`));
      }
    });
  }).finally(() => {
    clearTimeout(timer);
    signal.removeEventListener("abort", stop);
  });
}
