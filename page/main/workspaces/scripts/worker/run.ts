import { ScriptingApi } from "../../../../app/scripting/scripting-api";
import { positionIn } from "../../../../app/scripting/source-map";
import type { RunMessage, SqlAnswer } from "./script-messages";
import { scriptingNames } from "./scripting-names";
import { shownText } from "./shown-text";

// Everything that a run needs is taken here, before a script can change it.
const post = self.postMessage.bind(self);
const later = self.setTimeout.bind(self);

interface SqlRequest {
  api: ScriptingApi;
  code: string;
  params?: unknown[];
  onAnswer?(result: unknown): void;
  onFailure(message: string): void;
}

/** One run of a block. Its functions speak for it alone, also when they are called after its end. */
export class Run {
  /** The first one is with the page, which knows one open request of a block at a time. */
  private readonly requests: SqlRequest[] = [];
  private hasEnded = false;

  constructor(
    private readonly taskId: number,
    private readonly message: RunMessage,
  ) {}

  get globals(): Record<string, unknown> {
    return this.message.globalScriptingObject;
  }

  async start(): Promise<void> {
    try {
      const { code } = splitMap(this.message.code);
      const value = await evaluate(scriptingNames(this), `${code}\n//# sourceURL=${scriptName}`);
      this.end({ result: shownText(value) });
    } catch (error) {
      await this.fail(error);
    }
  }

  /** Also for what a script throws where nobody waits: in a timer, or in a promise left alone. */
  async fail(error: unknown): Promise<void> {
    const { code, map } = splitMap(this.message.code);
    const { message = String(error), stack } = (error ?? {}) as Partial<Error>;
    const place = placeIn(stack) ?? (await syntaxErrorPlace(error, code));
    const position = place ? positionIn(map, place, this.message.libCodeLineNumbers) : "";
    this.end({ result: `ERROR: ${message} ${position}`, isError: true });
  }

  send(api: ScriptingApi, fields: object = {}): void {
    post({ taskId: this.taskId, data: { api, contextId: this.message.contextId, ...fields } });
  }

  request(
    api: ScriptingApi,
    code: string,
    params?: unknown[],
    onAnswer?: (result: unknown) => void,
    reject: (error: unknown) => void = (error) => void this.fail(error),
  ): void {
    try {
      structuredClone(params);
    } catch {
      throw new Error(
        "The given parameters cannot be used in this function, because they are not cloneable.",
      );
    }
    // Made now, so that its stack leads to the line that asked.
    const error = new Error();
    const onFailure = (message: string) => reject(Object.assign(error, { message }));
    this.requests.push({ api, code, params, onAnswer, onFailure });
    if (this.requests.length === 1) this.sendNextRequest();
  }

  /** The page's answer to the request that was sent last. */
  receive({ failure, final, result }: SqlAnswer): void {
    const [request] = this.requests;
    if (!request) return;
    if (final) {
      this.requests.shift();
      this.sendNextRequest();
      // Behind all that the answer leads to, since a run may be over with this. What nobody catches
      // is told in a task of its own, which stands behind the first of these.
      later(() => later(() => this.send(ScriptingApi.Done, { final: true })));
    }
    if (failure === undefined) request.onAnswer?.(result);
    else request.onFailure(failure);
  }

  private sendNextRequest(): void {
    const [request] = this.requests;
    if (!request) return;
    const { api, code, params } = request;
    this.send(api, { code, params });
  }

  private end(outcome: { result: unknown; isError?: true }): void {
    // What fails in an answer that comes after the end is told all the same.
    if (!this.hasEnded) this.send(ScriptingApi.Result, { ...outcome, final: true });
    else if (outcome.isError) this.send(ScriptingApi.Result, outcome);
    this.hasEnded = true;
  }
}

/** A module is strict, and text evaluated in it too. A function made from text is not. */
function evaluate(names: Record<string, unknown>, code: string): unknown {
  const run = new Function(...Object.keys(names), "return eval(arguments[arguments.length - 1])");
  return run(...Object.values(names), code);
}

const mapMarker = "//# sourceMappingURL=data:application/json;base64,";

function splitMap(text: string): { code: string; map: string } {
  const end = text.lastIndexOf(mapMarker);
  if (end < 0) return { code: text, map: "" };
  return { code: text.slice(0, end), map: text.slice(end + mapMarker.length) };
}

const scriptName = "user-script";

/** The topmost place of a stack that lies in the evaluated text, both numbers from 1. */
function placeIn(stack: string | undefined) {
  const found = /\buser-script:(\d+):(\d+)/.exec(stack ?? "");
  return found ? { line: Number(found[1]), column: Number(found[2]) } : undefined;
}

/** What cannot be read has no stack. The engine tells the place when a timer gets the text. */
function syntaxErrorPlace(error: unknown, code: string) {
  if (!(error instanceof SyntaxError)) return undefined;
  return new Promise<{ line: number; column: number } | undefined>((resolve) => {
    const listen = (event: ErrorEvent) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      resolve(event.lineno > 1 ? { line: event.lineno - 1, column: event.colno } : undefined);
    };
    self.addEventListener("error", listen, { once: true, capture: true });
    // Readable after all: then its first line ends it before anything runs.
    later(`throw 0;\n${code}`);
  });
}
