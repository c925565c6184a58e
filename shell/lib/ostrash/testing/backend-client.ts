import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ReplyLine } from "../../../../protocol/backend-lines";
import { readJson, writeJson } from "../../../../protocol/exact-json";
import { readLines } from "../read-lines";
import { buildBackend } from "./build-backend";

export interface StartOptions {
  /** Where the backend keeps its files; a new, empty folder when left out. */
  folder?: string;
  /** The program to run; built from the sources when left out. */
  program?: string;
  words?: string[];
  env?: Record<string, string>;
}

export interface RunOptions {
  requestId?: string;
  /** Answers a prompt; undefined cancels it. */
  onPrompt?: (prompt: Record<string, unknown>) => string | undefined;
  /** Sees each reply with a result when it arrives. */
  onData?: (result: unknown) => void;
}

/** A backend in a process of its own, spoken to over its standard streams as the host does. */
export class BackendClient {
  /** The web-session line. */
  session!: Record<string, unknown>;
  /** Everything written to standard error. */
  errors = "";
  /** Every line of standard output. */
  readonly lines: string[] = [];
  private readonly waiting = new Map<string, (reply: ReplyLine) => void>();
  private readonly exited: Promise<void>;

  private constructor(
    readonly folder: string,
    readonly process: ChildProcessWithoutNullStreams,
  ) {
    this.exited = new Promise((resolve) => process.once("exit", () => resolve()));
    // Its sessions hold the error output open: this waits for those that a crash left behind, too.
    const allEnded = new Promise((resolve) => process.once("close", resolve));
    temporaryFolders.get(folder)?.push(allEnded);
    process.stderr.on("data", (text) => {
      this.errors += text;
    });
  }

  static async start(options: StartOptions = {}): Promise<BackendClient> {
    const folder = options.folder ?? temporaryFolder();
    const program = options.program ?? (await buildBackend());
    const child = spawn(process.execPath, [program, ...(options.words ?? [])], {
      env: { ...process.env, ...options.env, OSTRASH_USER_CONFIG_HOME: folder },
    });
    const client = new BackendClient(folder, child);
    await client.listen();
    return client;
  }

  /** Runs a command and resolves with the results of all its replies. */
  async results(
    command: string,
    args: Record<string, unknown> = {},
    options: RunOptions = {},
  ): Promise<unknown[]> {
    const replies = await this.request({ request: "execute", command, args }, options);
    return replies.flatMap((reply) => ("result" in reply ? [reply.result] : []));
  }

  /** Runs a command and resolves with its last result. */
  // biome-ignore lint/suspicious/noExplicitAny: tests read whatever the command answers
  async run(command: string, args = {}, options: RunOptions = {}): Promise<any> {
    return (await this.results(command, args, options)).at(-1);
  }

  /** Sends any request and resolves with all its replies; an "ERROR" rejects. */
  request(message: Record<string, unknown>, options: RunOptions = {}): Promise<ReplyLine[]> {
    const id = options.requestId ?? randomUUID();
    const replies: ReplyLine[] = [];
    return new Promise((resolve, reject) => {
      this.waiting.set(id, (reply) => {
        const { type, msg, code } = reply.request_state;
        const isPrompt = type === "PENDING" && (reply.result as { prompt?: string })?.prompt;
        if (isPrompt) {
          const answer = options.onPrompt?.(reply.result as Record<string, unknown>);
          const kind = answer === undefined ? "CANCEL" : "OK";
          this.write({ request_id: id, request: "prompt_reply", type: kind, reply: answer ?? "" });
          return;
        }
        if (type === "PENDING") options.onData?.(reply.result);
        if (type === "ERROR") reject(new BackendError(msg, code));
        replies.push(reply);
        if (reply.done || type === "CANCELLED") resolve(replies);
      });
      this.write({ request_id: id, ...message });
    });
  }

  write(line: object | string): void {
    this.process.stdin.write(`${typeof line === "string" ? line : writeJson(line)}\n`);
  }

  /** Ends the backend as a crash would. */
  async kill(...signals: NodeJS.Signals[]): Promise<void> {
    for (const signal of signals.length > 0 ? signals : (["SIGKILL"] as const)) {
      this.process.kill(signal);
    }
    await this.exited;
  }

  /** Ends it in peace, and removes its folder when that was a temporary one. */
  async close(): Promise<void> {
    this.process.stdin.end();
    await this.exited;
    const users = temporaryFolders.get(this.folder);
    if (!users) return;
    temporaryFolders.delete(this.folder);
    await Promise.all(users);
    rmSync(this.folder, { recursive: true });
  }

  private async listen(): Promise<void> {
    const started = new Promise<void>((resolve, reject) => {
      this.exited.then(() => reject(new Error(`The backend ended: ${this.errors}`)));
      readLines(this.process.stdout, (line) => {
        this.lines.push(line);
        const record = readJson(line) as Record<string, unknown>;
        if ("session_uuid" in record) {
          this.session = record;
          resolve();
        }
        this.waiting.get(String(record.request_id))?.(record as unknown as ReplyLine);
      });
    });
    await started;
  }
}

export class BackendError extends Error {
  constructor(
    message: string,
    readonly code?: number,
  ) {
    super(message);
  }
}

/**
 * Folders made here, each with the ends of all that write to it. A backend that is killed leaves its
 * folder to the next one.
 */
const temporaryFolders = new Map<string, Promise<unknown>[]>();

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "ostrash-"));
  temporaryFolders.set(folder, []);
  return folder;
}
