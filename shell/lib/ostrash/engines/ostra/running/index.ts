import { EngineError, errorCode, interruption } from "../../engine";
import { serverError } from "../errors";
import { type AccountStatement, nobody } from "../reading/accounts";
import type { CreateProgram } from "../reading/programs";
import { parseStatement, type Statement, type StatementOf } from "../reading/statement";
import { sameAccount, userOf } from "../session/accounts";
import { type Above, type Run, ServerSession, type SessionParts } from "../session/server-session";
import { whileSet } from "../session/while-set";
import { markStopped } from "../storage/run-mark";
import { systemSchemaTables } from "../system";
import { runAccountStatement, setRole } from "./accounts";
import { call, runFunction } from "./call";
import { evaluate, runChange, runQuery, shortened } from "./data";
import { changeDocuments, changedView } from "./documents";
import { functionsFirst } from "./functions-first";
import { likeOf, requireRights } from "./needs";
import { planJson, planRows, planStatement, planTree } from "./plan";
import { Program } from "./program";
import { alterEvent, alterRoutine, createProgram, dropObjects } from "./programs";
import { runRows } from "./rows";
import { alterSchema, createSchema, createView, dropSchema, maintain } from "./schemas";
import { changeSchema, set } from "./settings";
import { show } from "./show";
import { alterTable } from "./tables/alter";
import { createTable } from "./tables/create";
import { dropTables, truncate } from "./tables/drop";
import { renameTables } from "./tables/rename";
import { begin, end, lockTables, savepoint, unlockTables } from "./transactions";
import { inFunctions } from "./triggers";

type Kind = Statement["kind"];
type Runner<K extends Kind> = (session: ServerSession, node: StatementOf<K>, run: Run) => void;

/** Runs a statement that answers nothing but that it is done. */
const quietly =
  <K extends Kind>(work: Runner<K>): Runner<K> =>
  (session, node, run) => {
    work(session, node, run);
    session.variables.rowCount = 0;
    run.sink.end({ rowsAffected: 0 });
  };

/** Runs a statement by the definitions that hold when it begins to do something. */
const upToDate =
  <K extends Kind>(work: Runner<K>): Runner<K> =>
  (session, node, run) =>
    session.connection.schemas.upToDate(
      () => work(session, node, run),
      // What has been compared for it no longer holds.
      () => session.statementNumber++,
    );

const defining = <K extends Kind>(work: Runner<K>) => quietly(upToDate(work));

const accounts: Runner<AccountStatement["kind"]> = runAccountStatement;
const programs: Runner<CreateProgram["kind"]> = defining(createProgram);

const change: Runner<"insert" | "update" | "delete"> = upToDate((session, node, run) => {
  const view = session.steps.has(node) ? undefined : changedView(session, node);
  if (view) changeDocuments(session, node, view, run);
  else runChange(session, node, run);
});

