import { quotedAccount } from "../session/account-statements";
import { sameAccount } from "../session/accounts";
import { privilegeIn } from "../session/privilege-text";
import type { ServerSession } from "../session/server-session";
import type { Row, SystemSchema } from "../session/system-tables";
import { byAge } from "../translating/triggers";
import { characterSets } from "../types/character-sets";
import type { TriggerDefinition } from "../types/definitions";
import { systemSchemas } from "../types/names";
import { processRows } from "./processes";
import { parameterRows, routineRows } from "./program-rows";
import { catalogueVersion, eachSchema, eachTable } from "./schema-objects";
import { engineRows, pluginRows } from "./server-parts";
import {
  columnRows,
  constraintRows,
  keyRows,
  keyUsageRows,
  measuredOfKeys,
  measuredOfTables,
  referenceRows,
  tableRows,
} from "./table-rows";

const client = { CHARACTER_SET_CLIENT: "utf8mb4", COLLATION_CONNECTION: "utf8mb4_0900_ai_ci" };

const constraint = "CONSTRAINT_CATALOG, CONSTRAINT_SCHEMA, CONSTRAINT_NAME";

const typeList =
  "DATA_TYPE, CHARACTER_MAXIMUM_LENGTH bigint, CHARACTER_OCTET_LENGTH bigint, NUMERIC_PRECISION bigint, " +
  "NUMERIC_SCALE bigint, DATETIME_PRECISION int, CHARACTER_SET_NAME, COLLATION_NAME";

export const informationTables: SystemSchema = {
  APPLICABLE_ROLES: {
    columns:
      "USER, HOST, GRANTEE, GRANTEE_HOST, ROLE_NAME, ROLE_HOST, IS_GRANTABLE, IS_DEFAULT, IS_MANDATORY",
    rows({ parts }) {
      const { defaultRoles = [], roles = [] } = parts.accounts.find(parts.account) ?? {};
      return roles.map((role) => ({
        USER: parts.account.user,
        HOST: parts.account.host,
        GRANTEE: parts.account.user,
        GRANTEE_HOST: parts.account.host,
        ROLE_NAME: role.user,
        ROLE_HOST: role.host,
        IS_GRANTABLE: "NO",
        IS_DEFAULT: defaultRoles.some((one) => sameAccount(one, role)) ? "YES" : "NO",
        IS_MANDATORY: "NO",
      }));
    },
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
  COLUMN_PRIVILEGES: {
    columns:
      "GRANTEE, TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, COLUMN_NAME, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: (session) =>
      tableGrants(session).flatMap((row) => {
        const { columns, name } = privilegeIn(String(row.PRIVILEGE_TYPE));
        return columns.map((column) => ({ ...row, COLUMN_NAME: column, PRIVILEGE_TYPE: name }));
      }),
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
          CREATED: session.timeHere(event.createdAt),
          LAST_ALTERED: session.timeHere(event.createdAt),
          LAST_EXECUTED: null,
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
          LIBRARY_DEFINITION: session.rights.readsRoutine(name, library) ? library.body : null,
          LANGUAGE: library.language,
          CREATED: session.timeHere(library.createdAt),
          LAST_ALTERED: session.timeHere(library.createdAt),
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
        ...session.connection.schemas.all().filter(({ name }) => session.rights.seesSchema(name)),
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
    version: catalogueVersion,
    rows: keyRows,
    measured: measuredOfKeys,
  },
  TABLE_CONSTRAINTS: {
    columns: `${constraint}, TABLE_SCHEMA, TABLE_NAME, CONSTRAINT_TYPE, ENFORCED`,
    version: catalogueVersion,
    rows: constraintRows,
  },
  TABLE_PRIVILEGES: {
    columns: "GRANTEE, TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: (session) =>
      tableGrants(session).filter(
        (row) => privilegeIn(String(row.PRIVILEGE_TYPE)).columns.length === 0,
      ),
  },
  TABLES: {
    columns:
      "TABLE_CATALOG, TABLE_SCHEMA, TABLE_NAME, TABLE_TYPE, ENGINE, VERSION int, ROW_FORMAT, TABLE_ROWS bigint, " +
      "AVG_ROW_LENGTH bigint, DATA_LENGTH bigint, MAX_DATA_LENGTH bigint, INDEX_LENGTH bigint, DATA_FREE bigint, " +
      "AUTO_INCREMENT bigint, CREATE_TIME timestamp, UPDATE_TIME datetime, CHECK_TIME datetime, TABLE_COLLATION, " +
      "CHECKSUM bigint, CREATE_OPTIONS, TABLE_COMMENT",
    version: catalogueVersion,
    rows: tableRows,
    measured: measuredOfTables,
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
        file.objects("trigger").map((trigger, _, all) => ({
          TRIGGER_CATALOG: "def",
          TRIGGER_SCHEMA: name,
          TRIGGER_NAME: trigger.name,
          EVENT_MANIPULATION: trigger.event,
          EVENT_OBJECT_CATALOG: "def",
          EVENT_OBJECT_SCHEMA: name,
          EVENT_OBJECT_TABLE: trigger.table,
          ACTION_ORDER: placeAmong(all, trigger),
          ACTION_STATEMENT: trigger.body.text,
          ACTION_ORIENTATION: "ROW",
          ACTION_TIMING: trigger.timing,
          ACTION_REFERENCE_OLD_ROW: "OLD",
          ACTION_REFERENCE_NEW_ROW: "NEW",
          CREATED: session.timeHere(trigger.createdAt),
          SQL_MODE: trigger.body.sqlMode,
          DEFINER: trigger.definer,
          ...client,
          DATABASE_COLLATION: collation,
        })),
      ),
  },
  USER_ATTRIBUTES: {
    columns: "USER, HOST, ATTRIBUTE longtext",
    rows: (session) =>
      seenAccounts(session).map(({ user, host, attribute }) => ({
        USER: user,
        HOST: host,
        ATTRIBUTE: attribute || null,
      })),
  },
  USER_PRIVILEGES: {
    columns: "GRANTEE, TABLE_CATALOG, PRIVILEGE_TYPE, IS_GRANTABLE",
    rows: (session) =>
      seenAccounts(session).flatMap((account) => {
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
          VIEW_DEFINITION: session.rights.allows("SHOW VIEW", { schema: name, object: view.name })
            ? view.query.text
            : "",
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

const seenAccounts = ({ parts, rights }: ServerSession) =>
  parts.accounts.list().filter((account) => rights.seesAccount(account));

const grantee = (account: { user: string; host: string }) =>
  quotedAccount(account).replace(/`/g, "'");

/** Those on whole tables and those on some of their columns. */
const tableGrants = (session: ServerSession) =>
  grantRows(session, "TABLE", (object) => ({ TABLE_NAME: object }));

function grantRows(session: ServerSession, kind: string, name: (object: string) => Row): Row[] {
  return seenAccounts(session).flatMap((account) =>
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

/** When a trigger's turn comes among those of the same event. */
function placeAmong(all: TriggerDefinition[], trigger: TriggerDefinition): number {
  const eventOf = ({ event, table, timing }: TriggerDefinition) => `${timing} ${event} ${table}`;
  const isBefore = (one: TriggerDefinition) =>
    eventOf(one) === eventOf(trigger) && byAge(one, trigger) < 0;
  return 1 + all.filter(isBefore).length;
}
