import type { WorkerTaskMessage } from "../../protocol/worker-messages";
import type { LanguageService } from "./common/language-service";
import { ServiceLanguage } from "./common/service-enums";
import type { LanguageApi, LanguageReply, LanguageRequest } from "./language-messages";
import { OstraParseUnit } from "./ostra/parse-unit";

/** The door to the page, or to a test that takes its place. */
export interface WorkerPort {
  post(message: WorkerTaskMessage): void;
  onMessage(listener: (message: WorkerTaskMessage<LanguageRequest<LanguageApi>>) => void): void;
}

type Answer<Api extends LanguageApi> = LanguageReply<Api> | Promise<LanguageReply<Api>>;

type ServiceApi = Exclude<LanguageApi, "split">;
type Operation<Api extends ServiceApi> = (
  service: LanguageService,
  request: LanguageRequest<Api>,
) => Answer<Api>;

const operations: { [Api in ServiceApi]: Operation<Api> } = {
  queryType: (service, { sql, version, sqlMode }) => ({
    queryType: service.determineQueryType(sql, version, sqlMode),
  }),
  validate: (service, { sql, version, sqlMode, offset }) => {
    service.errorCheck(sql, OstraParseUnit.Generic, version, sqlMode);
    return { content: service.errorsWithOffset(offset) };
  },
  info: async (service, { sql, offset, version, sqlMode }) => ({
    info: await service.getQuickInfo(sql, offset, version, sqlMode),
  }),
  suggestion: (service, { sql, offset, line, column, currentSchema, version, sqlMode }) => ({
    completions: service.getCompletionsAtPosition(
      sql,
      offset,
      line,
      column,
      currentSchema,
      version,
      sqlMode,
    ),
  }),
  preprocessStatement: (service, { sql, version, sqlMode, offset, count, forceSecondaryEngine }) =>
    service.preprocessStatement(sql, version, sqlMode, offset, count, forceSecondaryEngine),
  addSemicolon: (service, { sql, version, sqlMode }) => {
    const [query, changed] = service.checkAndAddSemicolon(sql, version, sqlMode);
    return { query, changed };
  },
  parameters: (service, { sql, version, sqlMode }) => ({
    parameters: service.extractQueryParameters(sql, version, sqlMode),
  }),
  tokenize: async (service, { statements, version, sqlMode }) => ({
    tokens: await service.tokenize(statements, version, sqlMode),
  }),
};

/** Answers the page's requests, each with one final reply. */
export function serveLanguageRequests(port: WorkerPort): void {
  port.onMessage(async ({ taskId, data }) => {
    // The pool's notice that a task has ended. There is nothing to clean up.
    if ((data.api as string) === "cleanup") return;
    port.post({ taskId, data: { ...(await answer(data)), final: true } });
    // Whoever splits a text will soon want its colours and errors.
    if (data.api === "split") loadService(data.language).catch(() => {});
  });
}

async function answer(request: LanguageRequest<LanguageApi>): Promise<object> {
  try {
    return await (request.api === "split" ? split(request) : ask(request));
  } catch (error) {
    // Without a reply the task would keep its worker for ever.
    return { error: error instanceof Error ? error.message || error.name : String(error) };
  }
}

async function ask<Api extends ServiceApi>(request: LanguageRequest<Api>): Promise<object> {
  const { api } = request;
  if (!Object.hasOwn(operations, api)) {
    throw new Error(`The language service has no operation "${api}".`);
  }
  return operations[api](await loadService(request.language), request);
}

/** The grammars are large, so each comes when it is first needed. */
async function loadService(language: ServiceLanguage): Promise<LanguageService> {
  return language === ServiceLanguage.Sqlite
    ? (await import("./sqlite")).SQLiteParsingServices.instance
    : (await import("./ostra")).OstraParsingServices.instance;
}

/** Needs no grammar, so a new worker can do it at once. */
async function split({
  language,
  sql,
  delimiter,
  version,
  sqlMode,
}: LanguageRequest<"split">): Promise<LanguageReply<"split">> {
  if (language === ServiceLanguage.Sqlite) {
    const { splitStatements } = await import("./sqlite/statement-splitter");
    return { content: splitStatements(sql, delimiter) };
  }
  const { splitStatements } = await import("./ostra/statement-splitter");
  return { content: splitStatements(sql, delimiter, version, sqlMode) };
}
