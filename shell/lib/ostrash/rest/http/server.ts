import { randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { isRecord } from "../../arguments";
import { EngineError, errorCode } from "../../engines/engine";
import type {
  DatabaseSession,
  SessionServices,
  SessionTarget,
} from "../../sessions/database-session";
import { SessionLeases } from "../../sessions/leases";
import { queryRows } from "../../sessions/query-rows";
import type { Credentials } from "../../store/credentials";
import { passwordName, restUser } from "../grants";
import { type MetadataRow, RestMetadata } from "../metadata/metadata";
import { isAllowed, type Operation, operationOf } from "../privileges";
import { addressPath } from "./address-path";
import { checkByProcedure } from "./authorization";
import {
  type Catalog,
  readCatalog,
  type ServedObject,
  type ServedRoutine,
  type ServedService,
} from "./catalog";
import { contentAt, contentType, indexNames } from "./content";
import { RawJson } from "./exact-values";
import { jsonText, parseExactly, withoutNullMarks } from "./json-text";
import { completedPage, completionAddress, loginPage } from "./login-page";
import { Logins } from "./logins";
import { forUser } from "./mapping";
import { answerObject } from "./object-requests";
import { answerHeaders, checkHost, checkOrigin } from "./origins";
import { notFound, Refusal } from "./refusal";
import { callRoutine } from "./routines";
import { Tasks } from "./tasks";

/** The first port that is tried. Later ones are odd, too: pages count on that. */
const firstPort = 8443;

/** Seconds to wait for rows that somebody has locked. Clients wait a little longer for an answer. */
const patience = 5;

/** Rows locked for longer, writers in each other's way, a lost session: the same request may succeed later. */
const passingErrors: ReadonlyArray<number | undefined> = [1205, 1213, errorCode.sessionLost];

const longestBody = 64 << 20;

export interface HttpServices {
  leases: SessionLeases;
  sessions: SessionServices;
  credentials: Credentials;
}

/** An answer: a text in JSON, or something else with its type. */
type Answer =
  string | { type: string; content: Buffer; status?: number; headers?: Record<string, string> };

/**
 * Serves what is published, on this machine alone. It starts when somebody is told the address of a
 * service.
 */
export class RestHttp {
  private starting?: Promise<string>;
  private target!: SessionTarget;
  private catalog?: Catalog;
  private readonly logins = new Logins();
  private readonly tasks = new Tasks();
  /** What takes long must keep neither others waiting nor the question how far it is. */
  private readonly requests: SessionLeases;
  private readonly calls: SessionLeases;
  private readonly longWork: SessionLeases;
  /** Opens the service to scripts of notebooks. */
  readonly notebookKey = randomUUID();
  /** Undefined until it runs. */
  port?: number;

  constructor(private readonly services: HttpServices) {
    this.requests = new SessionLeases(services.sessions);
    this.calls = new SessionLeases(services.sessions);
    this.longWork = new SessionLeases(services.sessions);
  }

  /** The address below which all services stand, without a "/" at its end. */
  address(metadata: RestMetadata): Promise<string> {
    this.starting ??= this.start(metadata).catch((error) => {
      this.starting = undefined;
      throw error;
    });
    return this.starting;
  }

  private async start(metadata: RestMetadata): Promise<string> {
    await metadata.upgrade();
    const { account_owner: owner, port: remembered } = await metadata.config();
    const { dbType, options } = metadata.session.target;
    this.target = {
      dbType,
      options: { ...options, user: restUser.user, schema: undefined },
      password: this.services.credentials.get(Number(owner), passwordName(metadata.session)),
    };
    const server = createServer((request, response) => void this.serve(request, response));
    let port = Number(remembered ?? firstPort);
    while (!(await listens(server, port))) port += 2;
    // Exported code names the port. Where another program has it now, the next start tries it again.
    if (remembered === null) await metadata.changeConfig({ port });
    server.unref();
    this.port = port;
    return `http://localhost:${port}`;
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let options: Record<string, unknown> = {};
    const send = (usualStatus: number, answer: Answer) => {
      const text = { type: "application/json; charset=utf-8", content: answer };
      const { content, headers, status, type } = {
        status: usualStatus,
        headers: {},
        ...(typeof answer === "string" ? text : answer),
      };
      const all = { ...answerHeaders(request, options), "Content-Type": type, ...headers };
      response.writeHead(status, all).end(content);
    };
    const gone = new AbortController();
    response.once("close", () => gone.abort());
    try {
      checkHost(request);
      const url = new URL(request.url ?? "", "http://localhost");
      const catalog = await this.currentCatalog();
      const { content, pathname } = placeOf(addressPath(url.pathname, true), catalog);
      const service = serviceAt(pathname, catalog);
      options = service?.options ?? {};
      checkOrigin(request, options, this.notebookKey);
      if (request.method === "OPTIONS")
        return void response.writeHead(204, answerHeaders(request, options)).end();
      if (content) return send(200, content);
      if (!service) throw notFound();
      const { body, isForm } = await readBody(request);
      const path = pathname.slice(service.path.length);
      const token = request.headers.authorization?.replace(/^Bearer /i, "");
      const asked = {
        ...{ body, isForm, path, token },
        signal: gone.signal,
        // Of the answer to HEAD, Node sends no more than the beginning.
        method: request.method === "HEAD" ? "GET" : (request.method ?? "GET"),
        query: url.searchParams,
      };
      send(200, await this.answer(asked, service, catalog));
    } catch (error) {
      const { message, status } = refusalOf(error);
      send(status, JSON.stringify({ status, message }));
    }
  }

  private async answer(request: Asked, service: ServedService, catalog: Catalog): Promise<Answer> {
    const { body, method, path, query, signal, token } = request;
    const authPath = [service.authPath, "/authentication"].find((one) =>
      path.startsWith(`${one}/`),
    );
    if (authPath) return this.authenticate(path.slice(authPath.length), request, service, catalog);

    const object = longestAt(path, service.objects);
    const user = this.logins.userOf(token, service, catalog);
    const checkUser = (isNeeded: boolean, operation: Operation = "READ") => {
      if (!isNeeded) return;
      if (!user) throw new Refusal(401, "Sign in first.");
      const own = catalog.userRoles.filter(({ user_id: id }) => id === user.id);
      if (own.length === 0) throw new Refusal(403, "Your account may not use this service.");
      const place = {
        serviceId: service.row.id,
        service: String(service.row.url_context_root),
        ...(object && {
          schema: String(object.schema.request_path),
          object: String(object.row.request_path),
        }),
      };
      const roles = own.map(({ role_id: id }) => String(id));
      if (isAllowed(roles, operation, place, catalog)) return;
      throw new Refusal(403, `Your roles do not allow ${operation} here.`);
    };
    if (!object) {
      const described = method === "GET" && path.endsWith("/_metadata") && schemaAt(path, service);
      if (described) {
        checkUser(Boolean(described.requires_auth));
        return JSON.stringify(described.metadata ?? {});
      }
      const set = longestAt(path, service.contentSets);
      if (!set || method !== "GET") throw notFound();
      checkUser(Boolean(set.row.requires_auth));
      const below = path.slice(set.path.length);
      const content = await this.work((session) =>
        contentAt(session, set.row, below, catalog.options),
      );
      checkUser(content.requiresAuth);
      // A page finds its other files only from inside its folder.
      return content.isFolder && !path.endsWith("/")
        ? redirect(`${service.path}${path}/${query.size > 0 ? `?${query}` : ""}`)
        : content;
    }
    const rest = path.slice(object.path.length + 1) || undefined;
    const isDescription = rest === "_metadata" && method === "GET";
    const operation = operationOf(method, object.routine !== undefined && !isDescription);
    checkUser(object.requiresAuth, operation);
    if (object.row.auth_stored_procedure) {
      const check = (session: DatabaseSession) =>
        checkByProcedure(session, object, method, user?.id);
      await this.runRoutine(check, this.calls, signal);
    }
    if (isDescription) return JSON.stringify(object.row.metadata ?? {});
    if (object.routine) return this.callRoutine(request, object, object.routine, rest);
    const { table } = object;
    if (!table) throw notFound();
    const asked = {
      method,
      object: { ...object, table: forUser(table, user?.id) },
      url: `http://localhost:${this.port}${service.path}${object.path}`,
      key: rest,
      query,
      body,
      withLinks: service.options.includeLinksInResults === true,
    };
    return this.work((session) => answerObject(session, asked), this.requests, signal);
  }

  private async authenticate(
    step: string,
    { body, isForm, method, query, token }: Asked,
    service: ServedService,
    catalog: Catalog,
  ): Promise<Answer> {
    if (method === "GET" && step === "/completed") return completedPage();
    if (method === "GET" && step === "/login") {
      // Whoever would be refused afterwards need not type a password.
      completionAddress(service, query);
      return loginPage();
    }
    if (method === "GET" && step === "/status") {
      const user = this.logins.userOf(token, service, catalog);
      return JSON.stringify(
        user
          ? { status: "authorized", user: { name: user.name, email: user.email ?? "" } }
          : { status: "unauthorized" },
      );
    }
    if (method === "GET" && step === "/authApps") {
      return JSON.stringify(
        service.apps.map(({ auth_vendor_id: vendor, name }) => ({
          name,
          vendorId: `0x${Buffer.from(String(vendor), "base64").toString("hex")}`,
        })),
      );
    }
    if (method === "POST" && step === "/login" && isForm) {
      return this.signInByForm(body as Record<string, string>, query, service, catalog);
    }
    if (method === "POST" && step === "/login") {
      const login = (body ?? {}) as Record<string, unknown>;
      const { sessions } = this.services;
      const result = await this.work((session) => {
        const metadata = new RestMetadata(session);
        return this.logins.login(login, service, catalog, metadata, {
          sessions,
          target: this.target,
        });
      });
      return JSON.stringify(result);
    }
    if (method === "POST" && step === "/logout") {
      this.logins.logout(token);
      return "{}";
    }
    throw notFound();
  }

  private async signInByForm(
    form: Record<string, string>,
    query: URLSearchParams,
    service: ServedService,
    catalog: Catalog,
  ): Promise<Answer> {
    const app = service.apps.find(({ name }) => name === query.get("app"));
    if (!app) return loginPage("This service has no such authentication app.");
    try {
      const { accessToken } = await this.work((session) =>
        this.logins.signIn(form, app, service, catalog, new RestMetadata(session), {
          sessions: this.services.sessions,
          target: this.target,
        }),
      );
      const address = completionAddress(service, query, accessToken);
      const completed = `http://localhost:${this.port}${service.path}${service.authPath}/completed`;
      return redirect(address ?? `${completed}?login=success&onCompletionClose=manual`);
    } catch (error) {
      if (error instanceof Refusal && error.status === 401) return loginPage(error.message);
      throw error;
    }
  }

  private async callRoutine(
    { body, method, signal }: Asked,
    { path }: ServedObject,
    routine: ServedRoutine,
    taskId?: string,
  ): Promise<string> {
    if (taskId !== undefined) {
      const answer =
        method === "GET"
          ? this.tasks.status(path, taskId)
          : method === "DELETE" && (await this.tasks.kill(path, taskId)) && {};
      if (!answer) throw notFound();
      return jsonText(answer);
    }
    if (method !== "POST") throw notFound();
    const parameters = withoutNullMarks(body ?? {});
    if (!isRecord(parameters)) throw new Refusal(400, "The parameters must be a record.");
    if (!routine.isTask) {
      const call = async (session: DatabaseSession) =>
        jsonText(await callRoutine(session, routine, parameters));
      return this.runRoutine(call, this.calls, signal);
    }
    const task = this.tasks.start(path, (began) =>
      this.runRoutine(async (session) => {
        began(session);
        const result = await callRoutine(session, routine, parameters);
        return routine.isFunction ? result : ((result.outParameters ?? {}) as typeof result);
      }, this.longWork),
    );
    return jsonText(task);
  }

  /** The signal tells that nobody waits for the result any longer. */
  private work<Result>(
    task: (session: DatabaseSession) => Promise<Result>,
    leases = this.requests,
    signal?: AbortSignal,
  ): Promise<Result> {
    return leases.use(this.target, async (session) => {
      const stop = () => void session.stopStatement();
      signal?.addEventListener("abort", stop);
      try {
        signal?.throwIfAborted();
        await queryRows(session, `SET SESSION korbe_lock_wait_timeout = ${patience}`);
        signal?.throwIfAborted();
        return await task(session);
      } finally {
        signal?.removeEventListener("abort", stop);
      }
    });
  }

  /** What a routine leaves in its session is nothing for the next user. */
  private runRoutine<Result>(
    task: (session: DatabaseSession) => Promise<Result>,
    leases: SessionLeases,
    signal?: AbortSignal,
  ): Promise<Result> {
    const run = (session: DatabaseSession) => task(session).finally(() => session.renew());
    return this.work(run, leases, signal);
  }

  /** Read again only when something has changed. */
  private currentCatalog(): Promise<Catalog> {
    return this.work(async (session) => {
      const metadata = new RestMetadata(session);
      const { metadata_version: version } = await metadata.config();
      if (this.catalog?.version !== version) this.catalog = await readCatalog(metadata);
      return this.catalog as Catalog;
    }, this.services.leases);
  }
}

interface Asked {
  method: string;
  /** Below the service. */
  path: string;
  query: URLSearchParams;
  body: unknown;
  /** Sent by a form of a page, not by a program. */
  isForm: boolean;
  token?: string;
  /** Whether its sender has gone. */
  signal: AbortSignal;
}

/** To a page that is read anew, whatever the request has sent. */
const redirect = (location: string): Answer => ({
  status: 303,
  type: "text/plain",
  content: Buffer.of(),
  headers: { location },
});

/** Outside the services, files can be defined by their text, or stand for a path within a service. */
function placeOf(pathname: string, { isEnabled, options, services }: Catalog) {
  if (!isEnabled || longestAt(pathname, services)) return { pathname };
  const wanted = decodeURIComponent(pathname.slice(1));
  for (const name of wanted === "" ? indexNames(options) : [wanted]) {
    const text = textIn(options.defaultStaticContent, name);
    if (text !== undefined) {
      return { pathname, content: { type: contentType(name), content: Buffer.from(text) } };
    }
    const target = textIn(options.defaultRedirects, name);
    if (target !== undefined) return { pathname: addressPath(target) };
  }
  return { pathname };
}

function textIn(texts: unknown, name: string): string | undefined {
  const text = isRecord(texts) && Object.hasOwn(texts, name) ? texts[name] : undefined;
  return typeof text === "string" ? text : undefined;
}

const serviceAt = (path: string, { isEnabled, services }: Catalog) =>
  isEnabled ? longestAt(path, services) : undefined;

/** The longest path wins, since one thing may stand below another. */
function longestAt<Served extends { path: string }>(
  path: string,
  all: Served[],
): Served | undefined {
  return all
    .filter((one) => path === one.path || path.startsWith(`${one.path}/`))
    .toSorted((one, other) => other.path.length - one.path.length)[0];
}

/** What a request for metadata is about, where it is no object: a schema, or the service itself. */
function schemaAt(path: string, { row, schemas }: ServedService): MetadataRow | undefined {
  const place = path.slice(0, -"/_metadata".length);
  return place === "" ? row : schemas.find(({ request_path }) => request_path === place);
}

const isFormRequest = ({ headers }: IncomingMessage) =>
  headers["content-type"]?.startsWith("application/x-www-form-urlencoded") ?? false;

async function readBody(request: IncomingMessage): Promise<{ body: unknown; isForm: boolean }> {
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of request) {
    length += piece.length;
    if (length > longestBody) throw new Refusal(413, "The request is too long.");
    pieces.push(piece);
  }
  if (length === 0) return { body: undefined, isForm: false };
  const text = Buffer.concat(pieces).toString();
  // Command lines call everything a form unless they are told otherwise.
  if (isFormRequest(request) && !/^\s*[[{]/.test(text)) {
    return { body: Object.fromEntries(new URLSearchParams(text)), isForm: true };
  }
  try {
    return { body: parseExactly(text, (digits) => new RawJson(digits)), isForm: false };
  } catch {
    throw new Refusal(400, "The body is no JSON text.");
  }
}

function refusalOf(error: unknown): { status: number; message: string } {
  if (error instanceof Refusal) return error;
  // A percent sign in the address that stands for nothing.
  if (error instanceof URIError) return { status: 400, message: "The address is not valid." };
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof EngineError)) return { status: 500, message };
  return { status: passingErrors.includes(error.code) ? 503 : 400, message };
}

/** False when another program has the port. */
function listens(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const refused = (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(false);
      else reject(error);
    };
    server.once("error", refused);
    server.listen(port, "127.0.0.1", () => {
      server.off("error", refused);
      resolve(true);
    });
  });
}
