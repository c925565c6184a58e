import type { WorkerTaskMessage } from "../../protocol/worker-messages";
import type { GrammarService, WordService } from "./common/language-service";
import { ServiceLanguage } from "./common/service-enums";
import type { LanguageApi, LanguageReply, LanguageRequest } from "./language-messages";
import { OstraParseUnit } from "./ostra/parse-unit";

/** The door to the page, or to a test that takes its place. */
export interface WorkerPort {
  post(message: WorkerTaskMessage): void;
  onMessage(listener: (message: WorkerTaskMessage<LanguageRequest<LanguageApi>>) => void): void;
}

/** The grammars are large. So each comes when it is first needed, and what works without it before. */
async function loadWords(language: ServiceLanguage): Promise<WordService> {
  return language === ServiceLanguage.Sqlite
    ? (await import("./sqlite/parsing-services")).SQLiteParsingServices.instance
    : (await import("./ostra/word-services")).OstraWordServices.instance;
}

async function loadGrammar(language: ServiceLanguage): Promise<GrammarService> {
  return language === ServiceLanguage.Sqlite
    ? (await import("./sqlite/parsing-services")).SQLiteParsingServices.instance
    : (await import("./ostra/parsing-services")).OstraParsingServices.instance;
}

type Operation<Api extends LanguageApi> = (
  request: LanguageRequest<Api>,
) => Promise<LanguageReply<Api>>;

const operations: { [Api in LanguageApi]: Operation<Api> } = {
  async split({ language, sql, delimiter, version, sqlMode }) {
    if (language === ServiceLanguage.Sqlite) {
      const { splitStatements } = await import("./sqlite/statement-splitter");
      return { content: splitStatements(sql, delimiter) };
    }
    const { splitStatements } = await import("./ostra/statement-splitter");
    return { content: splitStatements(sql, delimiter, version, sqlMode) };
  },
  async queryType({ language, sql, version, sqlMode }) {
    const words = await loadWords(language);
    return { queryType: words.determineQueryType(sql, version, sqlMode) };
  },
  async tokenize({ language, statements, version, sqlMode }) {
    const words = await loadWords(language);
    return { tokens: await words.tokenize(statements, version, sqlMode) };
  },
  async info({ language, sql, offset, version, sqlMode }) {
    const words = await loadWords(language);
    return { info: await words.getQuickInfo(sql, offset, version, sqlMode) };
  },
  async parameters({ language, sql, version, sqlMode }) {
    const words = await loadWords(language);
    return { parameters: words.extractQueryParameters(sql, version, sqlMode) };
  },
  async validate({ language, sql, offset, version, sqlMode }) {
    const grammar = await loadGrammar(language);
    grammar.errorCheck(sql, OstraParseUnit.Generic, version, sqlMode);
    return { content: grammar.errorsWithOffset(offset) };
  },
  async suggestion({ language, sql, offset, line, column, currentSchema, version, sqlMode }) {
    const grammar = await loadGrammar(language);
    const place = [offset, line, column, currentSchema] as const;
    return { completions: grammar.getCompletionsAtPosition(sql, ...place, version, sqlMode) };
  },
  async preprocessStatement({ language, sql, version, sqlMode, ...page }) {
    const grammar = await loadGrammar(language);
    const { offset, count, forceSecondaryEngine } = page;
    return grammar.preprocessStatement(sql, version, sqlMode, offset, count, forceSecondaryEngine);
  },
  async addSemicolon({ language, sql, version, sqlMode }) {
    const grammar = await loadGrammar(language);
    const [query, changed] = grammar.checkAndAddSemicolon(sql, version, sqlMode);
    return { query, changed };
  },
};

/** Answers the page's requests, each with one final reply. */
export function serveLanguageRequests(port: WorkerPort): void {
  port.onMessage(async ({ taskId, data }) => {
    // The pool's notice that a task has ended. There is nothing to clean up.
    if ((data.api as string) === "cleanup") return;
    port.post({ taskId, data: { ...(await answer(data)), final: true } });
    // Who asks for statements will soon want their colours, and then their errors.
    if (data.api === "split") loadWords(data.language).catch(() => {});
    if (data.api === "tokenize") loadGrammar(data.language).catch(() => {});
  });
}

async function answer<Api extends LanguageApi>(request: LanguageRequest<Api>): Promise<object> {
  const { api } = request;
  try {
    if (!Object.hasOwn(operations, api)) {
      throw new Error(`The language service has no operation "${api}".`);
    }
    // A server that is not known yet has told no mode.
    return await operations[api]({ ...request, sqlMode: request.sqlMode ?? "" });
  } catch (error) {
    // Without a reply the task would keep its worker for ever.
    return { error: error instanceof Error ? error.message || error.name : String(error) };
  }
}
