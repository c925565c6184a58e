import { createInterface } from "node:readline";
import { CommandArguments, isRecord } from "./arguments";
import { commands } from "./commands";
import type { CommandContext } from "./commands/command";
import { Output } from "./output";
import { Cancelled, Request } from "./request";
import { Profiles } from "./store/profiles";
import { configurationFolder, openStore } from "./store/store";
import { Users } from "./store/users";
import { type WebSession, WebSessions } from "./store/web-sessions";

/** Serves requests from standard input until it closes. */
export function startBackend(): void {
  const output = new Output(() => process.exit(0));
  const backend = new Backend(output, startOptions(process.argv.slice(2)));
  output.line({ event: "ready" });
  backend.announceSession();
  const lines = createInterface({ input: process.stdin, crlfDelay: Number.POSITIVE_INFINITY });
  lines.on("line", (line) => backend.handle(line));
  lines.on("close", () => output.end().then(() => process.exit(0)));
}

interface StartOptions {
  /** Off when several people use the backend: then each has to sign in. */
  localUserMode: boolean;
  sessionUuid?: string;
}

/** Options that this backend doesn't know are for others that a host may start instead of it. */
function startOptions(words: string[]): StartOptions {
  const resume = words.find((word) => word.startsWith("--session-uuid="));
  return {
    localUserMode: !words.includes("--require-login"),
    sessionUuid: resume?.slice("--session-uuid=".length),
  };
}

class Backend {
  private readonly running = new Map<string, Request>();
  private readonly context: CommandContext;
  private readonly webSessions: WebSessions;
  private readonly recovered: boolean;

  constructor(
    private readonly output: Output,
    private readonly options: StartOptions,
  ) {
    const folder = configurationFolder();
    const store = openStore(folder);
    this.webSessions = new WebSessions(store);
    const { session, recovered } = this.webSessions.resume(options.sessionUuid);
    this.recovered = recovered;
    const profiles = new Profiles(store);
    const users = new Users(store);
    if (options.localUserMode && session.userId === undefined) signInLocalUser(session, profiles);
    this.context = { folder, store, session, profiles, users };
  }

  announceSession(): void {
    const { session, profiles } = this.context;
    const signedIn = session.profileId !== undefined;
    this.output.line({
      request_state: {
        type: "OK",
        msg: this.recovered ? "Session recovered" : "A new session has been created",
      },
      session_uuid: session.uuid,
      local_user_mode: this.options.localUserMode,
      active_profile: signedIn ? profiles.get(session.profileId!) : null,
    });
  }

  async handle(line: string): Promise<void> {
    if (!line.trim()) return;
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch {
      message = undefined;
    }
    const id =
      isRecord(message) && typeof message.request_id === "string" ? message.request_id : "";
    if (isRecord(message) && message.request === "prompt_reply") {
      this.running.get(id)?.answerPrompt(message.type === "OK" ? String(message.reply) : undefined);
      return;
    }
    const request = new Request(id, this.output);
    if (!isRecord(message) || !id) {
      request.fail("A request must be one JSON object on a line, with a request_id.");
      return;
    }
    this.running.set(id, request);
    try {
      await this.serve(request, message);
    } catch (error) {
      if (error instanceof Cancelled) request.cancel();
      else request.fail(error);
    } finally {
      if (this.running.get(id) === request) this.running.delete(id);
    }
  }

  private async serve(request: Request, message: Record<string, unknown>): Promise<void> {
    switch (message.request) {
      case "execute":
        return this.execute(request, message);
      case "authenticate":
        return request.finishWith({ active_profile: this.authenticate(message) });
      case "logout":
        return this.logout(request);
      default:
        throw new Error(`Unknown request "${message.request}".`);
    }
  }

  private async execute(request: Request, message: Record<string, unknown>): Promise<void> {
    const name = String(message.command);
    const command = commands.get(name);
    if (!command) throw new Error(`The command "${name}" is not available.`);
    if (this.context.session.userId === undefined && !command.needsNoUser) {
      throw new Error("Sign in first.");
    }
    const values = { ...fieldsOf(message.args), ...fieldsOf(message.kwargs) };
    request.finish(await command.run(new CommandArguments(values), this.context, request));
  }

  private authenticate(message: Record<string, unknown>): unknown {
    const { session, users, profiles } = this.context;
    const credentials = new CommandArguments(message);
    session.userId = users.authenticate(
      credentials.text("username"),
      credentials.text("password"),
      this.options.localUserMode,
    );
    const profile = profiles.defaultOf(session.userId);
    session.profileId = profile.id;
    this.webSessions.save(session);
    return profile;
  }

  private logout(request: Request): void {
    const { session } = this.context;
    this.webSessions.save({ uuid: session.uuid });
    session.userId = undefined;
    session.profileId = undefined;
    request.finish(undefined);
  }
}

function signInLocalUser(session: WebSession, profiles: Profiles): void {
  session.userId = 1;
  session.profileId = profiles.defaultOf(1).id;
}

function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}
