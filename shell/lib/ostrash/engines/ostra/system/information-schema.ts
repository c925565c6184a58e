import { globalPrivileges, quotedAccount } from "../session/accounts";
import { isSqliteFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import type { SchemaFile } from "../storage/schema-file";
import { type SchemaRow, systemSchemas } from "../storage/schemas";
import { translateView } from "../translating/queries";
import { quoteName } from "../translating/translation";
import { characterSets } from "../types/character-sets";
import {
  type ColumnType,
  describeType,
  familyOf,
  isTextual,
  textLengths,
} from "../types/column-type";
import type {
  ColumnDefinition,
  KeyDefinition,
  RoutineDefinition,
  TableDefinition,
} from "../types/definitions";
import { processRows } from "./processes";
import { engineRows, pluginRows } from "./server-parts";
import { systemRoutines } from "./system-routines";
import { type Row, type SystemSchema, systemDefinition } from "./system-table";
import { systemSchemaTables } from "./system-tables";
import { plainDefault } from "./table-statement";

/** All schemas with their objects, the server's own left out. */
function eachSchema<T>(
  session: ServerSession,
  read: (schema: SchemaRow, file: SchemaFile) => T[],
): T[] {
  const { schemas } = session.connection;
  const { accounts, account } = session.parts;
  return schemas
    .all()
    .filter(({ name }) => isVisible(session, name, accounts, account))
    .flatMap((schema) => {
      try {
        return read(schema, schemas.file(schema.name));
      } catch (error) {
        // One damaged file must not hide the other schemas.
        if (!isSqliteFailure(error)) {
          throw error;
        }
        session.warn(`Schema '${schema.name}' cannot be read: ${error.message}`, 1033);
        return [];
      }
    });
}

function isVisible(
  session: ServerSession,
  schema: string,
  accounts = session.parts.accounts,
  account = session.parts.account,
): boolean {
  return (
    accounts.allows(account, "SHOW DATABASES") ||
    Object.keys(globalPrivileges).some((privilege) =>
      accounts.allows(account, privilege, schema, "*"),
    )
  );
}

/** Changes whenever some schema's objects change, or the schemas themselves. */
function catalogueVersion(session: ServerSession): string {
  const { schemas } = session.connection;
  const versions = eachSchema(session, (_, file) => [`${file.path} ${file.version}`]);
  return JSON.stringify([schemas.all(), versions]);
}

interface Listed {
  schema: string;
  table: TableDefinition;
  file?: SchemaFile;
}

function eachTable(session: ServerSession): Listed[] {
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
function eachView(
  session: ServerSession,
): { schema: string; table: Pick<TableDefinition, "name" | "columns"> }[] {
  return eachSchema(session, ({ name: schema }, file) =>
    file.objects("view").map((view) => {
      const t = session.translation({ sql: "", parameters: [] });
      let columns: ColumnDefinition[] = [];
      try {
        columns = translateView(t, view.query, view.schema ?? schema).columns.map(
          (column, index) => ({
            name: view.columns[index] ?? column.name,
            type: column.type ?? { name: "varbinary", length: 0 },
            nullable: true,
            comment: "",
          }),
        );
      } catch {
        // A view whose tables are gone has no columns any more.
      }
      return { schema, table: { name: view.name, columns } };
    }),
  );
}

interface Sizes {
  rows: number;
  data: number;
  indexes: number;
}

const pageSize = 4096;

/** Reads the size of each table from the pages of its file. */
function tableSizes(file: SchemaFile): Map<string, Sizes> {
  const sizes = new Map<string, Sizes>();
  const pages = file.values(
    "SELECT coalesce(s.tbl_name, d.name), d.name <> coalesce(s.tbl_name, d.name), sum(d.pgsize) " +
      "FROM dbstat d LEFT JOIN sqlite_schema s ON s.name = d.name WHERE d.aggregate = true GROUP BY 1, 2",
  );
  for (const [table, isIndex, bytes] of pages) {
    const size = sizes.get(String(table)) ?? { rows: 0, data: 0, indexes: 0 };
    size[isIndex ? "indexes" : "data"] += Number(bytes);
    sizes.set(String(table), size);
  }
  return sizes;
}

export function nextNumber(
  file: SchemaFile,
  { name, columns }: TableDefinition,
): number | undefined {
  if (!columns.some((column) => column.autoIncrement)) {
    return undefined;
  }
  const hasList =
    file.values("SELECT 1 FROM sqlite_schema WHERE name = 'sqlite_sequence'").length > 0;
  const [row] = hasList ? file.values("SELECT seq FROM sqlite_sequence WHERE name = ?", name) : [];
  return Number(row?.[0] ?? 0) + 1;
}

const sizeColumns = ["data_length", "index_length", "avg_row_length", "data_free"];

function tableRows(session: ServerSession, asked: (column: string) => boolean): Row[] {
  const needsSizes = sizeColumns.some(asked);
  const sizes = new Map<SchemaFile, Map<string, Sizes>>();
  const tables = eachTable(session).map(({ schema, table, file }): Row => {
    if (file && needsSizes && !sizes.has(file)) {
      sizes.set(file, tableSizes(file));
    }
    const size = file && sizes.get(file)?.get(table.name);
    const count =
      file && (asked("table_rows") || asked("avg_row_length"))
        ? Number(file.values(`SELECT count(*) FROM ${quoteName(table.name)}`)[0][0])
        : 0;
    return {
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      TABLE_TYPE:
        file || schema === "ostra" || schema === "performance_schema"
          ? "BASE TABLE"
          : schema === "sys"
            ? "VIEW"
            : "SYSTEM VIEW",
      ENGINE: schema === "sys" ? null : table.engine,
      VERSION: 10,
      ROW_FORMAT: file ? "Dynamic" : null,
      TABLE_ROWS: file ? count : null,
      AVG_ROW_LENGTH: size && count > 0 ? Math.round(size.data / count) : 0,
      DATA_LENGTH: size ? size.data : needsSizes && file ? pageSize : 0,
      MAX_DATA_LENGTH: 0,
      INDEX_LENGTH: size?.indexes ?? 0,
      DATA_FREE: 0,
      AUTO_INCREMENT: file && asked("auto_increment") ? nextNumber(file, table) : undefined,
      CREATE_TIME: table.createdAt || null,
      TABLE_COLLATION: table.collation,
      CREATE_OPTIONS:
        table.options.join(" ").toLowerCase() + (table.partitions ? " partitioned" : ""),
      TABLE_COMMENT: table.comment,
    };
  });
  const views = eachSchema(session, ({ name }, file) =>
    file.names("view").map((view) => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: name,
      TABLE_NAME: view,
      TABLE_TYPE: "VIEW",
      TABLE_COMMENT: "VIEW",
    })),
  );
  return [...tables, ...views];
}