/** What each kind of statement leads to. */
const runners: { [K in Kind]: Runner<K> } = {
  query: functionsFirst(
    upToDate<"query">((session, { query }, run) =>
      runQuery(session, shortened(session, query), run),
    ),
  ),
  insert: functionsFirst(change),
  update: change,
  delete: change,
  "create table": upToDate((session, node, run) =>
    run.sink.end({ rowsAffected: createTable(session, node, run) }),
  ),
  "alter table": defining(alterTable),
  "create schema": quietly(createSchema),
  "alter schema": quietly(alterSchema),
  "drop schema": quietly(dropSchema),
  "create view": defining(createView),
  "create routine": programs,
  "create library": programs,
  "create trigger": programs,
  "create event": programs,
  "alter routine": defining(alterRoutine),
  "alter event": defining(alterEvent),
  drop: defining((session, node) =>
    node.what === "table" ? dropTables(session, node) : dropObjects(session, node),
  ),
  "rename tables": defining(renameTables),
  truncate: defining(truncate),
  use: quietly((session, { schema }) => changeSchema(session, schema)),
  set: quietly((session, { items }, run) => set(session, items, run)),
  show,
  explain(session, { format, analyze, sql }, run) {
    const { lines, step } = planStatement(session, { sql, parameters: run.parameters }, analyze);
    if (format === "TRADITIONAL") {
      const rows = planRows(lines);
      runRows(
        run,
        Object.keys(rows[0]),
        rows.map((row) => Object.values(row)),
      );
    } else {
      runRows(run, ["EXPLAIN"], [[format === "JSON" ? planJson(step) : planTree(step)]]);
    }
  },
  begin: quietly(begin),
  commit: quietly(end),
  rollback: quietly(end),
  savepoint: quietly(savepoint),
  "rollback to": quietly(savepoint),
  release: quietly(savepoint),
  "lock tables": quietly(lockTables),
  "unlock tables": quietly(unlockTables),
  call,
  do: quietly((session, { values }, run) => {
    evaluate(session, values, run);
  }),
  kill: quietly((session, { what, id }, run) => {
    const number = Number(evaluate(session, [id], run)[0].value);
    const { accounts, host } = session.parts;
    if (number === host.sessionId) {
      if (what === "statement") throw interruption();
      session.hasEnded = true;
      throw new EngineError("The session has ended itself", errorCode.sessionLost);
    }
    const victim = host.sessions().find((one) => one.id === number);
    const account = victim && (accounts.ofClient(userOf(victim.options)) ?? nobody);
    if (account && !sameAccount(account, session.rights.account)) {
      const needs = [{ any: ["CONNECTION_ADMIN", "SUPER"] }, ...likeOf(session, [account])];
      for (const need of needs) session.rights.meet(need);
    }
    if (!victim || !host.kill(number, what)) throw serverError("unknownThread", number);
    if (what === "session") session.parts.server.count("Aborted_clients");
  }),
  prepare: quietly((session, { name, text }, run) => {
    const sql = String(evaluate(session, [text], run)[0].value ?? "");
    session.prepared.delete(name.toLowerCase());
    parseStatement(sql, session.settings.readingMode());
    session.prepared.set(name.toLowerCase(), sql);
  }),
  "run prepared"(session, { name, variables: given }, run) {
    const sql = session.prepared.get(name.toLowerCase());
    if (sql === undefined) throw serverError("unknownStatementHandler", name, "EXECUTE");
    const { variables } = session;
    const parameters = given.map((variable) => variables.user.get(variable) ?? { value: null });
    // Its text can name columns as the program that runs it names its variables.
    whileSet(variables, { findLocal: () => undefined }, () => {
      const statement = parseStatement(sql, session.settings.readingMode());
      session.perform(statement, { sql, parameters, sink: run.sink });
    });
  },
  deallocate: quietly((session, { name }) => {
    if (!session.prepared.delete(name.toLowerCase())) {
      throw serverError("unknownStatementHandler", name, "DEALLOCATE PREPARE");
    }
  }),
  maintain,
  flush: quietly((session, { what }) => {
    if (/LOCK|EXPORT/.test(what)) throw serverError("notSupported", `FLUSH ${what}`);
    session.parts.statistics.flush();
  }),
  shutdown: quietly((session) => {
    const { host } = session.parts;
    markStopped(host.dataFolder);
    for (const { id } of host.sessions()) {
      if (id !== host.sessionId) host.kill(id, "session");
    }
    session.hasEnded = true;
  }),
  program(session, { body }, run) {
    const text = { text: run.sql, sqlMode: "" };
    new Program(session, session.currentSchema, text, run.sink).run(body);
    run.sink.end({ rowsAffected: 0 });
  },
  nothing() {
    throw serverError("emptyQuery");
  },
  "create user": accounts,
  "alter user": accounts,
  "create role": accounts,
  "drop user": accounts,
  "rename user": accounts,
  "set password": accounts,
  grant: accounts,
  revoke: accounts,
  "revoke all": accounts,
  "grant roles": accounts,
  "revoke roles": accounts,
  "default role": accounts,
  "set role": quietly(setRole),
};

function runStatement(session: ServerSession, node: Statement, run: Run): void {
  // Whoever reads a view would not expect it, and SQLite is busy with the caller's statement.
  if (session.caller && !inFunctions.has(node.kind)) {
    throw serverError("notSupported", `${node.kind.toUpperCase()} in a function`);
  }
  if (session.isAside && !inFunctions.has(node.kind)) throw serverError("commitInTrigger");
  requireRights(session, node);
  (runners[node.kind] as (session: ServerSession, node: Statement, run: Run) => void)(
    session,
    node,
    run,
  );
}

const above: Above = { runStatement, runFunction, systemSchemas: systemSchemaTables };

/** Opens a session in which statements can run. */
export const openSession = (parts: SessionParts) => new ServerSession(parts, above);
