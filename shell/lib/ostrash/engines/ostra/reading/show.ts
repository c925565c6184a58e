import type { ObjectName } from "../types/names";
import { type AccountName, currentAccount, readAccount } from "./accounts";
import type { Cursor } from "./cursor";
import { readExpression } from "./expressions";
import { readLimit } from "./queries";
import type { Expression, Limit } from "./syntax";

export interface Show {
  kind: "show";
  /** Which list or description: a key of the table that answers it. */
  what: string;
  full?: boolean;
  scope?: "GLOBAL" | "SESSION";
  schema?: string;
  object?: ObjectName;
  account?: AccountName;
  /** Whose rights are shown as the account's own. */
  roles?: AccountName[];
  ifNotExists?: boolean;
  like?: Expression;
  where?: Expression;
  limit?: Limit;
}

/** First words of the statement behind SHOW, with the list they ask for. */
const plainLists: [string[], string][] = [
  [["DATABASES"], "databases"],
  [["SCHEMAS"], "databases"],
  [["ENGINES"], "engines"],
  [["STORAGE", "ENGINES"], "engines"],
  [["PLUGINS"], "plugins"],
  [["PRIVILEGES"], "privileges"],
  [["COLLATION"], "collations"],
  [["CHARACTER", "SET"], "character sets"],
  [["CHAR", "SET"], "character sets"],
  [["CHARSET"], "character sets"],
  [["PROCESSLIST"], "processlist"],
  [["VARIABLES"], "variables"],
  [["STATUS"], "status"],
  [["WARNINGS"], "warnings"],
  [["ERRORS"], "errors"],
  [["PROCEDURE", "STATUS"], "procedures"],
  [["FUNCTION", "STATUS"], "functions"],
  [["LIBRARY", "STATUS"], "libraries"],
  [["OPEN", "TABLES"], "open tables"],
  [["TABLE", "STATUS"], "table status"],
  [["TRIGGERS"], "triggers"],
  [["EVENTS"], "events"],
  [["TABLES"], "tables"],
  [["BINARY", "LOGS"], "binary logs"],
  [["MASTER", "STATUS"], "binary log status"],
  [["BINARY", "LOG", "STATUS"], "binary log status"],
  [["REPLICAS"], "replicas"],
  [["REPLICA", "HOSTS"], "replicas"],
  [["SLAVE", "HOSTS"], "replicas"],
  [["REPLICA", "STATUS"], "replica status"],
  [["SLAVE", "STATUS"], "replica status"],
];

const otherLists = [
  "BINLOG",
  "FUNCTION CODE",
  "PARSE_TREE",
  "PERSIST",
  "PERSIST_ONLY",
  "PROCEDURE CODE",
  "PROFILE",
  "PROFILES",
  "RELAYLOG",
];

const createForms = [
  "DATABASE",
  "SCHEMA",
  "TABLE",
  "VIEW",
  "PROCEDURE",
  "FUNCTION",
  "TRIGGER",
  "EVENT",
  "LIBRARY",
];

export function readShow(cursor: Cursor): Show {
  cursor.expect("SHOW");
  if (cursor.take("CREATE")) return readShowCreate(cursor);
  if (cursor.take("GRANTS")) {
    const account = cursor.take("FOR") ? readAccount(cursor) : currentAccount;
    const roles = cursor.take("USING") ? cursor.list(() => readAccount(cursor)) : undefined;
    return { kind: "show", what: "grants", account, roles };
  }
  if (cursor.take("ENGINE")) {
    cursor.nameAfterDot();
    cursor.takeOne("STATUS", "MUTEX", "LOGS");
    return { kind: "show", what: "engine status" };
  }
  const count = cursor.is("COUNT") && cursor.peek(2).value === "*";
  if (count) {
    cursor.at += 4;
    const what = cursor.takeOne("WARNINGS", "ERRORS") ?? cursor.fail();
    return { kind: "show", what: `count of ${what.toLowerCase()}` };
  }
  cursor.take("EXTENDED");
  const show: Show = { kind: "show", what: "", full: cursor.take("FULL") };
  cursor.refuse(...otherLists);
  const scope = cursor.takeOne("GLOBAL", "SESSION", "LOCAL");
  show.scope = scope === "GLOBAL" ? "GLOBAL" : "SESSION";
  if (cursor.takeOne("COLUMNS", "FIELDS")) {
    show.what = "columns";
    show.object = readTableWithSchema(cursor);
  } else if (cursor.takeOne("INDEX", "INDEXES", "KEYS")) {
    show.what = "indexes";
    show.object = readTableWithSchema(cursor);
  } else {
    const list = plainLists.find(([words]) => cursor.take(...words));
    show.what = list?.[1] ?? cursor.fail();
    if (cursor.takeOne("FROM", "IN")) {
      show.schema = cursor.name();
    } else if (cursor.take("FOR", "CHANNEL")) {
      cursor.textOrName();
    }
  }
  if (cursor.take("LIKE")) {
    show.like = readExpression(cursor);
  } else if (cursor.take("WHERE")) {
    show.where = readExpression(cursor);
  }
  if (cursor.isOne("LIMIT")) {
    show.limit = readLimit(cursor);
  }
  return show;
}

function readTableWithSchema(cursor: Cursor): ObjectName {
  if (!cursor.takeOne("FROM", "IN")) cursor.fail();
  const table = cursor.objectName();
  return cursor.takeOne("FROM", "IN") ? { schema: cursor.name(), name: table.name } : table;
}

function readShowCreate(cursor: Cursor): Show {
  if (cursor.take("USER")) {
    return { kind: "show", what: "create user", account: readAccount(cursor) };
  }
  const form = cursor.takeOne(...createForms) ?? cursor.fail();
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const what = `create ${form.replace("SCHEMA", "DATABASE").toLowerCase()}`;
  return { kind: "show", what, object: cursor.objectName(), ifNotExists };
}