/** What the catalogue says of a type's sizes, for columns and parameters. */
function typeColumns(type: ColumnType): Row {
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

export function extraOf(column: ColumnDefinition): string {
  return [
    column.autoIncrement && "auto_increment",
    (column.default?.kind === "expression" || column.default?.kind === "now") &&
      "DEFAULT_GENERATED",
    column.updatedNow &&
      `on update CURRENT_TIMESTAMP${column.type.length ? `(${column.type.length})` : ""}`,
    column.generated && (column.generated.stored ? "STORED GENERATED" : "VIRTUAL GENERATED"),
    column.invisible && "INVISIBLE",
  ]
    .filter(Boolean)
    .join(" ");
}

export function keyOf(column: string, keys: KeyDefinition[]): string {
  const leads = (key: KeyDefinition) => key.parts[0]?.column === column;
  const primary = keys.find((key) => key.name === "PRIMARY");
  if (primary?.parts.some((part) => part.column === column)) {
    return "PRI";
  }
  if (keys.some((key) => key.unique && key.parts.length === 1 && leads(key))) {
    return "UNI";
  }
  return keys.some(leads) ? "MUL" : "";
}

function columnRows(session: ServerSession): Row[] {
  const views = eachView(session).map((view) => ({ ...view, table: { ...view.table, keys: [] } }));
  return [...eachTable(session), ...views].flatMap(({ schema, table }) =>
    table.columns.map((column, index) => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      COLUMN_NAME: column.name,
      ORDINAL_POSITION: index + 1,
      COLUMN_DEFAULT: plainDefault(column.default),
      IS_NULLABLE: column.nullable ? "YES" : "NO",
      ...typeColumns(column.type),
      COLUMN_TYPE: describeType(column.type),
      COLUMN_KEY: keyOf(column.name, table.keys),
      EXTRA: extraOf(column),
      PRIVILEGES: "select,insert,update,references",
      COLUMN_COMMENT: column.comment,
      GENERATION_EXPRESSION: column.generated?.expression.text ?? "",
    })),
  );
}

