import { assumedServerVersion } from "../../../app";
import { QueryType } from "../../../base/statement-kinds";
import type { StatementSpan } from "../../../parsing/common/language-service";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type {
  DialectDetails,
  LanguageApi,
  LanguageOperations,
  LanguageReply,
  LanguageRequest,
} from "../../../parsing/language-messages";
import { splitStatements as splitOstra } from "../../../parsing/ostra/statement-splitter";
import { splitStatements as splitSqlite } from "../../../parsing/sqlite/statement-splitter";
import { markEmptyStatements } from "../statements/empty-statements";
import type { Script } from "../statements/statement-list";
import { LanguageWorkerPool } from "../workers";

type Question<Api extends LanguageApi> = LanguageOperations[Api]["request"];

/** One for all editors, since each worker holds the grammars. */
let pool: LanguageWorkerPool | undefined;
const prepared = new Set<ServiceLanguage>();

/** Lets the workers read a grammar before the first key needs it, which takes a while. */
export function prepareLanguage(language: ServiceLanguage): void {
  if (prepared.has(language)) return;
  prepared.add(language);
  const dialect = { language, version: assumedServerVersion(), sqlMode: "" };
  const sql =
    "SELECT a, count(*) AS n FROM t JOIN u ON t.b = u.b WHERE c > 'x' GROUP BY a ORDER BY n";
  void askLanguageWorker("tokenize", dialect, { statements: [{ text: sql, offset: 0 }] });
  void askLanguageWorker("validate", dialect, { sql, offset: 0 });
}

/** What is said when the workers fail: nothing that would keep anybody from typing and running. */
const neutralAnswers: {
  [Api in LanguageApi]: (request: LanguageRequest<Api>) => LanguageReply<Api>;
} = {
  queryType: () => ({ queryType: QueryType.Unknown }),
  split: () => ({ content: [] }),
  validate: () => ({ content: [] }),
  tokenize: () => ({ tokens: [] }),
  info: () => ({}),
  suggestion: () => {
    const nothing = { isQuoted: false, keywords: [], functions: [], dbObjects: [], tables: [] };
    return { completions: nothing };
  },
  preprocessStatement: ({ sql }) => ({ query: sql, changed: false, updatable: false }),
  addSemicolon: ({ sql }) => ({ query: sql, changed: false }),
  parameters: () => ({ parameters: [] }),
};

/** Asks once more when a worker dies over it, and then does without. */
export async function askLanguageWorker<Api extends LanguageApi>(
  api: Api,
  dialect: DialectDetails,
  question: Question<Api>,
): Promise<LanguageReply<Api>> {
  const request = { api, ...dialect, ...question } as unknown as LanguageRequest<Api>;
  try {
    return await send(request).catch(() => send(request));
  } catch (error) {
    console.warn(`The language services have no answer to "${api}":`, error);
    return neutralAnswers[api](request);
  }
}

function send<Api extends LanguageApi>(request: LanguageRequest<Api>): Promise<LanguageReply<Api>> {
  return new Promise((resolve, reject) => {
    pool ??= new LanguageWorkerPool();
    pool
      .runTask(request)
      .then((_taskId, { final: _, ...reply }) => resolve(reply as LanguageReply<Api>))
      .catch((_taskId, error) => reject(error));
  });
}

/** Shorter texts are cut sooner than a worker would answer, and within a small part of a frame. */
const longestCutHere = 50_000;

/** Cuts a script into statements. */
export async function splitStatements(
  dialect: DialectDetails,
  { isWanted, length, read }: Script,
  delimiter: string,
): Promise<StatementSpan[]> {
  const sql = read(0, length);
  const cutHere = () => splitHere(dialect, sql, delimiter);
  if (length <= longestCutHere) return markEmptyStatements(read, cutHere());
  const { content } = await askLanguageWorker("split", dialect, { sql, delimiter });
  if (!isWanted()) return [];
  return markEmptyStatements(read, content.length > 0 ? content : cutHere());
}

function splitHere(dialect: DialectDetails, sql: string, delimiter: string): StatementSpan[] {
  const { language, sqlMode, version } = dialect;
  if (language === ServiceLanguage.Sqlite) return splitSqlite(sql, delimiter);
  return splitOstra(sql, delimiter, version, sqlMode);
}
