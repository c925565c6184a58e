import { quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import { type AccountName, currentAccount } from "../reading/accounts";
import { definitionIn, rewritten } from "../reading/rewritten";
import type { Show } from "../reading/show";
import type { Expression, Query } from "../reading/syntax";
import { describeMode } from "../reading/tables";
import type { ReadingMode } from "../reading/tokens";
import { createStatement, grantStatements, quotedAccount } from "../session/account-statements";
import { globalPrivileges, sameAccount } from "../session/accounts";
import { accountTable } from "../session/rights";
import type { Run, ServerSession } from "../session/server-session";
import { listedName, type Row, readName } from "../session/system-tables";
import type { Warning } from "../session/warnings";
import { eachSchema, visibleSchema, visibleTable } from "../system/schema-objects";
import { engineRows, pluginRows } from "../system/server-parts";
import { statusValues } from "../system/status";
import { cardinality, extraOf, keyOf, keyRowsOf, nextNumber } from "../system/table-rows";
import { describeType, isTextual, type Value } from "../types/column-type";
import type { EventDefinition, RoutineDefinition, ViewDefinition } from "../types/definitions";
import { isSystemSchema, type ObjectName } from "../types/names";
import { quotedText } from "../types/quoted-text";
import { plainDefault, tableStatement } from "../types/table-statement";
import { runQuery } from "./data";
import { requireRights } from "./needs";
import { findObject, missing } from "./programs";

/** A list that SHOW gives: columns as the system tables name them, and rows. */
interface Listing {
  columns: string;
  rows: Row[];
}

export function show(session: ServerSession, node: Show, run: Run): void {
  const list = listings[node.what];
  if (!list) throw serverError("notSupported", `SHOW ${node.what.toUpperCase()}`);
  const { columns, rows } = list(session, node);
  const isStatement = node.what.startsWith("create ");
  session.systemTables.offer(columns, isStatement ? rows.map((row) => copied(session, row)) : rows);
  runQuery(session, filtered(node, columns), run);
}

/** Statements are shown as the session itself reads them, whoever has written them. */
const writingMode = ({ settings }: ServerSession): ReadingMode => ({
  ...settings.readingMode(),
  noBackslashEscapes: false,
});

const asRead = <Definition>(session: ServerSession, definition: Definition): Definition =>
  definitionIn(definition, writingMode(session), ({ sqlMode }) =>
    session.settings.readingMode(sqlMode),
  );

function copied(session: ServerSession, row: Row): Row {
  const mode = session.settings.readingMode();
  const values = Object.entries(row).map(([name, value]) => {
    if (name === "sql_mode") return [name, describeMode(mode)];
    const isText = /^(Create |SQL Original)/.test(name) && typeof value === "string";
    return [name, isText ? rewritten(value, writingMode(session), mode) : value];
  });
  return Object.fromEntries(values);
}

/** What LIKE looks at where that is not the first column. */
const likeColumns: Record<string, string | undefined> = {
  procedures: "Name",
  functions: "Name",
  events: "Name",
  triggers: "Table",
};

function filtered({ what, like, where, limit }: Show, columns: string): Query {
  const at = { start: 0, end: 0 };
  const [first] = columns.split(/[ ,]/);
  const name = likeColumns[what] ?? readName(first);
  const operand: Expression = { kind: "column", path: [name], ...at };
  return {
    kind: "select",
    distinct: false,
    items: [{ expression: { kind: "star", path: [], ...at } }],
    from: { kind: "table", schema: "information_schema", name: "~show" },
    where: like ? { kind: "like", operand, pattern: like, not: false, ...at } : where,
    windows: [],
    limit,
    ...at,
  };
}

const single = (row: Row, type = "longtext"): Listing => ({
  columns: Object.keys(row)
    .map((name) => `${listedName(name)} ${type}`)
    .join(", "),
  rows: [row],
});

const client = {
  character_set_client: "utf8mb4",
  collation_connection: "utf8mb4_0900_ai_ci",
};

/** Reads one of the system tables, with columns that SHOW calls otherwise. */
function fromTable(session: ServerSession, sql: string, ...parameters: Value[]): Row[] {
  const rows: Row[] = [];
  let names: string[] = [];
  session.execute(sql, parameters, {
    columns: (columns) => {
      names = columns.map((column) => column.name);
    },
    row: (values) =>
      rows.push(Object.fromEntries(values.map((value, index) => [names[index], value])) as Row),
    end: () => {},
  });
  return rows;
}

const routineList =
  (type: "PROCEDURE" | "FUNCTION") =>
  (session: ServerSession): Listing => ({
    columns:
      "Db, Name, Type, Language, Definer, Modified datetime, Created datetime, Security_type, Comment, character_set_client, " +
      "collation_connection, Database~Collation",
    rows: eachSchema(session, ({ name, collation }, view) =>
      view.objects(type === "PROCEDURE" ? "procedure" : "function").map((routine) => ({
        Db: name,
        Name: routine.name,
        Type: type,
        Language: routine.language,
        Definer: routine.definer,
        Modified: session.timeHere(routine.changedAt),
        Created: session.timeHere(routine.createdAt),
        Security_type: routine.security,
        Comment: routine.comment,
        ...client,
        "Database Collation": collation,
      })),
    ),
  });

const warningList = (warnings: Warning[]): Listing => ({
  columns: "Level, Code int, Message longtext",
  rows: warnings.map(({ level, code, message }) => ({
    Level: level,
    Code: code,
    Message: message,
  })),
});

const definerClause = (definer: string) => {
  const at = definer.lastIndexOf("@");
  return `DEFINER=${quotedAccount({ user: definer.slice(0, at), host: definer.slice(at + 1) })}`;
};

function routineStatement(routine: RoutineDefinition): string {
  const { type, name, parameterText, returnsText, language, body } = routine;
  const lines = [
    `CREATE ${definerClause(routine.definer)} ${type} ${quotedName(name)}(${parameterText})${
      type === "FUNCTION" ? ` RETURNS ${returnsText}` : ""
    }`,
  ];
  if (routine.dataAccess !== "CONTAINS SQL") {
    lines.push(`    ${routine.dataAccess}`);
  }
  if (routine.deterministic) {
    lines.push("    DETERMINISTIC");
  }
  if (language !== "SQL") {
    lines.push(`    LANGUAGE ${language}`);
  }
  if (routine.security !== "DEFINER") {
    lines.push(`    SQL SECURITY ${routine.security}`);
  }
  if (routine.comment) {
    lines.push(`    COMMENT ${quotedText(routine.comment)}`);
  }
  if (routine.libraries) {
    lines.push(`    USING ${routine.libraries}`);
  }
  lines.push(language === "SQL" ? body.text : `AS ${dollarQuoted(body.text)}`);
  return lines.join("\n");
}

function dollarQuoted(text: string): string {
  let tag = "$$";
  // The end of the text may be the beginning of a tag.
  for (let length = 1; (text + tag).indexOf(tag) < text.length; length++) {
    tag = `$${"x".repeat(length)}$`;
  }
  return tag + text + tag;
}

function viewStatement(view: ViewDefinition): string {
  const columns = view.columns.length > 0 ? ` (${view.columns.map(quotedName).join(",")})` : "";
  const check = view.checkOption === "NONE" ? "" : ` WITH ${view.checkOption} CHECK OPTION`;
  return (
    `CREATE ALGORITHM=${view.algorithm} ${definerClause(view.definer)} SQL SECURITY ${view.security} ` +
    `${view.duality ? "JSON RELATIONAL DUALITY " : ""}VIEW ${quotedName(view.name)}${columns} AS ${view.query.text}${check}`
  );
}

function eventStatement(event: EventDefinition): string {
  const schedule = event.every
    ? `EVERY ${event.every.amount} ${event.every.unit}` +
      (event.starts ? ` STARTS '${event.starts}'` : "") +
      (event.ends ? ` ENDS '${event.ends}'` : "")
    : `AT '${event.at}'`;
  const status = {
    ENABLED: "ENABLE",
    DISABLED: "DISABLE",
    REPLICA_SIDE_DISABLED: "DISABLE ON REPLICA",
  }[event.status];
  const comment = event.comment ? ` COMMENT ${quotedText(event.comment)}` : "";
  return (
    `CREATE ${definerClause(event.definer)} EVENT ${quotedName(event.name)} ON SCHEDULE ${schedule} ` +
    `ON COMPLETION ${event.preserve ? "" : "NOT "}PRESERVE ${status}${comment} DO ${event.body.text}`
  );
}

/** What nobody has opened to the session's account does not exist for it. */
const findVisible: typeof findObject = (session, kind, name) => {
  const found = findObject(session, kind, name);
  const { definition, schema } = found;
  const object = "table" in definition ? definition.table : definition.name;
  if (!session.rights.sees(kind, schema, object)) throw missing[kind](name.name, schema);
  return { ...found, definition: asRead(session, found.definition) };
};

function routineText(session: ServerSession, kind: "procedure" | "function", name: ObjectName) {
  const { definition, schema } = findVisible(session, kind, name);
  const type = kind === "procedure" ? "Procedure" : "Function";
  const isReadable = session.rights.readsRoutine(schema, definition);
  return single({
    [type]: definition.name,
    sql_mode: definition.body.sqlMode,
    [`Create ${type}`]: isReadable ? routineStatement(definition) : null,
    ...client,
  });
}

function accountOf(session: ServerSession, account: AccountName | undefined) {
  const wanted =
    account === undefined || account === currentAccount ? session.rights.account : account;
  const found = session.parts.accounts.find(wanted);
  if (!found) throw serverError("noSuchGrant", wanted.user, wanted.host);
  if (!sameAccount(found, session.rights.account)) {
    session.rights.meet({ any: ["SELECT"], ...accountTable });
  }
  return found;
}

const listings: Record<string, ((session: ServerSession, node: Show) => Listing) | undefined> = {
  databases: (session) => ({
    columns: "Database",
    rows: fromTable(
      session,
      "SELECT SCHEMA_NAME AS `Database` FROM information_schema.SCHEMATA ORDER BY 1",
    ),
  }),
  tables(session, node) {
    const schema = session.schemaOf(node);
    if (!isSystemSchema(schema)) visibleSchema(session, schema);
    const name = `Tables_in_${schema}`;
    const rows = fromTable(
      session,
      "SELECT TABLE_NAME, TABLE_TYPE FROM information_schema.TABLES WHERE TABLE_SCHEMA = ? ORDER BY 1",
      session.schemaOf(node),
    ).map((row) => ({ [name]: row.TABLE_NAME, Table_type: row.TABLE_TYPE }));
    return { columns: listedName(name) + (node.full ? ", Table_type" : ""), rows };
  },
  "table status": (session, node) => ({
    columns:
      "Name, Engine, Version int, Row_format, Rows bigint, Avg_row_length bigint, Data_length bigint, Max_data_length bigint, " +
      "Index_length bigint, Data_free bigint, Auto_increment bigint, Create_time datetime, Update_time datetime, " +
      "Check_time datetime, Collation, Checksum bigint, Create_options, Comment",
    rows: fromTable(
      session,
      "SELECT TABLE_NAME AS Name, ENGINE AS `Engine`, VERSION AS Version, ROW_FORMAT AS `Row_format`, TABLE_ROWS AS `Rows`, " +
        "AVG_ROW_LENGTH AS `Avg_row_length`, DATA_LENGTH AS Data_length, MAX_DATA_LENGTH AS Max_data_length, " +
        "INDEX_LENGTH AS Index_length, DATA_FREE AS Data_free, `AUTO_INCREMENT` AS `Auto_increment`, " +
        "CREATE_TIME AS Create_time, TABLE_COLLATION AS `Collation`, CREATE_OPTIONS AS Create_options, " +
        "TABLE_COMMENT AS Comment FROM information_schema.TABLES WHERE TABLE_SCHEMA = ? AND TABLE_NAME LIKE ? ORDER BY 1",
      session.schemaOf(node),
      // Others would be measured in vain.
      node.like?.kind === "literal" ? String(node.like.value) : "%",
    ),
  }),
  columns(session, node) {
    const { found, columns } = visibleTable(session, node.object!);
    const full = node.full ? ", Collation, Privileges, Comment" : "";
    const keys = found.kind === "table" ? found.definition.keys : [];
    return {
      columns: `Field, Type longtext, Null, Key, Default longtext, Extra${full}`,
      rows: columns.map((column) => ({
        Field: column.name,
        Type: describeType(column.type),
        Null: column.nullable ? "YES" : "NO",
        Key: keyOf(column.name, keys),
        Default: plainDefault(column.default),
        Extra: extraOf(column),
        Collation: isTextual(column.type) ? column.type.collation : null,
        Privileges: "select,insert,update,references",
        Comment: column.comment,
      })),
    };
  },
  indexes(session, node) {
    const { found } = visibleTable(session, node.object!);
    const { schema } = found;
    const hasKeys =
      found.kind === "table" && !found.definition.temporary && !isSystemSchema(schema);
    const table = hasKeys ? found.definition : undefined;
    const keys = table ? keyRowsOf({ schema, table }) : [];
    const valuesOf = (key: Row) => {
      const file = session.connection.schemas.file(schema);
      return cardinality(file, table!, String(key.INDEX_NAME), Number(key.SEQ_IN_INDEX));
    };
    return {
      columns:
        "Table, Non_unique int, Key_name, Seq_in_index int, Column_name, Collation, Cardinality bigint, Sub_part bigint, Packed, Null, " +
        "Index_type, Comment, Index_comment, Visible, Expression longtext",
      rows: keys.map((key) => ({
        Table: key.TABLE_NAME,
        Non_unique: key.NON_UNIQUE,
        Key_name: key.INDEX_NAME,
        Seq_in_index: key.SEQ_IN_INDEX,
        Column_name: key.COLUMN_NAME,
        Collation: key.COLLATION,
        Cardinality: valuesOf(key),
        Sub_part: key.SUB_PART,
        Null: key.NULLABLE,
        Index_type: key.INDEX_TYPE,
        Comment: key.COMMENT,
        Index_comment: key.INDEX_COMMENT,
        Visible: key.IS_VISIBLE,
        Expression: key.EXPRESSION,
      })),
    };
  },
  variables: ({ settings }, { scope = "SESSION" }) => ({
    columns: "Variable_name, Value longtext",
    rows: settings.list(scope).map(([name, value]) => ({ Variable_name: name, Value: value })),
  }),
  status: (session) => ({
    columns: "Variable_name, Value longtext",
    rows: statusValues(session).map(([name, value]) => ({ Variable_name: name, Value: value })),
  }),
  processlist: (session, { full }) => ({
    columns: "Id bigint, User, Host, db, Command, Time int, State, Info longtext",
    rows: fromTable(
      session,
      `SELECT ID AS Id, USER AS \`User\`, HOST AS Host, DB AS db, COMMAND AS Command, \`TIME\` AS \`Time\`, STATE AS State,
       ${full ? "INFO" : "LEFT(INFO, 100)"} AS Info FROM information_schema.PROCESSLIST`,
    ),
  }),
  grants(session, { account, roles }) {
    const { accounts, account: own, chosenRoles } = session.parts;
    const known = accountOf(session, account);
    if (roles) accounts.requireRoles(known, roles);
    const isOwn = sameAccount(known, own);
    const found = accounts.withRoles(known, roles ?? (isOwn ? chosenRoles : []));
    const name = `Grants for ${found.user}@${found.host}`;
    return {
      columns: `${listedName(name)} longtext`,
      rows: grantStatements(found).map((text) => ({ [name]: text })),
    };
  },
  "create user": (session, { account }) => {
    const found = accountOf(session, account);
    return single({ [`CREATE USER for ${found.user}@${found.host}`]: createStatement(found) });
  },
  warnings: ({ warnings }) => warningList(warnings.list),
  errors: ({ warnings }) => warningList(warnings.errors),
  "count of warnings": ({ warnings }) =>
    single({ "@@session.warning_count": warnings.list.length }, "bigint"),
  "count of errors": ({ warnings }) =>
    single({ "@@session.error_count": warnings.errors.length }, "bigint"),
  engines: () => ({
    columns: "Engine, Support, Comment, Transactions, XA, Savepoints",
    rows: engineRows.map((row) => ({
      Engine: row.ENGINE,
      Support: row.SUPPORT,
      Comment: row.COMMENT,
      Transactions: row.TRANSACTIONS,
      XA: row.XA,
      Savepoints: row.SAVEPOINTS,
    })),
  }),
  plugins: () => ({
    columns: "Name, Status, Type, Library, License",
    rows: pluginRows.map((row) => ({
      Name: row.PLUGIN_NAME,
      Status: row.PLUGIN_STATUS,
      Type: row.PLUGIN_TYPE,
      Library: row.PLUGIN_LIBRARY,
      License: row.PLUGIN_LICENSE,
    })),
  }),
  privileges: () => ({
    columns: "Privilege, Context, Comment",
    rows: Object.entries(globalPrivileges).map(([name, context]) => ({
      Privilege: name.includes("_") ? name : name[0] + name.slice(1).toLowerCase(),
      Context: context,
      Comment: "",
    })),
  }),
  collations: (session) => ({
    columns: "Collation, Charset, Id bigint, Default, Compiled, Sortlen int, Pad_attribute",
    rows: fromTable(
      session,
      "SELECT COLLATION_NAME AS `Collation`, CHARACTER_SET_NAME AS `Charset`, ID AS Id, IS_DEFAULT AS `Default`, " +
        "IS_COMPILED AS Compiled, SORTLEN AS Sortlen, PAD_ATTRIBUTE AS Pad_attribute FROM information_schema.COLLATIONS ORDER BY 1",
    ),
  }),
  "character sets": (session) => ({
    columns: "Charset, Description, Default~collation, Maxlen int",
    rows: fromTable(
      session,
      "SELECT CHARACTER_SET_NAME AS `Charset`, DESCRIPTION AS Description, DEFAULT_COLLATE_NAME AS `Default collation`, " +
        "MAXLEN AS Maxlen FROM information_schema.CHARACTER_SETS ORDER BY 1",
    ),
  }),
  procedures: routineList("PROCEDURE"),
  functions: routineList("FUNCTION"),
  libraries: (session) => ({
    columns: "Db, Name, Language, Creator, Comment",
    rows: fromTable(
      session,
      "SELECT LIBRARY_SCHEMA AS Db, LIBRARY_NAME AS Name, LANGUAGE AS `Language`, CREATOR AS Creator, " +
        "LIBRARY_COMMENT AS Comment FROM information_schema.LIBRARIES",
    ),
  }),
  triggers: (session, node) => ({
    columns:
      "Trigger, Event, Table, Statement longtext, Timing, Created datetime, sql_mode, Definer, character_set_client, " +
      "collation_connection, Database~Collation",
    rows: fromTable(
      session,
      "SELECT TRIGGER_NAME AS `Trigger`, EVENT_MANIPULATION AS `Event`, EVENT_OBJECT_TABLE AS `Table`, " +
        "ACTION_STATEMENT AS Statement, ACTION_TIMING AS Timing, CREATED AS Created, SQL_MODE AS sql_mode, DEFINER AS `Definer`, " +
        "CHARACTER_SET_CLIENT AS character_set_client, COLLATION_CONNECTION AS collation_connection, " +
        "DATABASE_COLLATION AS `Database Collation` FROM information_schema.TRIGGERS " +
        "WHERE TRIGGER_SCHEMA = ?",
      session.schemaOf(node),
    ),
  }),
  events: (session, node) => ({
    columns:
      "Db, Name, Definer, Time~zone, Type, Execute~at datetime, Interval~value, Interval~field, Starts datetime, Ends datetime, " +
      "Status, Originator int, character_set_client, collation_connection, Database~Collation",
    rows: fromTable(
      session,
      "SELECT EVENT_SCHEMA AS Db, EVENT_NAME AS Name, DEFINER AS `Definer`, TIME_ZONE AS `Time zone`, EVENT_TYPE AS `Type`, " +
        "EXECUTE_AT AS `Execute at`, INTERVAL_VALUE AS `Interval value`, INTERVAL_FIELD AS `Interval field`, STARTS AS `Starts`, " +
        "ENDS AS `Ends`, STATUS AS `Status`, ORIGINATOR AS Originator, CHARACTER_SET_CLIENT AS character_set_client, " +
        "COLLATION_CONNECTION AS collation_connection, DATABASE_COLLATION AS `Database Collation` " +
        "FROM information_schema.EVENTS WHERE EVENT_SCHEMA = ?",
      session.schemaOf(node),
    ),
  }),
  "open tables": () => ({ columns: "Database, Table, In_use int, Name_locked int", rows: [] }),
  "binary logs": () => ({ columns: "Log_name, File_size bigint, Encrypted", rows: [] }),
  "binary log status": () => ({
    columns: "File, Position bigint, Binlog_Do_DB, Binlog_Ignore_DB, Executed_Gtid_Set",
    rows: [],
  }),
  replicas: () => ({
    columns: "Server_Id int, Host, Port int, Source_Id int, Replica_UUID",
    rows: [],
  }),
  "replica status": () => ({ columns: "Replica_IO_State, Source_Host", rows: [] }),
  "engine status": (session) => {
    const transactions = session.parts.host
      .sessions()
      .filter(({ inTransaction }) => inTransaction).length;
    const status = `Korbe, embedded\nOpen transactions: ${transactions}\nLocks: ${session.locks.list().length}`;
    return single({ Type: "Korbe", Name: "", Status: status });
  },
  "create database"(session, { object, ifNotExists }) {
    const row = isSystemSchema(object!.name)
      ? { name: object!.name, charset: "utf8mb3", collation: "utf8mb3_general_ci" }
      : visibleSchema(session, object!.name);
    const exists = ifNotExists ? "/*!32312 IF NOT EXISTS*/ " : "";
    const text = `CREATE DATABASE ${exists}${quotedName(row.name)} /*!40100 DEFAULT CHARACTER SET ${row.charset} COLLATE ${row.collation} */`;
    return single({ Database: row.name, "Create Database": text });
  },
  "create table"(session, { object }) {
    const { found, columns } = visibleTable(session, object!);
    if (found.kind === "view") {
      requireRights(session, { kind: "show", what: "create view", object });
      return single({
        View: found.definition.name,
        "Create View": viewStatement(asRead(session, found.definition)),
        ...client,
      });
    }
    const { definition, schema } = found;
    if (columns.length < definition.columns.length) {
      session.rights.meet({ any: ["SELECT"], schema, object: definition.name });
    }
    const isStored = !isSystemSchema(schema) && !definition.temporary;
    const next = isStored
      ? nextNumber(session.connection.schemas.file(schema), definition)
      : undefined;
    return single({
      Table: definition.name,
      "Create Table": tableStatement(asRead(session, definition), next),
    });
  },
  "create view"(session, { object }) {
    const { definition } = findVisible(session, "view", object!);
    return single({ View: definition.name, "Create View": viewStatement(definition), ...client });
  },
  "create procedure": (session, { object }) => routineText(session, "procedure", object!),
  "create function": (session, { object }) => routineText(session, "function", object!),
  "create library"(session, { object }) {
    const { definition, schema } = findVisible(session, "library", object!);
    const isReadable = session.rights.readsRoutine(schema, definition);
    const comment = definition.comment ? `\n    COMMENT ${quotedText(definition.comment)}` : "";
    const text =
      `CREATE LIBRARY ${quotedName(definition.name)}${comment}\n    LANGUAGE ${definition.language}\n` +
      `AS ${dollarQuoted(definition.body)}`;
    return single({
      Library: definition.name,
      sql_mode: "",
      "Create Library": isReadable ? text : null,
    });
  },
  "create trigger"(session, { object }) {
    const { definition } = findVisible(session, "trigger", object!);
    const { name, timing, event, table, body, definer, createdAt } = definition;
    const text =
      `CREATE ${definerClause(definer)} TRIGGER ${quotedName(name)} ${timing} ${event} ON ${quotedName(table)} ` +
      `FOR EACH ROW ${body.text}`;
    return single({
      Trigger: name,
      sql_mode: body.sqlMode,
      "SQL Original Statement": text,
      ...client,
      Created: session.timeHere(createdAt),
    });
  },
  "create event"(session, { object }) {
    const { definition } = findVisible(session, "event", object!);
    return single({
      Event: definition.name,
      sql_mode: definition.body.sqlMode,
      time_zone: "SYSTEM",
      "Create Event": eventStatement(definition),
      ...client,
    });
  },
};
