import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { writeJson } from "../../../../../protocol/exact-json";
import { isRecord } from "../../arguments";
import type { WorkingSession } from "../../sessions/working-session";
import { type MetadataRow, RestMetadata } from "../metadata/metadata";
import { type Operation, operationOf } from "../privileges";
import { addressPath } from "./address-path";
import { type Answer, redirect } from "./answers";
import { Authentication } from "./authentication";
import { checkByProcedure, checkRoles } from "./authorization";
import {
  type Catalog,
  readCatalog,
  type ServedObject,
  type ServedRoutine,
  type ServedService,
} from "./catalog";
import { contentAt } from "./content";
import { withoutNullMarks } from "./json-text";
import {
  type LendingAnswer,
  portDistance,
  type ServiceMessage,
  type ServiceStart,
} from "./lending";
import { Logins } from "./logins";
import { answerObject } from "./object-requests";
import { answerHeaders, checkHost, checkOrigin } from "./origins";
import { longestAt, placeOf, schemaAt, serviceAt } from "./places";
import { notFound, Refusal, refusalOf } from "./refusal";
import { type Asked, readBody, readLogin } from "./requests";
import { callOf, currentRoutine } from "./routines";
import { Tasks } from "./tasks";
import { WorkSessions } from "./work-sessions";

/** Serves what a server publishes until the backend has gone. */
export function runRestService(): void {
  // The backend decides when this ends, also when both hear of a Ctrl+C or a log-out.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => {});
  process.once("disconnect", () => process.exit(0));
  const send = (message: ServiceMessage) => void process.send?.(message);
  process.once("message", async (start: ServiceStart) => {
    const work = new WorkSessions(start, send);
    process.on("message", (answer: LendingAnswer) => work.receive(answer));
    send({ port: await new RestServer(work, start.notebookKey).listen(start.port) });
  });
}

/** Refuses who has not signed in, or may not do something, where that is needed. */
type CheckUser = (isNeeded: boolean, operation?: Operation) => void;

/** Answers requests of this machine alone. */
class RestServer {
  private port!: number;
  private authentication!: Authentication;
  private catalog?: Catalog;
  private readonly logins = new Logins();
  private readonly tasks = new Tasks();

  constructor(
    private readonly work: WorkSessions,
    private readonly notebookKey: string,
  ) {}

