import { type ChildProcess, spawn } from "node:child_process";
import { readLines } from "../read-lines";
import { lifelineDescriptor } from "../sessions/lifeline";

/** What a script asks for while it runs: rows, or an answer of the user. */
export interface Question {
  sql?: string;
  params?: unknown[];
  prompt?: string;
  type?: "password" | "confirm" | "select" | "text";
}

interface Message extends Question {
  print?: string;
  /** Numbers a question. */
  ask?: number;
  value?: string;
  error?: string;
}

export interface ScriptListener {
  print(text: string): void;
  answer(question: Question): Promise<unknown>;
}

const interrupted = { error: "Interrupted" };

/** After this time in milliseconds, code that catches the interruption ends with its process. */
const patience = 1000;

/** The language of a console, in a process that keeps the names of all its commands. */
export class ScriptProcess {
  private child?: ChildProcess;
  private interrupt?: () => void;

  constructor(
    private readonly program: string,
    private readonly args: readonly string[],
  ) {}

  /** Resolves with the value as text. */
  run(code: string, listener: ScriptListener): Promise<string | undefined> {
    const child = this.child ?? this.start();
    return new Promise((resolve, reject) => {
      const answer = (to: number, content: object) =>
        (child.stdio[3] as NodeJS.WritableStream).write(`${JSON.stringify({ to, ...content })}\n`);
      let question: number | undefined;
      let isStopped = false;
      let force: NodeJS.Timeout | undefined;
      const finish = () => {
        clearTimeout(force);
        this.interrupt = undefined;
        child.removeAllListeners("line");
        child.off("lost", lost);
      };
      const lost = (reason: string) => {
        finish();
        reject(new Error(reason));
      };
      const receive = async ({ ask, error, print, value, ...asked }: Message) => {
        if (print !== undefined) {
          listener.print(print);
        } else if (ask === undefined) {
          finish();
          if (error === undefined) resolve(value);
          else reject(new Error(error));
        } else if (isStopped) {
          answer(ask, interrupted);
        } else {
          question = ask;
          const content = await listener.answer(asked).then(
            (value) => ({ value }),
            (error: Error) => ({ error: error.message }),
          );
          if (isStopped) return;
          question = undefined;
          answer(ask, content);
        }
      };
      child.on("lost", lost);
      child.on("line", (line: string) => void receive(JSON.parse(line)));
      this.interrupt = () => {
        isStopped = true;
        // One that waits for an answer hears no signal, and would meet it in the next command.
        if (question === undefined) child.kill("SIGINT");
        else answer(question, interrupted);
        force = setTimeout(() => child.kill("SIGKILL"), patience);
      };
      child.stdin!.write(`${JSON.stringify({ code })}\n`);
    });
  }

  /** Names survive when the command ends by itself; else its process is started anew. */
  stop(): void {
    this.interrupt?.();
  }

  /** An idle one may end by itself: only then does Python write the rest of files that are still open. */
  readonly end = (): void => {
    if (this.interrupt) this.child?.kill("SIGKILL");
    this.child?.stdin?.end();
    this.child?.stdio[lifelineDescriptor]?.destroy();
  };

  private start(): ChildProcess {
    const child = spawn(this.program, this.args, {
      stdio: ["pipe", "pipe", "inherit", "pipe", "pipe"],
      windowsHide: true,
    });
    this.child = child;
    process.once("exit", this.end);
    const lose = (reason: string) => {
      process.off("exit", this.end);
      if (this.child === child) this.child = undefined;
      child.emit("lost", reason);
    };
    child.on("error", () => lose(`This machine has no ${this.program}.`));
    child.on("exit", () =>
      lose("The process of this language has ended, and with it all its names."),
    );
    child.stdin!.on("error", () => {});
    (child.stdio[3] as NodeJS.WritableStream).on("error", () => {});
    readLines(child.stdout!, (line) => void child.emit("line", line));
    return child;
  }
}