function keyRows(session: ServerSession, asked: (column: string) => boolean): Row[] {
  return eachTable(session).flatMap(({ schema, table, file }) =>
    table.keys.flatMap((key) =>
      key.parts.map((part, index) => ({
        TABLE_CATALOG: "def",
        TABLE_SCHEMA: schema,
        TABLE_NAME: table.name,
        NON_UNIQUE: Number(!key.unique),
        INDEX_SCHEMA: schema,
        INDEX_NAME: key.name,
        SEQ_IN_INDEX: index + 1,
        COLUMN_NAME: part.column ?? null,
        COLLATION: key.kind === "FULLTEXT" ? null : part.descending ? "D" : "A",
        CARDINALITY: file && asked("cardinality") ? cardinality(file, table, key, index) : null,
        SUB_PART: part.length ?? null,
        NULLABLE: table.columns.find((column) => column.name === part.column)?.nullable
          ? "YES"
          : "",
        INDEX_TYPE: key.kind,
        COMMENT: "",
        INDEX_COMMENT: key.comment,
        IS_VISIBLE: key.invisible ? "NO" : "YES",
        EXPRESSION: part.expression?.text ?? null,
      })),
    ),
  );
}

function cardinality(
  file: SchemaFile,
  table: TableDefinition,
  key: KeyDefinition,
  index: number,
): number {
  const parts = key.parts.slice(0, index + 1).map((part) => part.column);
  const whole = key.unique && parts.length === key.parts.length;
  const columns = parts.filter((part) => part !== undefined).map(quoteName);
  const from = `FROM ${quoteName(table.name)}`;
  const sql =
    whole || columns.length === 0
      ? `SELECT count(*) ${from}`
      : `SELECT count(*) FROM (SELECT DISTINCT ${columns.join(", ")} ${from})`;
  return Number(file.values(sql)[0][0]);
}

function routineRows(session: ServerSession): Row[] {
  const stored = eachSchema(session, ({ name, collation }, file) =>
    [...file.objects("function"), ...file.objects("procedure")].map((routine) => ({
      ROUTINE_SCHEMA: name,
      DATABASE_COLLATION: collation,
      ...routineColumns(routine),
    })),
  );
  return [
    ...systemRoutines.map((routine) => ({ ROUTINE_SCHEMA: "sys", ...routineColumns(routine) })),
    ...stored,
  ].map((row) => ({ ROUTINE_CATALOG: "def", PARAMETER_STYLE: "SQL", ...row }));
}

function routineColumns(routine: RoutineDefinition): Row {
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
    CREATED: routine.createdAt,
    LAST_ALTERED: routine.changedAt,
    SQL_MODE: routine.body.sqlMode,
    ROUTINE_COMMENT: routine.comment,
    DEFINER: routine.definer,
    CHARACTER_SET_CLIENT: "utf8mb4",
    COLLATION_CONNECTION: "utf8mb4_0900_ai_ci",
  };
}

