import { type ChildProcess, fork } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { rolldown } from "rolldown";
import type { SessionRecord } from "../../engine";

const root = resolve(import.meta.dirname, "../../../../../..");

interface Answer {
  rows: unknown[][];
  error?: string;
}

/** A session in a process of its own, on the files of a server that a test has open as well. */
export class ServerProcess {
  readonly record: SessionRecord;

  private answered = (_: Answer) => {};
  private readonly ended: Promise<never>;

  private constructor(
    readonly id: number,
    private readonly process: ChildProcess,
    private readonly folder: string,
  ) {
    this.record = {
      id,
      options: {},
      currentSchema: "shop",
      inTransaction: false,
      openedAt: Date.now(),
    };
    process.on("message", (answer) => this.answered(answer as Answer));
    this.ended = new Promise((_, reject) => {
      process.once("exit", () => reject(new Error("The session's process has ended.")));
    });
    this.ended.catch(() => {});
  }

  /** Beside the test's own session, this one knows the `others`. */
  static async start(dataFolder: string, id = 1000, others = [1000]): Promise<ServerProcess> {
    mkdirSync(join(root, ".cache"), { recursive: true });
    const folder = mkdtempSync(join(root, ".cache/ostra-session-"));
    const bundle = await rolldown({
      input: join(import.meta.dirname, "session-program.ts"),
      platform: "node",
      external: /^(?![./]|[a-zA-Z]:)/,
      logLevel: "warn",
    });
    const file = join(folder, "session.mjs");
    await bundle.write({ format: "esm", file });
    const started = new ServerProcess(
      id,
      fork(file, [dataFolder, ...[id, ...others].map(String)]),
      folder,
    );
    await started.answer();
    return started;
  }

  async run(sql: string): Promise<unknown[][]> {
    const answer = this.answer();
    this.process.send(sql);
    const { rows, error } = await answer;
    if (error) throw new Error(error);
    return rows;
  }

  private answer(): Promise<Answer> {
    const answer = new Promise<Answer>((resolve) => {
      this.answered = resolve;
    });
    return Promise.race([answer, this.ended]);
  }

  async kill(): Promise<void> {
    this.process.kill("SIGKILL");
    await this.ended.catch(() => {});
  }

  async stop(): Promise<void> {
    if (this.process.exitCode === null && this.process.signalCode === null) {
      await this.kill();
    }
    rmSync(this.folder, { recursive: true });
  }
}
