import { readSync, writeSync } from "node:fs";
import { type InspectorNotification, type Runtime, Session } from "node:inspector";
import { inspect } from "node:util";
import { createContext, runInThisContext } from "node:vm";
import { readLines } from "../read-lines";
import { endWithBackend } from "../sessions/lifeline";

/** Tells the program that it was started to run the JavaScript of a console. */
export const consoleProcessFlag = "--console";

/**
 * Runs the JavaScript of a console, with the engine's own console mode: names can be declared again,
 * `await` stands anywhere, and what cannot be read has a place. Commands come on standard input,
 * answers to the questions within them on descriptor 3, so that a script can wait for these.
 */
export function runConsoleProcess(): void {
  endWithBackend();
  const engine = new Session();
  engine.connect();
  let contextId = 0;
  engine.on("Runtime.executionContextCreated", ({ params }: InspectorNotification<Created>) => {
    if (params.context.name === "console") contextId = params.context.id;
  });
  engine.post("Runtime.enable");
  let shown: string | undefined;
  const show = (value: unknown) => {
    shown = typeof value === "string" ? value : inspect(value);
  };
  const session = { runSql };
  const names = { print, prompt, runSql, session, console: { log: print }, setTimeout, fetch };
  const context = createContext(names, { name: "console" });
  Object.defineProperty(context, "showResult", { value: show });
  // The engine's id does not hold it: it would go while nothing runs, and all names with it.
  Object.assign(globalThis, { context });

  let interrupt = () => {};
  // Meets a command that waits for a promise. Between commands it means nothing.
  process.on("SIGINT", () => interrupt());

  const evaluate = (code: string) =>
    new Promise<Runtime.RemoteObject>((resolve, reject) => {
      interrupt = () => reject(new Error("Interrupted"));
      const params: Runtime.EvaluateParameterType & { replMode: boolean } = {
        expression: code,
        contextId,
        objectGroup: "command",
        replMode: true,
        awaitPromise: true,
      };
      const start = () =>
        engine.post("Runtime.evaluate", params, (failure, answer) => {
          // Since version 22 the engine tells of the interruption before `runInThisContext` does.
          if (failure?.message.includes("terminated")) interrupt();
          else if (failure) reject(failure);
          else if (answer?.exceptionDetails) reject(new Error(textOf(answer.exceptionDetails)));
          else if (answer) resolve(answer.result);
        });
      // A busy thread hears the signal only below a script that was started like this.
      Object.assign(globalThis, { startCommand: start });
      try {
        runInThisContext("startCommand()", { breakOnSigint: true });
      } catch {
        interrupt();
      }
    });

  const run = async (line: string) => {
    try {
      const { type, objectId, ...value } = await evaluate(JSON.parse(line).code);
      if (type === "undefined") return send({ value: undefined });
      if (!objectId) return send({ value: value.description ?? String(value.value) });
      const functionDeclaration = "function () { showResult(this) }";
      engine.post("Runtime.callFunctionOn", { objectId, functionDeclaration });
      send({ value: shown });
    } catch (error) {
      send({ error: (error as Error).message });
    } finally {
      // The engine would keep all results, until there is no room for another one.
      engine.post("Runtime.releaseObjectGroup", { objectGroup: "command" });
    }
  };
  readLines(
    process.stdin,
    (line) => void run(line),
    () => process.exit(0),
  );
}

type Created = Runtime.ExecutionContextCreatedEventDataType;

function textOf(details: Runtime.ExceptionDetails): string {
  const { columnNumber, exception, lineNumber, stackTrace, text } = details;
  const message = exception?.description?.split("\n    at ")[0] ?? text;
  // What is thrown without being an error has no place.
  if (!stackTrace) return message;
  const { callFrames } = stackTrace;
  // Functions of this program and of former commands lie above the command itself.
  const command = callFrames.findLast(({ url }) => url === "");
  const place = callFrames.find(({ scriptId }) => scriptId === command?.scriptId);
  // Only what cannot be read at all is told right by the details themselves.
  const { columnNumber: column, lineNumber: line } = place ?? { columnNumber, lineNumber };
  return `${message} (Ln ${line + 1}, Col ${column + 1})`;
}

function send(message: object): void {
  const bytes = Buffer.from(`${JSON.stringify(message)}\n`);
  for (let written = 0; written < bytes.length; ) written += writeSync(1, bytes, written);
}

let questions = 0;
/** Waits for the answer. One to an earlier question, which was interrupted, is passed over. */
function ask(question: object): unknown {
  send({ ask: ++questions, ...question });
  for (;;) {
    const { to, value, error } = JSON.parse(readLine(3));
    if (to !== questions) continue;
    if (error !== undefined) throw new Error(error);
    return value;
  }
}

function print(...values: unknown[]): void {
  const line = values.map((one) => (typeof one === "string" ? one : inspect(one))).join(" ");
  send({ print: `${line}\n` });
}

function runSql(sql: string, params: unknown[] = []): unknown {
  return ask({ sql, params });
}

function prompt(text: string, options: object = {}): unknown {
  return ask({ prompt: text, ...options });
}

function readLine(descriptor: number): string {
  const pieces: Buffer[] = [];
  for (;;) {
    const piece = Buffer.allocUnsafe(65_536);
    const length = readSync(descriptor, piece);
    if (length === 0) process.exit(0);
    pieces.push(piece.subarray(0, length));
    if (piece[length - 1] === 10) return Buffer.concat(pieces).toString();
  }
}