function parameterRows(session: ServerSession): Row[] {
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

function constraintRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) => {
    const row = (name: string, type: string, enforced = true) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: name,
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      CONSTRAINT_TYPE: type,
      ENFORCED: enforced ? "YES" : "NO",
    });
    return [
      ...table.keys
        .filter((key) => key.unique)
        .map((key) => row(key.name, key.name === "PRIMARY" ? "PRIMARY KEY" : "UNIQUE")),
      ...table.foreignKeys.map((key) => row(key.name, "FOREIGN KEY")),
      ...table.checks.map((check) => row(check.name, "CHECK", check.enforced)),
    ];
  });
}

function keyUsageRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) => {
    const row = (name: string, column: string, index: number) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: name,
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      COLUMN_NAME: column,
      ORDINAL_POSITION: index + 1,
    });
    return [
      ...table.keys
        .filter((key) => key.unique)
        .flatMap((key) => key.parts.map((part, index) => row(key.name, part.column ?? "", index))),
      ...table.foreignKeys.flatMap((key) =>
        key.columns.map((column, index) => ({
          ...row(key.name, column, index),
          POSITION_IN_UNIQUE_CONSTRAINT: index + 1,
          REFERENCED_TABLE_SCHEMA: schema,
          REFERENCED_TABLE_NAME: key.table.name,
          REFERENCED_COLUMN_NAME: key.referencedColumns[index],
        })),
      ),
    ];
  });
}

function referenceRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) =>
    table.foreignKeys.map((key) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: key.name,
      UNIQUE_CONSTRAINT_CATALOG: "def",
      UNIQUE_CONSTRAINT_SCHEMA: schema,
      UNIQUE_CONSTRAINT_NAME: "PRIMARY",
      MATCH_OPTION: "NONE",
      UPDATE_RULE: key.onUpdate,
      DELETE_RULE: key.onDelete,
      TABLE_NAME: table.name,
      REFERENCED_TABLE_NAME: key.table.name,
    })),
  );
}

const client = { CHARACTER_SET_CLIENT: "utf8mb4", COLLATION_CONNECTION: "utf8mb4_0900_ai_ci" };

const constraint = "CONSTRAINT_CATALOG, CONSTRAINT_SCHEMA, CONSTRAINT_NAME";

const typeList =
  "DATA_TYPE, CHARACTER_MAXIMUM_LENGTH bigint, CHARACTER_OCTET_LENGTH bigint, NUMERIC_PRECISION bigint, " +
  "NUMERIC_SCALE bigint, DATETIME_PRECISION int, CHARACTER_SET_NAME, COLLATION_NAME";

