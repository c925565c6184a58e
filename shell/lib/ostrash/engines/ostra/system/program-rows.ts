import type { ServerSession } from "../session/server-session";
import type { Row } from "../session/system-tables";
import { describeType } from "../types/column-type";
import type { RoutineDefinition } from "../types/definitions";
import { eachSchema, typeColumns } from "./schema-objects";
import { systemRoutines } from "./system-routines";

export function routineRows(session: ServerSession): Row[] {
  const stored = eachSchema(session, ({ name, collation }, file) =>
    [...file.objects("function"), ...file.objects("procedure")].map((routine) => ({
      ROUTINE_SCHEMA: name,
      DATABASE_COLLATION: collation,
      ...routineColumns(session, routine),
      ROUTINE_DEFINITION: session.rights.readsRoutine(name, routine) ? routine.body.text : null,
    })),
  );
  return [
    ...systemRoutines.map((routine) => ({
      ROUTINE_SCHEMA: "sys",
      ...routineColumns(session, routine),
    })),
    ...stored,
  ].map((row) => ({ ROUTINE_CATALOG: "def", PARAMETER_STYLE: "SQL", ...row }));
}

function routineColumns(session: ServerSession, routine: RoutineDefinition): Row {
  return {
    SPECIFIC_NAME: routine.name,
    ROUTINE_NAME: routine.name,
    ROUTINE_TYPE: routine.type,
    ...(routine.returns ? typeColumns(routine.returns) : { DATA_TYPE: "" }),
    DTD_IDENTIFIER: routine.returns ? describeType(routine.returns) : null,
    ROUTINE_BODY: routine.language === "SQL" ? "SQL" : "EXTERNAL",
    ROUTINE_DEFINITION: routine.body.text,
    EXTERNAL_LANGUAGE: routine.language,
    IS_DETERMINISTIC: routine.deterministic ? "YES" : "NO",
    SQL_DATA_ACCESS: routine.dataAccess,
    SECURITY_TYPE: routine.security,
    CREATED: session.timeHere(routine.createdAt),
    LAST_ALTERED: session.timeHere(routine.changedAt),
    SQL_MODE: routine.body.sqlMode,
    ROUTINE_COMMENT: routine.comment,
    DEFINER: routine.definer,
    CHARACTER_SET_CLIENT: "utf8mb4",
    COLLATION_CONNECTION: "utf8mb4_0900_ai_ci",
  };
}

export function parameterRows(session: ServerSession): Row[] {
  const all = [
    ...systemRoutines.map((routine) => ({ schema: "sys", routine })),
    ...eachSchema(session, ({ name: schema }, file) =>
      [...file.objects("function"), ...file.objects("procedure")].map((routine) => ({
        schema,
        routine,
      })),
    ),
  ];
  return all.flatMap(({ schema, routine }) => {
    const result = routine.returns ? [{ name: null, mode: null, type: routine.returns }] : [];
    const shift = result.length;
    return [...result, ...routine.parameters].map(({ name, mode, type }, index) => ({
      SPECIFIC_CATALOG: "def",
      SPECIFIC_SCHEMA: schema,
      SPECIFIC_NAME: routine.name,
      ORDINAL_POSITION: index + 1 - shift,
      PARAMETER_MODE: mode,
      PARAMETER_NAME: name,
      ...typeColumns(type),
      DTD_IDENTIFIER: describeType(type),
      ROUTINE_TYPE: routine.type,
    }));
  });
}
