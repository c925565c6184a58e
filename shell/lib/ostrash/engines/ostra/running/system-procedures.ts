import { nowhere, type ServerSession } from "../session/server-session";
import { addTaskLog, createTask, killTask } from "../system/tasks";
import type { Value } from "../types/column-type";
import { parseJson } from "../types/json";
import { loadVectorStore } from "./vector-store";

export interface SystemProcedure {
  schema: string;
  name: string;
  parameters: number;
  /** Where the answer goes: into the variable that is the last argument, or out as a row. */
  answers?: "variable" | "row";
  work(session: ServerSession, values: Value[]): Value;
}

const text = (value: Value) => (value === null ? "" : String(value));

/** Procedures that the server brings with it. */
const procedures: SystemProcedure[] = [
  {
    schema: "sys",
    name: "vector_store_load",
    parameters: 2,
    answers: "row",
    work: (session, [uri, options]) =>
      loadVectorStore(session, text(uri), options === null ? {} : parseJson(text(options))),
  },
  {
    schema: "sys",
    name: "cogna_ensure_privileges",
    parameters: 2,
    work: (session, [user, host]) => {
      grantCogna(session, { user: text(user), host: text(host).toLowerCase() || "%" });
      return null;
    },
  },
  {
    schema: "ostra_tasks",
    name: "create_task",
    parameters: 4,
    answers: "variable",
    work: (session, [name, type, data]) =>
      createTask(session, { name: text(name), type: text(type), data: text(data) || "{}" }),
  },
  {
    schema: "ostra_tasks",
    name: "add_task_log",
    parameters: 5,
    work: (session, [id, message, , progress, status]) => {
      addTaskLog(session, text(id), text(message), Number(progress), text(status));
      return null;
    },
  },
  {
    schema: "ostra_tasks",
    name: "kill_task",
    parameters: 1,
    work: (session, [id]) => {
      killTask(session, text(id));
      return null;
    },
  },
];

export function systemProcedure(schema: string, name: string): SystemProcedure | undefined {
  const wanted = `${schema}.${name}`.toLowerCase();
  return procedures.find((one) => `${one.schema}.${one.name}` === wanted);
}

/** What an account needs for chats and for loading documents, as far as the caller may grant it. */
function grantCogna(session: ServerSession, account: { user: string; host: string }): void {
  for (const schema of ["sys", "ostra_tasks"]) {
    session.perform(
      {
        kind: "grant",
        privileges: ["SELECT", "EXECUTE"].map((name) => ({ name, columns: [] })),
        target: { kind: "TABLE", schema, object: "*" },
        accounts: [account],
        grantOption: false,
      },
      { sql: "", parameters: [], sink: nowhere },
    );
  }
}
