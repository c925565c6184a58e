import { deepEqualWithMatchers, type Matcher, uuid } from "../../base";
import { type DataCallback, MessageScheduler } from "../../messaging";
import { runScript } from "./script-runs";
import { shownJson } from "./transcript";

type Message = Record<string, unknown>;

/** So many scripts wait for a reply. While any does, a new session is a reply like others. */
let debugCalls = 0;

async function duringDebugCall<Result>(work: () => Promise<Result>): Promise<Result> {
  const scheduler = MessageScheduler.get;
  debugCalls++;
  scheduler.inDebugCall = true;
  try {
    return await work();
  } finally {
    debugCalls--;
    scheduler.inDebugCall = debugCalls > 0;
  }
}

/** Its kind is no part of what is printed. */
const matcher = (kind: string, parameters?: Matcher["parameters"]) =>
  Object.defineProperty(parameters === undefined ? {} : { parameters }, "symbol", {
    value: Symbol(kind),
  }) as Matcher;

/** What developers' scripts know as `ws`: the line to the backend, and what came over it. */
export class CommunicationDebuggerEnvironment {
  /** For scripts to keep what later requests need. */
  tokens: Message = {};
  lastGeneratedRequestId = "";

  private moduleSessionId = "";
  private reply?: Message;

  constructor(
    private readonly loadedScripts: ReadonlyMap<string, string>,
    private readonly print: (text: string) => void,
  ) {}

  get isConnected(): boolean {
    return MessageScheduler.get.isConnected;
  }

  get lastModuleSessionId(): string {
    return this.moduleSessionId;
  }

  /** The last reply as it came. Known while the traffic is traced. */
  get lastResponse(): Message | undefined {
    return this.reply;
  }

  set lastResponse(reply: Message | undefined) {
    this.reply = reply;
    if (reply?.module_session_id) this.moduleSessionId = String(reply.module_session_id);
  }

  get ignore(): Matcher {
    return matcher("ignore");
  }

  readonly matchRegexp = (pattern: string | RegExp): Matcher => matcher("regex", pattern);

  readonly matchList = (list: unknown[], full = true): Matcher => matcher("list", { list, full });

  readonly generateRequestId = (): string => {
    this.lastGeneratedRequestId = uuid();
    return this.lastGeneratedRequestId;
  };

  readonly send = (request: Message): Promise<unknown> =>
    duringDebugCall(() => this.doSend(request));

  readonly doSend = (request: Message): Promise<unknown> =>
    MessageScheduler.get.sendRawRequest(request);

  /** Compares each reply with what was expected at its place. */
  readonly sendAndValidate = async (request?: Message, expected?: unknown[]): Promise<void> => {
    if (!request) {
      this.log("/* WARNING: No request data was given. */");
      return;
    }
    if (!expected?.length) {
      this.log("/* WARNING: No expectations where given. */");
      return;
    }
    let count = 0;
    let hasFailed = false;
    const validate = (reply: unknown) => {
      if (count >= expected.length) return;
      if (!this.validateResponse(reply, expected[count], count)) hasFailed = true;
      count++;
    };
    const onData: DataCallback = async (reply) => {
      validate(reply);
      return true;
    };
    this.reply = undefined;
    try {
      validate(await duringDebugCall(() => MessageScheduler.get.sendRawRequest(request, onData)));
    } catch {
      hasFailed = true;
    }
    if (hasFailed) this.log("/* WARNING: At least one validation failed. */");
    else if (count < expected.length) {
      this.log("/* WARNING: Validation incomplete. Not enough responses came in. */");
    } else this.log("/* All validations succeeded. */");
  };

  readonly validateResponse = (actual: unknown, expected: unknown, index?: number): boolean => {
    const place = index === undefined ? "" : ` (response ${index})`;
    if (deepEqualWithMatchers(expected, actual)) {
      this.log(`/* Validation successful${place}. */`);
      return true;
    }
    const values = ["Actual:", shownJson(actual), "Expected:", shownJson(expected)];
    this.log([`/* WARNING: values differ${place}.`, ...values, "*/"].join("\n"));
    return false;
  };

  readonly validateLastResponse = (expected: unknown, index?: number): boolean =>
    this.validateResponse(this.reply, expected, index);

  readonly log = (value: unknown): void => {
    this.print(typeof value === "string" ? value : shownJson(value));
  };

  /** Runs another script, which was read before this one began. */
  readonly execute = async (path: string): Promise<void> => {
    const code = this.loadedScripts.get(path);
    if (code === undefined) {
      this.log(`/* ERROR: Code of ${path} not found. */`);
      return;
    }
    try {
      await runScript(code, this);
    } catch (error) {
      throw new Error(`${error} (${path})`);
    }
  };

  readonly clearState = (): void => {
    this.tokens = {};
    this.lastGeneratedRequestId = "";
    this.moduleSessionId = "";
    this.reply = undefined;
  };
}
