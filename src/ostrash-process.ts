import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { StringDecoder } from "node:string_decoder";
import { setTimeout as delay } from "node:timers/promises";
import { appendDesktopLog, describeError } from "./desktop-log";

export type JsonRecord = Record<string, unknown>;
export type OutputLine = string | Buffer;

interface OstrashProcessOptions {
  binary: string;
  args: string[];
  environment: NodeJS.ProcessEnv;
  /** Called for each line that comes after the ready line; a long one stays as it came, in bytes. */
  onLine(line: OutputLine, record: JsonRecord): void;
  /** Called when a stretch of output has been handled; may pause it. */
  onOutput(output: Readable): void;
  /** Called once when a process that was ready is gone, unless `end` was called before. */
  onEnded(): void;
}

/** How long a backend that is to end may say nothing. */
const patience = 3000;

/**
 * One run of the backend, from its start to its end. All state of a run lives here, so the late
 * output or exit of an old run can never touch a newer one.
 */
export class OstrashProcess {
  /** The lines printed before the ready line; rejected with the reason when that never comes. */
  readonly connected: Promise<string[]>;

  private readonly child: ChildProcessWithoutNullStreams;
  private readonly gone: Promise<unknown>;
  private readonly bufferedMessages: string[] = [];
  private readonly errorOutput = new ErrorOutput();
  private readonly output = new LineSplitter();
  /** What follows the ready line at once: a page has to hear first that it is connected. */
  private firstLines?: [OutputLine, JsonRecord][] = [];
  private ready = false;
  private ended = false;
  private insist?: NodeJS.Timeout;
  private resolveConnected!: (lines: string[]) => void;
  private rejectConnected!: (reason: Error) => void;

  constructor(private readonly options: OstrashProcessOptions) {
    this.connected = new Promise((resolve, reject) => {
      this.resolveConnected = resolve;
      this.rejectConnected = reject;
    });
    // A run that is ended before anybody waits for it fails nobody.
    this.connected.catch(() => {});
    this.child = spawn(options.binary, options.args, {
      env: options.environment,
      // Ctrl+C in a terminal is the host's to hear: it ends the backend when the page has been asked.
      detached: process.platform !== "win32",
    });
    this.gone = new Promise((resolve) => this.child.once("exit", resolve).once("error", resolve));
    const endNow = () => this.child.kill("SIGKILL");
    process.once("exit", endNow);
    void this.gone.then(() => process.off("exit", endNow));
    this.child.on("error", this.onSpawnError);
    this.child.on("exit", this.onExit);
    this.child.stdout.on("data", (chunk: Buffer) => {
      this.output.consume(chunk, this.onOutputLine);
      if (this.running) options.onOutput(this.child.stdout);
    });
    this.child.stderr.on("data", (chunk: Buffer) => this.errorOutput.add(chunk));
    // A request written while the process dies: its exit tells the rest.
    this.child.stdin.on("error", (error) => appendDesktopLog(`ostrash stdin: ${error.message}`));
  }

  /** Can take requests: it runs, and the host has not ended it. */
  get running() {
    return !this.ended && this.child.exitCode === null && this.child.signalCode === null;
  }

  get isReady() {
    return this.ready && this.running;
  }

  write(line: string) {
    this.child.stdin.write(`${line}\n`);
  }

  /**
   * Ends the process, by force when it does not follow; nobody is told. As long as it says that it is
   * ending, it has something to finish. Resolves when it is gone.
   */
  async end() {
    if (!this.ended) {
      this.ended = true;
      this.insist = setTimeout(() => this.child.kill("SIGKILL"), patience);
      this.child.kill();
      void this.gone.then(() => clearTimeout(this.insist));
    }
    await this.gone;
  }

  private onOutputLine = (line: OutputLine) => {
    const record = parseRecord(line);
    if (record?.event === "ending") {
      this.insist?.refresh();
    } else if (this.ready) {
      if (!record || this.ended) return;
      if (this.firstLines) this.firstLines.push([line, record]);
      else this.options.onLine(line, record);
    } else if (!record) {
      appendDesktopLog(`unexpected ostrash stdout before ready: ${line}`);
      this.fail(`Unexpected non-JSON output from ostrash: ${line}`);
    } else if (record.event === "ready") {
      appendDesktopLog("ostrash desktop bridge ready");
      this.ready = true;
      this.resolveConnected(this.bufferedMessages);
      setImmediate(this.releaseFirstLines);
    } else {
      this.bufferedMessages.push(line.toString());
    }
  };

