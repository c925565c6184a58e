import { serverError } from "../errors";
import { withDefaultsMoved } from "../pieces/stamps";
import { type FoundTable, isTemporary } from "../pieces/translation";
import { isFileFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import { type Row, systemDefinition } from "../session/system-tables";
import type { SchemaFile } from "../storage/schema-file";
import type { SchemaRow } from "../storage/schemas";
import { viewColumns } from "../translating/queries";
import { characterSets } from "../types/character-sets";
import { type ColumnType, familyOf, isTextual, textLengths } from "../types/column-type";
import type {
  ColumnDefinition,
  ObjectKind,
  SchemaObjects,
  TableDefinition,
} from "../types/definitions";
import { isSystemSchema, type ObjectName } from "../types/names";
import { systemSchemaTables } from ".";

/** A schema's objects as far as the session's account may see them. */
class SchemaView {
  constructor(
    private readonly session: ServerSession,
    private readonly schema: string,
    readonly file: SchemaFile,
  ) {}

  objects<Kind extends ObjectKind>(kind: Kind): SchemaObjects[Kind][] {
    const { rights } = this.session;
    return this.file
      .objects(kind)
      .filter((one) => rights.sees(kind, this.schema, "table" in one ? one.table : one.name));
  }

  names(kind: ObjectKind): string[] {
    if (kind === "trigger") return this.objects(kind).map(({ name }) => name);
    const { rights } = this.session;
    return this.file.names(kind).filter((name) => rights.sees(kind, this.schema, name));
  }
}

export function schemaView(session: ServerSession, schema: string): SchemaView {
  return new SchemaView(session, schema, session.connection.schemas.file(schema));
}

/** A schema, of which others learn not even whether it is there. */
export function visibleSchema({ connection, rights }: ServerSession, name: string): SchemaRow {
  const { user, host } = rights.account;
  const row = connection.schemas.find(name);
  if (!rights.seesSchema(row?.name ?? name)) {
    throw serverError("accessDeniedToSchema", user, host, name);
  }
  if (!row) throw serverError("unknownSchema", name);
  return row;
}

/** All schemas with their objects, the server's own left out. */
export function eachSchema<T>(
  session: ServerSession,
  read: (schema: SchemaRow, view: SchemaView) => T[],
): T[] {
  const { schemas } = session.connection;
  return schemas
    .all()
    .filter(({ name }) => session.rights.seesSchema(name))
    .flatMap((schema) => {
      try {
        return read(schema, schemaView(session, schema.name));
      } catch (error) {
        // One damaged file must not hide the other schemas.
        if (!isFileFailure(error)) throw error;
        session.warnings.add(`Schema '${schema.name}' cannot be read: ${error.message}`, 1033);
        return [];
      }
    });
}

const isOpenToAll = (found: Pick<FoundTable, "definition" | "schema">) =>
  isSystemSchema(found.schema) || isTemporary(found);

/** A table or view, unless the session's account has nothing to do with it. */
export function visibleObject(session: ServerSession, name: ObjectName): FoundTable {
  return session.translation().touch(name, "SELECT").table;
}

/** The table as the session's clock tells of its TIMESTAMPs. */
function onClock({ home, zone }: ServerSession, table: TableDefinition): TableDefinition {
  if (home === zone) return table;
  return { ...table, columns: withDefaultsMoved(table.columns, home, zone) };
}

/** A table or view for describing it, with the columns that the session's account may see. */
export function visibleTable(
  session: ServerSession,
  name: ObjectName,
): { found: FoundTable; columns: ColumnDefinition[] } {
  const found = visibleObject(session, name);
  if (found.kind === "table") {
    found.definition = onClock(session, knownTable(session, found.schema, found.definition));
  }
  const { definition, schema } = found;
  const t = session.translation();
  const columns =
    found.kind === "table" ? found.definition.columns : viewColumns(t, found.definition, schema);
  const part = isOpenToAll(found) ? undefined : session.rights.knownPart(schema, definition.name);
  return { found, columns: columns.filter(({ name }) => part?.knows(name) ?? true) };
}

/** A table without the keys and checks that would name columns which the session's account may not know. */
function knownTable(
  session: ServerSession,
  schema: string,
  table: TableDefinition,
): TableDefinition {
  const part = isOpenToAll({ definition: table, schema })
    ? undefined
    : session.rights.knownPart(schema, table.name);
  if (!part) return table;
  const isKnown = (column?: string) => column !== undefined && part.knows(column);
  return {
    ...table,
    keys: table.keys.filter(({ parts }) => parts.every(({ column }) => isKnown(column))),
    foreignKeys: table.foreignKeys.filter(({ columns }) => columns.every(isKnown)),
    checks: [],
  };
}

/** Changes whenever some schema's objects change, or the schemas themselves. */
export function catalogueVersion(session: ServerSession): string {
  const { schemas } = session.connection;
  const versions = eachSchema(session, (_, { file }) => [`${file.path} ${file.version}`]);
  return JSON.stringify([schemas.all(), versions, session.rights.version, session.zone]);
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
    ...eachSchema<Listed>(session, ({ name }, view) =>
      view.objects("table").map((table) => ({
        schema: name,
        table: onClock(session, knownTable(session, name, table)),
        file: view.file,
      })),
    ),
  ];
}

/** Views with the columns that their queries give. */
export function eachView(
  session: ServerSession,
): { schema: string; table: Pick<TableDefinition, "name" | "columns"> }[] {
  return eachSchema(session, ({ name: schema }, visible) =>
    visible.objects("view").map((view) => {
      const t = session.translation();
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
