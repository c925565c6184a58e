import type { ExecutionContext } from "../blocks/execution-context";
import type { Diagnostic } from "../blocks/script-execution-context";
import { ScriptFile } from "./script-file";

interface MessageChain {
  messageText: string;
  next?: MessageChain[];
}

/** What the script service finds wrong in a block. */
export const checkScript = (block: ExecutionContext): Promise<Diagnostic[]> => check(block, true);

/** For blocks whose names come from elsewhere: only what cannot be read at all. */
export const checkSyntax = (block: ExecutionContext): Promise<Diagnostic[]> => check(block, false);

/** TypeScript's number for a "return" outside of functions. */
const strayReturn = 1108;

async function check(block: ExecutionContext, knowsNames: boolean): Promise<Diagnostic[]> {
  const file = ScriptFile.of(block);
  // A script that waits for something runs as a function, and shows what it returns. Its block can be gone
  // before the service answers.
  const isFunction = /\bawait\b/.test(block.code);
  const service = await file?.service();
  if (!file || !service || file.isClosed) return [];
  const found = await Promise.all([
    service.getSyntacticDiagnostics(file.name),
    knowsNames ? service.getSemanticDiagnostics(file.name) : [],
  ]);
  return found.flat().flatMap(({ category, code, length = 0, messageText, start = 0 }) => {
    const message = messageOf(messageText);
    const isRight = asksForTypes(code, message) || (isFunction && code === strayReturn);
    return isRight ? [] : [{ start, length, severity: category, message }];
  });
}

/**
 * Scripts need not declare the types that the service could not find out, as in `{ list: [], best: null }`, or
 * takes more widely than they are meant, as in `const graph = { type: "line" }`.
 */
const asksForTypes = (code: number, message: string) =>
  (code >= 7000 && code < 8000) ||
  /type '(never|null|undefined|\{\})'\.$|^Type 'string' is not assignable to type '"/m.test(
    message,
  );

function messageOf(text: string | MessageChain): string {
  if (typeof text === "string") return text;
  return [text.messageText, ...(text.next ?? []).map(messageOf)].join("\n");
}
