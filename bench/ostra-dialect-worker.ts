/*
 * Runs in a worker thread and times the checking or the tokenizing of the texts it is sent. A
 * message is a pair of task and texts, and gets one reply with a time for each text and the size
 * of the heap. The services and their caches live as long as the thread, so later messages find
 * them warm.
 */
import { getHeapStatistics } from "node:v8";
import { parentPort } from "node:worker_threads";
import { CharacterStream } from "../page/parsing/common/character-stream";
import { OstraParseUnit, OstraParsingServices } from "../page/parsing/ostra";
import { OstraKaloLexer } from "../page/parsing/ostra/generated/OstraKaloLexer";

const version = 90500;

/** How long each statement takes to be checked, in milliseconds. */
function validate(statements: string[]): number[] {
  const services = OstraParsingServices.instance;
  return statements.map((sql) => {
    const start = performance.now();
    // The time of a rejected statement would say nothing, so the first error ends the task. The
    // statement is cut to 200 characters because some are very long.
    if (!services.errorCheck(sql, OstraParseUnit.Generic, version, "")) {
      const [{ message }] = services.errorsWithOffset(0);
      throw new Error(`${message} in ${sql.slice(0, 200)}`);
    }
    return performance.now() - start;
  });
}

/** How long each text takes to be cut into tokens, in milliseconds. */
function tokenize(texts: string[]): number[] {
  const lexer = new OstraKaloLexer(new CharacterStream(""));
  lexer.serverVersion = version;
  return texts.map((text) => {
    const start = performance.now();
    lexer.inputStream = new CharacterStream(text);
    // Type -1 marks the end of the text. The tokens themselves are dropped.
    while (lexer.nextToken().type !== -1);
    return performance.now() - start;
  });
}

parentPort?.on("message", ([task, texts]: ["validate" | "tokenize", string[]]) => {
  const times = task === "validate" ? validate(texts) : tokenize(texts);
  parentPort?.postMessage({ times, memory: getHeapStatistics().total_heap_size });
});
