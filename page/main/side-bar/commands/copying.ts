import { CdmEntityType } from "../../../app/entries/entity-types";
import { buildQualifiedIdentifier } from "../../../base";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import { createObjectScript } from "../../connections/tree/object-scripts";
import { hasCreateStatement } from "../../connections/tree/object-statements";
import type { SchemaObject } from "../../connections/tree/schema-objects";
import { textCommands } from "./to-editor";

const createStatementCopied = "The CREATE statement was copied to the system clipboard";

/** What a tree entry can put onto the clipboard or into an editor. */
export const copyCommands = [
  ...textCommands(
    "vyr.copyName",
    "The name was copied to the system clipboard",
    ({ caption }) => caption,
  ),
  ...textCommands(
    "vyr.copyCreateStatement",
    createStatementCopied,
    createStatement,
    hasCreateStatement,
  ),
  ...textCommands("vyr.copyCreateStatementWithDelimiters", createStatementCopied, (entry) =>
    createObjectScript(entry, { upperCase: true, useDelimiter: true }),
  ),
  ...textCommands("vyr.copyDropCreateStatementWithDelimiters", createStatementCopied, (entry) =>
    createObjectScript(entry, { upperCase: true, useDelimiter: true, includeDrop: true }),
  ),
  ...textCommands(
    "vyr.copyRoutineInvocation",
    "The routine invocation statement was copied to the system clipboard",
    (entry) => routineInvocation(entry as SchemaObject),
  ),
];

/** In an editor it can be run as it stands, and the next one can follow. */
async function createStatement(entry: CdmEntry, inEditor: boolean): Promise<string> {
  const script = await createObjectScript(entry, { upperCase: true, useDelimiter: inEditor });
  return inEditor ? script.replace(/;?$/, ";\n") : script;
}

const parameterQuery = `SELECT PARAMETER_NAME, PARAMETER_MODE FROM information_schema.PARAMETERS
  WHERE SPECIFIC_SCHEMA = ? AND SPECIFIC_NAME = ? AND ROUTINE_TYPE = ? AND ORDINAL_POSITION > 0
  ORDER BY ORDINAL_POSITION`;

/** The parameters as placeholders; a variable stands where the routine gives something back. */
async function routineInvocation(routine: SchemaObject): Promise<string> {
  const { caption, connection, schema, type } = routine;
  const isProcedure = type === CdmEntityType.StoredProcedure;
  const kind = isProcedure ? "PROCEDURE" : "FUNCTION";
  const result = await connection.backend.executeService(parameterQuery, [schema, caption, kind]);
  return invocationStatement(schema, caption, isProcedure, (result?.rows ?? []) as ParameterRow[]);
}

type ParameterRow = [name: unknown, mode: unknown];

function invocationStatement(
  schema: string,
  name: string,
  isProcedure: boolean,
  parameters: readonly ParameterRow[],
): string {
  const values = parameters.map(([parameter, mode]) => {
    if (typeof parameter !== "string") {
      throw new Error("Failed to load routine parameter metadata.");
    }
    return mode === "OUT" || mode === "INOUT" ? `@${parameter}` : `<${parameter}>`;
  });
  const call = `${buildQualifiedIdentifier(schema, name)}(${values.join(", ")});`;
  return isProcedure ? `CALL ${call}` : call;
}
