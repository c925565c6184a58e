import { syntaxErrorPattern } from "../../../app/scripting/statement-results";
import { errorText, MessageType, ResponseError } from "../../../base";

/** What a failed statement has to tell. */
export interface StatementError {
  type: MessageType;
  text: string;
  /** The number that the server gave it. */
  code?: number;
}

/** The statement was stopped, by the user or another session. */
const statementKilled = 1201;
const syntaxError = 1064;
/** The secondary engine cannot run the statement. */
export const notOffloaded = 3889;

/** Makes the backend's failure readable. The statement begins at `firstLine` of its block. */
export function statementError(failure: unknown, firstLine: number): StatementError {
  // Stopped before it was sent.
  const isStopped = failure instanceof DOMException && failure.name === "AbortError";
  const { code, text } = isStopped
    ? { code: statementKilled, text: "" }
    : failure instanceof ResponseError
      ? ofServer(failure)
      : { text: withoutOrigin(errorText(failure)) };
  if (code === statementKilled) {
    // What else the stop has done comes behind the first sentence.
    const consequence = /interrupted\. (.+)/s.exec(text)?.[1];
    const message = "Cancelled: query was prematurely stopped";
    return {
      type: MessageType.Warning,
      text: consequence ? `${message}. ${consequence}` : message,
      code,
    };
  }
  const type = MessageType.Error;
  if (code !== syntaxError) return { type, text, code };
  const inBlock = text.replace(
    syntaxErrorPattern,
    (_, beginning, _near, line) => beginning + (Number(line) + firstLine - 1),
  );
  return { type, text: inBlock, code };
}

function ofServer({ info, message }: ResponseError): { text: string; code?: number } {
  const { code } = info.requestState;
  if (code !== undefined) return { text: withoutOrigin(message), code };
  const [, number] = /Ostra Error\s*\((\d+)\)/.exec(message) ?? [];
  const text = message
    .replace(/^ScriptingError: ClassicSession\.run_sql: \r?\n/, "")
    .trim()
    .replace(/^Exception: /, "ERROR: ");
  return { text: withoutOrigin(text), code: number ? Number(number) : undefined };
}

function withoutOrigin(text: string): string {
  return text.replaceAll(" ClassicSession.run_sql:", "");
}
