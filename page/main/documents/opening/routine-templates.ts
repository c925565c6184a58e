import { buildQualifiedIdentifier, quoteIdentifier } from "../../../base";

export type RoutineKind = "Procedure" | "Function" | "ProcedureJs" | "FunctionJs" | "LibraryJs";

/** A script to start a new routine or library from. */
export function routineTemplate(kind: RoutineKind, schema: string, name: string): string {
  const routine = buildQualifiedIdentifier(schema, name);
  return templates[kind](routine, quoteIdentifier(schema));
}

type Template = (routine: string, schema: string) => string;

const templates: Record<RoutineKind, Template> = {
  Procedure: (procedure) => `DELIMITER %%
DROP PROCEDURE IF EXISTS ${procedure}%%
/* Add or remove procedure IN/OUT/INOUT parameters as needed. */
CREATE PROCEDURE ${procedure}(IN arg1 INTEGER, OUT arg2 INTEGER)
SQL SECURITY DEFINER
NOT DETERMINISTIC
BEGIN
    /* Insert the procedure code here. */
    SET arg2 = arg1 * 2;
END%%
DELIMITER ;

CALL ${procedure}(1, @arg2);
SELECT @arg2;`,

  Function: (name) => `DELIMITER %%
DROP FUNCTION IF EXISTS ${name}%%
/* Add or remove function parameters as needed. */
CREATE FUNCTION ${name}(arg1 INTEGER)
RETURNS INTEGER
SQL SECURITY DEFINER
DETERMINISTIC
BEGIN
    /* Insert the function code here. */
    return arg1;
END%%
DELIMITER ;

SELECT ${name}(1);`,

  FunctionJs: (name, schema) => `DROP FUNCTION IF EXISTS ${name};
/* Add or remove function parameters as needed. */
CREATE FUNCTION ${name}(arg1 INTEGER)
RETURNS INTEGER
${librariesComment(schema)}
SQL SECURITY DEFINER
DETERMINISTIC LANGUAGE JAVASCRIPT
AS $$
    /* Insert the function code here. */
    console.log("Hello World!");
    console.log('{"info": "This is Javascript"}');
    // console.log("Imported function: " + lib1.f());
    // throw "Custom Error";
    return arg1;
$$;
SELECT ${name}(1);`,

  ProcedureJs: (procedure, schema) => `DROP PROCEDURE IF EXISTS ${procedure};
/* Add or remove procedure parameters as needed. */
CREATE PROCEDURE ${procedure}(IN arg1 INTEGER, OUT arg2 INTEGER)
${librariesComment(schema)}
DETERMINISTIC LANGUAGE JAVASCRIPT
AS $$
    /* Insert the procedure code here. */
    console.log("Hello World!");
    const sql_query = session.prepare('SELECT ?');
    const query_result = sql_query.bind(arg1).execute().fetchOne();
    arg2 = query_result[0];
    // console.log("Imported function: " + lib1.f());
$$;
CALL${procedure}(42, @out);
SELECT @out;`,

  LibraryJs: (library) => `DROP LIBRARY IF EXISTS ${library};
CREATE LIBRARY ${library}
LANGUAGE JAVASCRIPT
AS $$
    /* Insert the library code here. */
    export function f(x) {
        return x + 1;
    }
    export class MyRectangle {
        /* your class implementation */
    }
    export const myConst = 7;
$$;
`,
};

/** Names can hold what ends a comment. */
function librariesComment(schema: string): string {
  const name = schema.replaceAll("*/", "* /");
  return `/* USING (${name}.\`library1\` AS lib1, \`other_schema\`.\`library2\` AS lib2) */`;
}
