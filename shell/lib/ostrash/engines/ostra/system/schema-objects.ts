import { globalPrivileges } from "../session/accounts";
import { isSqliteFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import type { SchemaFile } from "../storage/schema-file";
import type { SchemaRow } from "../storage/schemas";
import { viewColumns } from "../translating/queries";
import { characterSets } from "../types/character-sets";
import { type ColumnType, familyOf, isTextual, textLengths } from "../types/column-type";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { type Row, systemDefinition } from "./system-table";
import { systemSchemaTables } from "./system-tables";

/** All schemas with their objects, the server's own left out. */
export function eachSchema<T>(
  session: ServerSession,
  read: (schema: SchemaRow, file: SchemaFile) => T[],
): T[] {
  const { schemas } = session.connection;
  return schemas
    .all()
    .filter(({ name }) => isVisible(session, name))
    .flatMap((schema) => {
      try {
        return read(schema, schemas.file(schema.name));
      } catch (error) {
        // One damaged file must not hide the other schemas.
        if (!isSqliteFailure(error)) throw error;
        session.warnings.add(`Schema '${schema.name}' cannot be read: ${error.message}`, 1033);
        return [];
      }
    });
}

export function isVisible(session: ServerSession, schema: string): boolean {
  const { accounts, account } = session.parts;
  return (
    accounts.allows(account, "SHOW DATABASES") ||
    Object.keys(globalPrivileges).some((privilege) =>
      accounts.allows(account, privilege, schema, "*"),
    )
  );
}

/** Changes whenever some schema's objects change, or the schemas themselves. */
export function catalogueVersion(session: ServerSession): string {
  const { schemas } = session.connection;
  const versions = eachSchema(session, (_, file) => [`${file.path} ${file.version}`]);
  return JSON.stringify([schemas.all(), versions]);
}

export interface Listed {
  schema: string;
  table: TableDefinition;
  file?: SchemaFile;
}

export function eachTable(session: ServerSession): Listed[] {
  const own = Object.entries(systemSchemaTables()).flatMap(([schema, tables]) =>
    Object.entries(tables).map(([name, table]) => ({
      schema,
      table: systemDefinition(schema, name, table),
    })),
  );
  return [
    ...own,
    ...eachSchema<Listed>(session, ({ name }, file) =>
      file.objects("table").map((table) => ({ schema: name, table, file })),
    ),
  ];
}

/** Views with the columns that their queries give. */
export function eachView(
  session: ServerSession,
): { schema: string; table: Pick<TableDefinition, "name" | "columns"> }[] {
  return eachSchema(session, ({ name: schema }, file) =>
    file.objects("view").map((view) => {
      const t = session.translation({ sql: "", parameters: [] });
      let columns: ColumnDefinition[] = [];
      try {
        columns = viewColumns(t, view, schema);
      } catch {
        // A view whose tables are gone has no columns any more.
      }
      return { schema, table: { name: view.name, columns } };
    }),
  );
}

/** What the catalogue says of a type's sizes, for columns and parameters. */
export function typeColumns(type: ColumnType): Row {
  const family = familyOf(type);
  const bytes = isTextual(type) ? (characterSets[type.charset ?? "utf8mb4"]?.length ?? 4) : 1;
  const longest =
    type.values !== undefined
      ? Math.max(0, ...type.values.map((value) => value.length))
      : (textLengths[type.name] ?? type.length);
  const isLong = isTextual(type) || family === "bytes";
  const digits: Record<string, number> = {
    tinyint: 3,
    smallint: 5,
    mediumint: 7,
    int: 10,
    bigint: 19,
  };
  const precision: Record<string, number | undefined> = {
    decimal: type.length,
    float: type.name === "float" ? 12 : 22,
    integer: type.name === "bigint" && type.unsigned ? 20 : digits[type.name],
    bit: type.length,
  };
  return {
    DATA_TYPE: type.name,
    CHARACTER_MAXIMUM_LENGTH: isLong ? longest : null,
    CHARACTER_OCTET_LENGTH:
      isLong && longest !== undefined
        ? type.name in textLengths
          ? longest
          : longest * bytes
        : null,
    NUMERIC_PRECISION: precision[family] ?? null,
    NUMERIC_SCALE: family === "decimal" ? type.scale : family === "integer" ? 0 : null,
    DATETIME_PRECISION: ["datetime", "timestamp", "time"].includes(type.name)
      ? (type.length ?? 0)
      : null,
    CHARACTER_SET_NAME: isTextual(type) ? type.charset : null,
    COLLATION_NAME: isTextual(type) ? type.collation : null,
  };
}
