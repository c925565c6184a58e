import { readdirSync } from "node:fs";
import { join } from "node:path";
import { readJson } from "../../../protocol/exact-json";
import { CommandArguments, isRecord } from "./arguments";
import { withWholeCharacters } from "./characters";
import { commands } from "./commands";
import { checkOwnership } from "./commands/ownership";
import { openServices, type Services } from "./context";
import { finishCommits } from "./engines/ostra/storage/joint-commit";
import { completeFiles } from "./files";
import { Log } from "./log";
import { Output } from "./output";
import { readLines } from "./read-lines";
import { Cancelled, Request } from "./request";
import type { Profile } from "./store/profiles";
import { configurationFolder } from "./store/store";
import { localUserName } from "./store/users";
import { type WebSession, WebSessions } from "./store/web-sessions";

/** Serves requests from standard input until it closes. */
export function startBackend(): void {
  const output = new Output(() => end());
  const backend = openBackend(output);
  let isEnding = false;
  const end = async () => {
    if (isEnding) return;
    isEnding = true;
    // The last changes of a migration can take their time. The host waits for who says so.
    setInterval(() => output.line({ event: "ending" }), 1000);
    // The sessions first: whoever sees the backend end may remove its files.
    await backend.endSessions().finally(() => process.exit(0));
  };
  // At a log-out the system sends several of them, besides the host's own.
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, end);
  output.line({ event: "ready" });
  backend.announceSession();
  const finish = () => output.end().then(end);
  readLines(process.stdin, (line) => backend.handle(line), finish);
}

/** The host shows what stands on standard error when there is no ready line. */
function openBackend(output: Output): Backend {
  try {
    return new Backend(output, startOptions(process.argv.slice(2)));
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    console.error(reason);
    process.exit(1);
  }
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
  private readonly services: Services;
  private readonly log = new Log(configurationFolder());
  private readonly webSessions: WebSessions;
  private readonly session: WebSession;
  private readonly recovered: boolean;
  /** After a kill it would be too late. What fails here is done at the end. */
  private readonly completing = setInterval(
    () => void this.completeServers(1000).catch(() => {}),
    2000,
  ).unref();

  constructor(
    private readonly output: Output,
    private readonly options: StartOptions,
  ) {
    this.services = openServices(configurationFolder());
    this.webSessions = new WebSessions(this.services.store);
    const { session, recovered } = this.webSessions.resume(options.sessionUuid);
    this.session = session;
    this.recovered = recovered;
    if (options.localUserMode && !recovered) this.signIn(localUserName, "");
    this.services.sessions.pool.prepare();
    this.services.moduleSessions.onLost = (lost) =>
      output.line({ request_state: { type: "OK", msg: "" }, session: lost.describe() });
    this.log.line(`Started as process ${process.pid}`);
  }

  async endSessions(): Promise<void> {
    this.services.rest.end();
    await this.services.migrations.end();
    await this.services.sessions.pool.end();
    this.services.store.close();
    clearInterval(this.completing);
    await this.completeServers();
    this.log.line(`Ended process ${process.pid}`);
  }

  private async completeServers(rest?: number): Promise<void> {
    const engines = join(configurationFolder(), "engines");
    for (const name of readdirSync(engines)) {
      await finishCommits(join(engines, name));
      completeFiles(join(engines, name), rest);
    }
  }

  announceSession(): void {
    const { profileId } = this.session;
    this.output.line({
      request_state: {
        type: "OK",
        msg: this.recovered ? "Session recovered" : "A new session has been created",
      },
      session_uuid: this.session.uuid,
      local_user_mode: this.options.localUserMode,
      active_profile: profileId === undefined ? null : this.services.profiles.get(profileId),
    });
  }

  async handle(line: string): Promise<void> {
    if (!line.trim()) return;
    let message: unknown;
    try {
      message = readJson(withWholeCharacters(line));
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
      if (error instanceof Cancelled) {
        request.cancel();
      } else {
        this.log.failure(String(message.command ?? message.request), error);
        request.fail(error);
      }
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
    const { userId = -1, profileId = -1 } = this.session;
    if (!command.needsNoUser && userId < 0) throw new Error("Sign in first.");
    const context = {
      ...this.services,
      userId,
      profileId,
      useProfile: (id: number) => this.useProfile(id),
    };
    const values = { ...fieldsOf(message.args), ...fieldsOf(message.kwargs) };
    checkOwnership(values, userId, this.services.store);
    const { moduleSessions } = this.services;
    request.session = () => moduleSessions.find(values.module_session_id)?.describe();
    request.finish(await command.run(new CommandArguments(values), context, request));
  }

  private authenticate(message: Record<string, unknown>): Profile {
    const credentials = new CommandArguments(message);
    return this.signIn(credentials.text("username"), credentials.text("password"));
  }

  private signIn(name: string, password: string): Profile {
    const { users, profiles } = this.services;
    const userId = users.authenticate(name, password, this.options.localUserMode);
    const profile = profiles.defaultOf(userId);
    Object.assign(this.session, { userId, profileId: profile.id });
    this.webSessions.save(this.session);
    return profile;
  }

  private useProfile(id: number): void {
    this.session.profileId = this.services.profiles.get(id).id;
    this.webSessions.save(this.session);
  }

  private logout(request: Request): void {
    Object.assign(this.session, { userId: undefined, profileId: undefined });
    this.webSessions.save(this.session);
    request.finishWith({ active_profile: null });
  }
}

function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}
