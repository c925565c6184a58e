import type { LanguageRequest } from "../../parsing/language-requests";
import { LanguageWorkerPool } from "./workers";

// biome-ignore lint/suspicious/noExplicitAny: each operation has an answer of its own.
type Reply = any;

/** One for all editors, since each worker holds the grammars. */
const pool = new LanguageWorkerPool<Reply>();

export function askLanguageService(request: Partial<LanguageRequest>): Promise<Reply> {
  return new Promise((resolve, reject) => {
    pool
      .runTask({ version: 90000, sqlMode: "", offset: 0, ...request })
      .then((_, reply) => resolve(reply))
      .catch((_, error) => reject(new Error(String(error))));
  });
}
