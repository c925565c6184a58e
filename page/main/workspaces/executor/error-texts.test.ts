import { expect, it } from "vitest";
import { MessageType, ResponseError } from "../../../base";
import { statementError } from "./error-texts";

const ofBackend = (msg: string, code?: number) =>
  new ResponseError({ requestState: { type: "ERROR", msg, code } });

const syntax =
  "You have an error in your SQL syntax; check the manual that corresponds to your Ostra server version for the right syntax to use near 'form\nt' at line ";

it.each([
  ["moves the line of a syntax error", ofBackend(`${syntax}2`, 1064), `${syntax}11`, 1064],
  ["keeps other lines", ofBackend("Bad value at line 2", 1366), "Bad value at line 2", 1366],
  [
    "reads the number from older texts",
    ofBackend("ScriptingError: ClassicSession.run_sql: \nException: Ostra Error (1146): No table"),
    "ERROR: Ostra Error (1146): No table",
    1146,
  ],
  ["tells causes", new Error("Lost", { cause: new Error("Gone") }), "Lost\nGone", undefined],
])("%s", (_, failure, text, code) => {
  expect(statementError(failure, 10)).toMatchObject({ type: MessageType.Error, text, code });
});

const cancelled = "Cancelled: query was prematurely stopped";

it.each([
  [ofBackend("Query execution was interrupted", 1201), cancelled],
  [
    ofBackend("Query execution was interrupted. The open transaction was rolled back.", 1201),
    `${cancelled}. The open transaction was rolled back.`,
  ],
  [AbortSignal.abort().reason, cancelled],
])("warns of a stop, with what it has cost: %s", (failure, text) => {
  expect(statementError(failure, 1)).toMatchObject({
    type: MessageType.Warning,
    text,
  });
});
