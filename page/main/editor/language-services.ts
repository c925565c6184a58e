import type {
  DialectDetails,
  LanguageApi,
  LanguageOperations,
  LanguageReply,
} from "../../parsing/language-messages";
import { LanguageWorkerPool } from "./workers";

type Request<Api extends LanguageApi> = { api: Api } & LanguageOperations[Api]["request"] &
  Partial<DialectDetails>;

/** One for all editors, since each worker holds the grammars. */
const pool = new LanguageWorkerPool();

export function askLanguageService<Api extends LanguageApi>(
  request: Request<Api>,
): Promise<LanguageReply<Api>> {
  return new Promise((resolve, reject) => {
    pool
      .runTask({ version: 90000, sqlMode: "", ...request })
      .then((_, reply) => resolve(reply as LanguageReply<Api>))
      .catch((_, error) => reject(new Error(String(error))));
  });
}