export const informationTables: SystemSchema = {
  APPLICABLE_ROLES: {
    columns:
      "USER, HOST, GRANTEE, GRANTEE_HOST, ROLE_NAME, ROLE_HOST, IS_GRANTABLE, IS_DEFAULT, IS_MANDATORY",
    rows: ({ parts }) =>
      parts.accounts.find(parts.account)?.roles.map((role) => ({
        USER: parts.account.user,
        HOST: parts.account.host,
        GRANTEE: parts.account.user,
        GRANTEE_HOST: parts.account.host,
        ROLE_NAME: role.user,
        ROLE_HOST: role.host,
        IS_GRANTABLE: "NO",
        IS_DEFAULT: parts.account.defaultRoles.some((one) => one.user === role.user) ? "YES" : "NO",
        IS_MANDATORY: "NO",
      })) ?? [],
  },
  CHARACTER_SETS: {
    columns: "CHARACTER_SET_NAME, DEFAULT_COLLATE_NAME, DESCRIPTION, MAXLEN int",
    version: () => "fixed",
    rows: () =>
      Object.entries(characterSets)
        .filter(([name]) => name !== "utf8")
        .map(([name, set]) => ({
          CHARACTER_SET_NAME: name,
          DEFAULT_COLLATE_NAME: set!.collation,
          DESCRIPTION: set!.description,
          MAXLEN: set!.length,
        })),
  },
  CHECK_CONSTRAINTS: {
    columns: `${constraint}, CHECK_CLAUSE longtext`,
    version: catalogueVersion,
    rows: (session) =>
      eachTable(session).flatMap(({ schema, table }) =>
        table.checks.map((check) => ({
          CONSTRAINT_CATALOG: "def",
          CONSTRAINT_SCHEMA: schema,
          CONSTRAINT_NAME: check.name,
          CHECK_CLAUSE: `(${check.expression.text})`,
        })),
      ),
  },
  COLLATIONS: {
    columns:
      "COLLATION_NAME, CHARACTER_SET_NAME, ID bigint, IS_DEFAULT, IS_COMPILED, SORTLEN int, PAD_ATTRIBUTE",
    version: () => "fixed",
    rows: () => collationRows(),
  },
  COLUMNS: {
    columns:
      "TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, COLUMN_NAME, ORDINAL_POSITION int, COLUMN_DEFAULT longtext, " +
      `IS_NULLABLE, ${typeList}, COLUMN_TYPE longtext, COLUMN_KEY, EXTRA, PRIVILEGES, COLUMN_COMMENT, ` +
      "GENERATION_EXPRESSION longtext, SRS_ID int",
    version: catalogueVersion,
    rows: columnRows,
  },
  ENGINES: {
    columns: "ENGINE, SUPPORT, COMMENT, TRANSACTIONS, XA, SAVEPOINTS",
    version: () => "fixed",
    rows: () => engineRows,
  },
  EVENTS: {
    columns:
      "EVENT_CATALOG, EVENT_SCHEMA, EVENT_NAME, DEFINER, TIME_ZONE, EVENT_BODY, EVENT_DEFINITION longtext, EVENT_TYPE, " +
      "EXECUTE_AT datetime, INTERVAL_VALUE, INTERVAL_FIELD, SQL_MODE, STARTS datetime, ENDS datetime, STATUS, ON_COMPLETION, " +
      "CREATED timestamp, LAST_ALTERED timestamp, LAST_EXECUTED datetime, EVENT_COMMENT, ORIGINATOR int, " +
      "CHARACTER_SET_CLIENT, COLLATION_CONNECTION, DATABASE_COLLATION",
    version: catalogueVersion,
    rows: (session) =>
      eachSchema(session, ({ name, collation }, file) =>
        file.objects("event").map((event) => ({
          EVENT_CATALOG: "def",
          EVENT_SCHEMA: name,
          EVENT_NAME: event.name,
          DEFINER: event.definer,
          TIME_ZONE: "SYSTEM",
          EVENT_BODY: "SQL",
          EVENT_DEFINITION: event.body.text,
          EVENT_TYPE: event.every ? "RECURRING" : "ONE TIME",
          EXECUTE_AT: event.at ?? null,
          INTERVAL_VALUE: event.every?.amount,
          INTERVAL_FIELD: event.every?.unit,
          SQL_MODE: event.body.sqlMode,
          STARTS: event.starts ?? null,
          ENDS: event.ends ?? null,
          STATUS: event.status,
          ON_COMPLETION: event.preserve ? "PRESERVE" : "NOT PRESERVE",
          CREATED: event.createdAt,
          LAST_ALTERED: event.createdAt,
          LAST_EXECUTED: event.lastExecuted ?? null,
          EVENT_COMMENT: event.comment,
          ORIGINATOR: 1,
          ...client,
          DATABASE_COLLATION: collation,
        })),
      ),
  },
  KEY_COLUMN_USAGE: {
    columns:
      `${constraint}, TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, COLUMN_NAME, ORDINAL_POSITION int, ` +
      "POSITION_IN_UNIQUE_CONSTRAINT int, REFERENCED_TABLE_SCHEMA, REFERENCED_TABLE_NAME, REFERENCED_COLUMN_NAME",
    version: catalogueVersion,
    rows: keyUsageRows,
  },
  LIBRARIES: {
    columns:
      "LIBRARY_CATALOG, LIBRARY_SCHEMA, LIBRARY_NAME, LIBRARY_DEFINITION longtext, LANGUAGE, CREATED timestamp, " +
      "LAST_ALTERED timestamp, SQL_MODE, LIBRARY_COMMENT, CREATOR",
    version: catalogueVersion,
    rows: (session) =>
      eachSchema(session, ({ name }, file) =>
        file.objects("library").map((library) => ({
          LIBRARY_CATALOG: "def",
          LIBRARY_SCHEMA: name,
          LIBRARY_NAME: library.name,
          LIBRARY_DEFINITION: library.body,
          LANGUAGE: library.language,
          CREATED: library.createdAt,
          LAST_ALTERED: library.createdAt,
          LIBRARY_COMMENT: library.comment,
          CREATOR: library.definer,
        })),
      ),
  },
  OPTIMIZER_TRACE: {
    columns:
      "QUERY longtext, TRACE json, MISSING_BYTES_BEYOND_MAX_MEM_SIZE int, INSUFFICIENT_PRIVILEGES int",
    rows: () => [],
  },
  PARAMETERS: {
    columns:
      "SPECIFIC_CATALOG, SPECIFIC_SCHEMA, SPECIFIC_NAME, ORDINAL_POSITION int, PARAMETER_MODE, PARAMETER_NAME, " +
      `${typeList}, DTD_IDENTIFIER longtext, ROUTINE_TYPE`,
    version: catalogueVersion,
    rows: parameterRows,
  },
  PLUGINS: {
    columns:
      "PLUGIN_NAME, PLUGIN_VERSION, PLUGIN_STATUS, PLUGIN_TYPE, PLUGIN_LIBRARY, PLUGIN_DESCRIPTION, PLUGIN_LICENSE, LOAD_OPTION",
    version: () => "fixed",
    rows: () => pluginRows,
  },
  PROCESSLIST: {
    columns: "ID unsigned, USER, HOST, DB, COMMAND, TIME int, STATE, INFO longtext",
    rows: (session) => processRows(session),
  },
  REFERENTIAL_CONSTRAINTS: {
    columns:
      `${constraint}, UNIQUE_CONSTRAINT_CATALOG, UNIQUE_CONSTRAINT_SCHEMA, UNIQUE_CONSTRAINT_NAME, MATCH_OPTION, ` +
      "UPDATE_RULE, DELETE_RULE, TABLE_NAME, REFERENCED_TABLE_NAME",
    version: catalogueVersion,
    rows: referenceRows,
  },
  ROUTINES: {
    columns:
      `SPECIFIC_NAME, ROUTINE_CATALOG, ROUTINE_SCHEMA, ROUTINE_NAME, ROUTINE_TYPE, ${typeList}, DTD_IDENTIFIER longtext, ` +
      "ROUTINE_BODY, ROUTINE_DEFINITION longtext, EXTERNAL_NAME, EXTERNAL_LANGUAGE, PARAMETER_STYLE, IS_DETERMINISTIC, " +
      "SQL_DATA_ACCESS, SQL_PATH, SECURITY_TYPE, CREATED timestamp, LAST_ALTERED timestamp, SQL_MODE, ROUTINE_COMMENT, " +
      "DEFINER, CHARACTER_SET_CLIENT, COLLATION_CONNECTION, DATABASE_COLLATION",
    version: catalogueVersion,
    rows: routineRows,
  },
  SCHEMA_PRIVILEGES: {
    columns: "GRANTEE, TABLE_CATALOG, TABLE_SCHEMA, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: (session) => grantRows(session, "SCHEMA", () => ({})),
  },
  SCHEMATA: {
    columns:
      "CATALOG_NAME, SCHEMA_NAME, DEFAULT_CHARACTER_SET_NAME, DEFAULT_COLLATION_NAME, SQL_PATH, DEFAULT_ENCRYPTION",
    version: catalogueVersion,
    rows: (session) => {
      const own = systemSchemas.map((name) => ({
        name,
        charset: "utf8mb3",
        collation: "utf8mb3_general_ci",
      }));
      const all = [
        ...own,
        ...session.connection.schemas.all().filter(({ name }) => isVisible(session, name)),
      ];
      return all.map(({ name, charset, collation }) => ({
        CATALOG_NAME: "def",
        SCHEMA_NAME: name,
        DEFAULT_CHARACTER_SET_NAME: charset,
        DEFAULT_COLLATION_NAME: collation,
        DEFAULT_ENCRYPTION: "NO",
      }));
    },
  },
  STATISTICS: {
    columns:
      "TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, NON_UNIQUE int, INDEX_SCHEMA, INDEX_NAME, SEQ_IN_INDEX int, COLUMN_NAME, " +
      "COLLATION, CARDINALITY bigint, SUB_PART bigint, PACKED, NULLABLE, INDEX_TYPE, COMMENT, INDEX_COMMENT, IS_VISIBLE, " +
      "EXPRESSION longtext",
    rows: keyRows,
  },
  TABLE_CONSTRAINTS: {
    columns: `${constraint}, TABLE_SCHEMA, TABLE_NAME, CONSTRAINT_TYPE, ENFORCED`,
    version: catalogueVersion,
    rows: constraintRows,
  },
  TABLE_PRIVILEGES: {
    columns: "GRANTEE, TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: (session) => grantRows(session, "TABLE", (object) => ({ TABLE_NAME: object })),
  },
  TABLES: {
    columns:
      "TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, TABLE_TYPE, ENGINE, VERSION int, ROW_FORMAT, TABLE_ROWS bigint, " +
      "AVG_ROW_LENGTH bigint, DATA_LENGTH bigint, MAX_DATA_LENGTH bigint, INDEX_LENGTH bigint, DATA_FREE bigint, " +
      "AUTO_INCREMENT bigint, CREATE_TIME timestamp, UPDATE_TIME datetime, CHECK_TIME datetime, TABLE_COLLATION, " +
      "CHECKSUM bigint, CREATE_OPTIONS, TABLE_COMMENT",
    rows: tableRows,
  },
  TRIGGERS: {
    columns:
      "TRIGGER_CATALOG, TRIGGER_SCHEMA, TRIGGER_NAME, EVENT_MANIPULATION, EVENT_OBJECT_CATALOG, EVENT_OBJECT_SCHEMA, " +
      "EVENT_OBJECT_TABLE, ACTION_ORDER int, ACTION_CONDITION, ACTION_STATEMENT longtext, ACTION_ORIENTATION, " +
      "ACTION_TIMING, ACTION_REFERENCE_OLD_TABLE, ACTION_REFERENCE_NEW_TABLE, ACTION_REFERENCE_OLD_ROW, " +
      "ACTION_REFERENCE_NEW_ROW, CREATED timestamp, SQL_MODE, DEFINER, CHARACTER_SET_CLIENT, COLLATION_CONNECTION, " +
      "DATABASE_COLLATION",
    version: catalogueVersion,
    rows: (session) =>
      eachSchema(session, ({ name, collation }, file) =>
        file.objects("trigger").map((trigger) => ({
          TRIGGER_CATALOG: "def",
          TRIGGER_SCHEMA: name,
          TRIGGER_NAME: trigger.name,
          EVENT_MANIPULATION: trigger.event,
          EVENT_OBJECT_CATALOG: "def",
          EVENT_OBJECT_SCHEMA: name,
          EVENT_OBJECT_TABLE: trigger.table,
          ACTION_ORDER: 1,
          ACTION_STATEMENT: trigger.body.text,
          ACTION_ORIENTATION: "ROW",
          ACTION_TIMING: trigger.timing,
          ACTION_REFERENCE_OLD_ROW: "OLD",
          ACTION_REFERENCE_NEW_ROW: "NEW",
          CREATED: trigger.createdAt,
          SQL_MODE: trigger.body.sqlMode,
          DEFINER: trigger.definer,
          ...client,
          DATABASE_COLLATION: collation,
        })),
      ),
  },
  USER_ATTRIBUTES: {
    columns: "USER, HOST, ATTRIBUTE longtext",
    rows: ({ parts }) =>
      parts.accounts.list().map(({ user, host, attribute }) => ({
        USER: user,
        HOST: host,
        ATTRIBUTE: attribute || null,
      })),
  },
  USER_PRIVILEGES: {
    columns: "GRANTEE, TABLE_CATALOG, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: ({ parts }) =>
      parts.accounts.list().flatMap((account) => {
        const names = account.globalPrivileges.filter((name) => name !== "GRANT OPTION");
        return (names.length > 0 ? names : ["USAGE"]).map((name) => ({
          GRANTEE: grantee(account),
          TABLE_CATALOG: "def",
          PRIVILEGE_TYPE: name,
          IS_GRANTABLE: account.globalPrivileges.includes("GRANT OPTION") ? "YES" : "NO",
        }));
      }),
  },
  VIEWS: {
    columns:
      "TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, VIEW_DEFINITION longtext, CHECK_OPTION, IS_UPDATABLE, DEFINER, " +
      "SECURITY_TYPE, CHARACTER_SET_CLIENT, COLLATION_CONNECTION",
    version: catalogueVersion,
    rows: (session) =>
      eachSchema(session, ({ name }, file) =>
        file.objects("view").map((view) => ({
          TABLE_CATALOG: "def",
          TABLE_SCHEMA: name,
          TABLE_NAME: view.name,
          VIEW_DEFINITION: view.query.text,
          CHECK_OPTION: view.checkOption,
          IS_UPDATABLE: "NO",
          DEFINER: view.definer,
          SECURITY_TYPE: view.security,
          ...client,
        })),
      ),
  },
};

