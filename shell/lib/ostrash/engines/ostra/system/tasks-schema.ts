import { quoteName } from "../pieces/translation";
import type { ServerSession } from "../session/server-session";
import type { SystemSchema } from "../session/system-tables";
import type { VectorStore } from "../types/definitions";
import { moment } from "./performance-schema";
import { eachTable } from "./schema-objects";
import { ownTasks, taskLogs, taskState } from "./tasks";

const clock = (time: number) => moment(time).slice(0, 19);

/** Whether the analytics engine has the documents, and how far it is with loading them. */
function loadState(session: ServerSession, { loadedBy }: VectorStore) {
  if (!loadedBy) return { loaded: 0, progress: 0 };
  const task = taskState(session, loadedBy);
  if (!task || task.status === "COMPLETED") return { loaded: 1, progress: 0 };
  return { loaded: 0, progress: task.status === "RUNNING" ? Math.max(1, task.progress) : 0 };
}

/** What an account may see of its own tasks, and of the tables with documents. */
export const taskTables: SystemSchema = {
  task_i: {
    columns:
      "id, alias, name, type, data longtext, status, progress int, message longtext, starting_time datetime, log_time datetime, " +
      "estimated_completion_time datetime, estimated_remaining_time bigint",
    rows: (session) =>
      ownTasks(session).map((task) => ({
        id: task.id,
        alias: String(task.number),
        name: task.name,
        type: task.type,
        data: task.data,
        status: task.status,
        progress: task.progress,
        message: task.message,
        starting_time: clock(task.started_at),
        log_time: clock(task.at),
        estimated_completion_time: task.completesAt === undefined ? null : clock(task.completesAt),
        estimated_remaining_time:
          task.completesAt === undefined
            ? null
            : Math.max(0, Math.round((task.completesAt - Date.now()) / 1000)),
      })),
  },
  task_log_i: {
    columns: "task_id, log_time datetime, status, progress int, message longtext",
    rows: (session) =>
      ownTasks(session).flatMap(({ id }) =>
        taskLogs(session, id).map(({ at, message, progress, status }) => ({
          task_id: id,
          log_time: clock(at),
          status,
          progress,
          message,
        })),
      ),
  },
  vector_table_i: {
    columns:
      "schema_name, table_name, loaded int, progress int, row_count bigint, data_length bigint, last_change datetime, comment longtext",
    rows: (session) =>
      eachTable(session).flatMap(({ schema, table, file }) =>
        table.vectorStore && file
          ? [
              {
                schema_name: schema,
                table_name: table.name,
                ...loadState(session, table.vectorStore),
                row_count: Number(
                  file.values(`SELECT count(*) FROM ${quoteName(table.name)}`)[0][0],
                ),
                data_length: table.vectorStore.size,
                last_change: clock(table.vectorStore.changedAt),
                comment: table.comment,
              },
            ]
          : [],
      ),
  },
};
