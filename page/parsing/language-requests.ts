import type { WorkerTaskMessage } from "../../protocol/worker-messages";
import type { LanguageService } from "./common/language-service";
import { ServiceLanguage } from "./common/service-enums";
import type { LanguageApi, LanguageReply, LanguageRequest } from "./language-messages";
import { OstraParseUnit, OstraParsingServices } from "./ostra";
import { SQLiteParsingServices } from "./sqlite";

/** The door to the page, or to a test that takes its place. */
export interface WorkerPort {
  post(message: WorkerTaskMessage): void;
  onMessage(listener: (message: WorkerTaskMessage<LanguageRequest<LanguageApi>>) => void): void;
}

type Operation<Api extends LanguageApi> = (
  service: LanguageService,
  request: LanguageRequest<Api>,
) => LanguageReply<Api> | Promise<LanguageReply<Api>>;

const operations: { [Api in LanguageApi]: Operation<Api> } = {
  queryType: (service, { sql, version }) => ({
    queryType: service.determineQueryType(sql, version),
  }),
  split: (service, { sql, delimiter, version }) => ({
    content: service.determineStatementRanges(sql, delimiter, version),
  }),
  validate: (service, { sql, version, sqlMode, offset }) => {
    service.errorCheck(sql, OstraParseUnit.Generic, version, sqlMode);
    return { content: service.errorsWithOffset(offset) };
  },
  info: async (service, { sql, offset, version }) => ({
    info: await service.getQuickInfo(sql, offset, version),
  }),
  suggestion: (service, { sql, offset, line, column, currentSchema, version }) => ({
    completions: service.getCompletionsAtPosition(
      sql,
      offset,
      line,
      column,
      currentSchema,
      version,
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

/** The operations that the Ostra dialect does not offer yet. */
const missingForOstra: LanguageApi[] = ["info", "suggestion", "tokenize"];

/** Answers the page's requests, each with one final reply. */
export function serveLanguageRequests(port: WorkerPort): void {
  // Made now, so that the first request need not wait for them.
  const ostra = OstraParsingServices.instance as unknown as LanguageService;
  const sqlite = SQLiteParsingServices.instance;

  port.onMessage(async ({ taskId, data }) => {
    // The pool's notice that a task has ended. There is nothing to clean up.
    if ((data.api as string) === "cleanup") return;
    const service = data.language === ServiceLanguage.Sqlite ? sqlite : ostra;
    port.post({ taskId, data: { ...(await answer(service, data)), final: true } });
  });

  async function answer<Api extends LanguageApi>(
    service: LanguageService,
    request: LanguageRequest<Api>,
  ): Promise<object> {
    const { api } = request;
    try {
      if (!Object.hasOwn(operations, api) || (service === ostra && missingForOstra.includes(api))) {
        throw new Error(`The language service has no operation "${api}".`);
      }
      return await operations[api](service, request);
    } catch (error) {
      // Without a reply the task would keep its worker for ever.
      return { error: error instanceof Error ? error.message || error.name : String(error) };
    }
  }
}