function collationRows(): Row[] {
  let id = 0;
  return Object.entries(characterSets)
    .filter(([name]) => name !== "utf8")
    .flatMap(([charset, set]) =>
      set!.collations.map((collation) => ({
        COLLATION_NAME: collation,
        CHARACTER_SET_NAME: charset,
        ID: ++id,
        IS_DEFAULT: collation === set!.collation ? "Yes" : "",
        IS_COMPILED: "Yes",
        SORTLEN: 1,
        PAD_ATTRIBUTE: collation.includes("0900") ? "NO PAD" : "PAD SPACE",
      })),
    );
}

const grantee = (account: { user: string; host: string }) =>
  quotedAccount(account).replace(/`/g, "'");

function grantRows(session: ServerSession, kind: string, name: (object: string) => Row): Row[] {
  return session.parts.accounts.list().flatMap((account) =>
    account.grants
      .filter((grant) => grant.kind === kind)
      .flatMap((grant) =>
        grant.privileges
          .filter((privilege) => privilege !== "GRANT OPTION")
          .map((privilege) => ({
            GRANTEE: grantee(account),
            TABLE_CATALOG: "def",
            TABLE_SCHEMA: grant.schema,
            ...name(grant.object),
            PRIVILEGE_TYPE: privilege,
            IS_GRANTABLE: grant.privileges.includes("GRANT OPTION") ? "YES" : "NO",
          })),
      ),
  );
}