  /** Answers the port. */
  async listen(firstPort: number): Promise<number> {
    const answer = (request: IncomingMessage, response: ServerResponse) =>
      void this.serve(request, response);
    const server = createServer(
      {
        // Filters stand in addresses, and some name thousands of documents.
        maxHeaderSize: 1 << 20,
        // On a busy machine, a client can pause for seconds while it sends.
        keepAliveTimeout: 60_000,
      },
      answer,
    );
    this.port = firstPort;
    while (!(await listens(server, this.port))) this.port += portDistance;
    this.authentication = new Authentication(
      this.logins,
      this.work,
      `http://localhost:${this.port}`,
    );
    return this.port;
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
      const path = pathname.slice(service.path.length);
      const token = request.headers.authorization?.replace(/^Bearer /i, "");
      const asked = {
        ...{ path, token },
        body: async (hasSignedIn: boolean) => (await readBody(request, hasSignedIn)).body,
        login: () => readLogin(request),
        signal: gone.signal,
        // Of the answer to HEAD, Node sends no more than the beginning.
        method: request.method === "HEAD" ? "GET" : (request.method ?? "GET"),
        query: url.searchParams,
        ifMatch: request.headers["if-match"],
      };
      send(200, await this.answer(asked, service, catalog));
    } catch (error) {
      const { message, reason, status } = refusalOf(error);
      // Notebooks are where services are developed. Nobody else has their key.
      const isDeveloper = request.headers["x-auth-token"] === this.notebookKey;
      const told = isDeveloper && reason ? `${message} ${reason}` : message;
      send(status, JSON.stringify({ status, message: told }));
    }
  }

  private async answer(request: Asked, service: ServedService, catalog: Catalog): Promise<Answer> {
    const { path, token } = request;
    const authPath = [service.authPath, "/authentication"].find((one) =>
      path.startsWith(`${one}/`),
    );
    if (authPath) {
      const step = path.slice(authPath.length);
      return this.authentication.answer(step, request, service, catalog);
    }
    const object = longestAt(path, service.objects);
    const user = this.logins.userOf(token, service, catalog);
    const checkUser: CheckUser = (isNeeded, operation = "READ") => {
      if (isNeeded) checkRoles(user, operation, { object, service }, catalog);
    };
    return object
      ? this.answerAt(object, request, service, user, checkUser)
      : this.answerBeside(request, service, catalog, checkUser);
  }

  /** Files, and what describes a schema or the service itself. */
  private async answerBeside(
    { method, path, query }: Asked,
    service: ServedService,
    { options }: Catalog,
    checkUser: CheckUser,
  ): Promise<Answer> {
    const described = method === "GET" && path.endsWith("/_metadata") && schemaAt(path, service);
    if (described) {
      checkUser(Boolean(described.requires_auth));
      return JSON.stringify(described.metadata ?? {});
    }
    const set = longestAt(path, service.contentSets);
    if (!set || method !== "GET") throw notFound();
    checkUser(Boolean(set.row.requires_auth));
    const below = path.slice(set.path.length);
    const content = await this.work.forRequest((session) =>
      contentAt(session, set.row, below, options),
    );
    checkUser(content.requiresAuth);
    // A page finds its other files only from inside its folder.
    return content.isFolder && !path.endsWith("/")
      ? redirect(`${service.path}${path}/${query.size > 0 ? `?${query}` : ""}`)
      : content;
  }

  /** The documents of a table or view, what a routine answers, or what describes either. */
  private async answerAt(
    object: ServedObject,
    request: Asked,
    service: ServedService,
    user: MetadataRow | undefined,
    checkUser: CheckUser,
  ): Promise<Answer> {
    const { method, path, query, signal } = request;
    const rest = path.slice(object.path.length + 1) || undefined;
    const isDescription = rest === "_metadata" && method === "GET";
    const operation = operationOf(method, object.routine !== undefined && !isDescription);
    checkUser(object.requiresAuth, operation);
    if (object.row.auth_stored_procedure) {
      const check = (session: WorkingSession) =>
        checkByProcedure(session, object, method, user?.id);
      await this.work.forCheck(check, signal);
    }
    if (isDescription) return JSON.stringify(object.row.metadata ?? {});
    const body = () => request.body(user !== undefined);
    if (object.routine) {
      const asked = { ...request, body, userId: user?.id };
      return this.callRoutine(asked, object, object.routine, rest);
    }
    const { table } = object;
    if (!table) throw notFound();
    const asked = {
      method,
      object: { ...object, table },
      userId: user?.id,
      url: `http://localhost:${this.port}${service.path}${object.path}`,
      key: rest,
      query,
      ifMatch: request.ifMatch,
      body: await body(),
      withLinks: service.options.includeLinksInResults === true,
    };
    const work = (session: WorkingSession) => answerObject(session, asked);
    return method === "GET"
      ? this.work.forRequest(work, signal)
      : this.work.forChange(work, signal);
  }

  private async callRoutine(
    {
      body,
      method,
      signal,
      userId,
    }: Pick<Asked, "method" | "signal"> & { body(): Promise<unknown>; userId?: string },
    { path }: ServedObject,
    published: ServedRoutine,
    taskId?: string,
  ): Promise<string> {
    if (taskId !== undefined) {
      const answer =
        method === "GET"
          ? this.tasks.status(path, taskId, userId)
          : method === "DELETE" && (await this.tasks.kill(path, taskId, userId)) && {};
      if (!answer) throw notFound();
      return writeJson(answer);
    }
    if (method !== "POST") throw notFound();
    const parameters = withoutNullMarks((await body()) ?? {});
    if (!isRecord(parameters)) throw new Refusal(400, "The parameters must be a record.");
    // Sessions that call routines begin anew each time, and know nothing of the server yet.
    const routine = await this.work.forCatalog((session) => currentRoutine(session, published));
    const call = callOf(routine, parameters, userId);
    if (!routine.isTask) {
      return this.work.forCall(async (session) => writeJson(await call(session)), signal);
    }
    const task = this.tasks.start(path, userId, (began) =>
      this.work.forTask(async (session) => {
        began(session);
        const result = await call(session);
        return routine.isFunction ? result : ((result.outParameters ?? {}) as typeof result);
      }),
    );
    return writeJson(task);
  }

  /** Read again only when something has changed. */
  private async currentCatalog(): Promise<Catalog> {
    const version = await this.work.catalogVersion();
    if (this.catalog?.version !== version) {
      this.catalog = await this.work.forCatalog((session) =>
        readCatalog(new RestMetadata(session)),
      );
    }
    return this.catalog as Catalog;
  }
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