  private releaseFirstLines = () => {
    const lines = this.firstLines ?? [];
    this.firstLines = undefined;
    for (const [line, record] of lines) this.options.onLine(line, record);
  };

  private onSpawnError = (error: Error) => {
    appendDesktopLog(`ostrash spawn error: ${error.message}`);
    this.fail(`Unable to start ostrash (${error.message}).`);
  };

  private fail(message: string) {
    this.rejectConnected(new Error(message));
    void this.end();
  }

  private onExit = async (code: number | null, signal: string | null) => {
    // What the process printed last may still be on its way. But a child of its own can keep the
    // streams open for good.
    this.child.stdout.resume();
    await Promise.race([once(this.child, "close"), delay(500)]);
    this.onClosed(code, signal);
  };

  private onClosed(code: number | null, signal: string | null) {
    const silentReason =
      "ostrash exited before the desktop bridge was ready " +
      `(code=${code}, signal=${signal ?? "none"}).`;
    const reason = this.errorOutput.text() || silentReason;
    appendDesktopLog(
      `ostrash exited ready=${this.ready} code=${code} signal=${signal ?? "none"} reason=${reason}`,
    );
    // The outcome of the start is the only news of one that failed.
    if (!this.ready) this.rejectConnected(new Error(reason));
    else if (!this.ended) this.options.onEnded();
  }
}

/** Cuts a stream of bytes into trimmed, non-empty lines. */
class LineSplitter {
  /** The start of a line whose end has not come yet: kept in pieces, joined once. */
  private pending: Buffer[] = [];

  consume(chunk: Buffer, onLine: (line: OutputLine) => void) {
    let start = 0;
    for (let end = chunk.indexOf("\n"); end >= 0; end = chunk.indexOf("\n", start)) {
      this.pending.push(chunk.subarray(start, end));
      const line = trimmed(Buffer.concat(this.pending));
      this.pending = [];
      start = end + 1;
      if (!line.length) continue;
      try {
        onLine(line);
      } catch (error) {
        appendDesktopLog(`failed to handle a line of ostrash: ${describeError(error)}`);
      }
    }
    if (start < chunk.length) this.pending.push(chunk.subarray(start));
  }
}

/** From this length on a line carries a result, which only passes through. */
const longLine = 64 * 1024;

function trimmed(line: Buffer): OutputLine {
  if (line.length < longLine) return line.toString().trim();
  return line.at(-1) === carriageReturn ? line.subarray(0, -1) : line;
}

const carriageReturn = 0x0d;

/** What the process writes to its error output: logged, shown, and the last of it kept. */
class ErrorOutput {
  private readonly decoder = new StringDecoder("utf8");
  private readonly texts: string[] = [];

  add(chunk: Buffer) {
    const text = this.decoder.write(chunk).trim();
    if (!text) return;
    appendDesktopLog(`ostrash stderr: ${text}`);
    process.stderr.write(`[ostrash] ${text}\n`);
    this.texts.push(text);
    if (this.texts.length > 100) this.texts.shift();
  }

  text() {
    return this.texts.join("\n").trim();
  }
}

const headOfReply =
  /^\{"request_id":("[^"\\]*"),"request_state":\{"type":("PENDING"|"OK"|"ERROR"|"CANCELLED")/;

function parseRecord(line: OutputLine): JsonRecord | undefined {
  try {
    // The head of a long line tells all that the host needs. Reading its rows would take longer than
    // all else that is done to them.
    const head = typeof line !== "string" && headOfReply.exec(line.toString("utf8", 0, 1000));
    const text = head ? `{"request_id":${head[1]},"request_state":{"type":${head[2]}}}` : line;
    const value: unknown = JSON.parse(text.toString());
    const isRecord = typeof value === "object" && value !== null && !Array.isArray(value);
    return isRecord ? (value as JsonRecord) : undefined;
  } catch {
    return undefined;
  }
}
