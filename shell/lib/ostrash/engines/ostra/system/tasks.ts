import { randomUUID } from "node:crypto";
import { cloudTime, type Stage, stateAt } from "../../../cloud/clock";
import { EngineError } from "../../engine";
import type { ServerSession } from "../session/server-session";

interface StoredTask {
  id: string;
  number: number;
  name: string;
  type: string;
  data: string;
  started_at: number;
  /** How long the work takes; null for tasks whose state somebody else writes into their log. */
  seconds: number | null;
  killed_at: number | null;
}

interface TaskLog {
  at: number;
  message: string;
  progress: number;
  status: string;
}

export interface TaskState extends StoredTask, TaskLog {
  completesAt?: number;
}

/** Remembers work that takes its time, and answers its id. */
export function createTask(
  session: ServerSession,
  task: { name: string; type: string; data: string; id?: string; seconds?: number },
): string {
  const { id = randomUUID(), name, type, data, seconds = null } = task;
  session.parts.server.run(
    "INSERT INTO tasks (id, owner, name, type, data, started_at, seconds) VALUES (?, ?, ?, ?, ?, ?, ?)",
    id,
    ownerOf(session),
    name,
    type,
    data,
    Date.now(),
    seconds,
  );
  return id;
}

export function addTaskLog(
  session: ServerSession,
  id: string,
  message: string,
  progress: number,
  status: string,
): void {
  existingTask(session, id);
  session.parts.server.run(
    "INSERT INTO task_logs (task, at, message, progress, status) VALUES (?, ?, ?, ?, ?)",
    id,
    Date.now(),
    message,
    Math.round(progress) || 0,
    status,
  );
}

export function killTask(session: ServerSession, id: string): void {
  const { status } = stateOf(session, existingTask(session, id));
  if (!["SCHEDULED", "RUNNING"].includes(status)) {
    throw new EngineError(`The task ${id} has ended already.`, 1644);
  }
  session.parts.server.run("UPDATE tasks SET killed_at = ? WHERE id = ?", Date.now(), id);
}

/** The tasks of the session's account, the latest first. */
export function ownTasks(session: ServerSession): TaskState[] {
  return session.parts.server
    .all<StoredTask>("SELECT * FROM tasks WHERE owner = ? ORDER BY number DESC", ownerOf(session))
    .map((task) => stateOf(session, task));
}

export function taskLogs(session: ServerSession, id: string): TaskLog[] {
  return session.parts.server.all("SELECT * FROM task_logs WHERE task = ? ORDER BY id", id);
}

/** Anybody's task, for what it means to the table that it has loaded. */
export function taskState(session: ServerSession, id: string): TaskState | undefined {
  const task = session.parts.server.get<StoredTask>("SELECT * FROM tasks WHERE id = ?", id);
  return task && stateOf(session, task);
}

const ownerOf = ({ parts: { account } }: ServerSession) => `${account.user}@${account.host}`;

function existingTask(session: ServerSession, id: string): StoredTask {
  const sql = "SELECT * FROM tasks WHERE id = ? AND owner = ?";
  const task = session.parts.server.get<StoredTask>(sql, id, ownerOf(session));
  if (!task) throw new EngineError(`There is no task ${id}.`, 1644);
  return task;
}

const messages: Record<string, string> = {
  SCHEDULED: "Task scheduled.",
  RUNNING: "Loading data.",
  COMPLETED: "Task completed.",
};

function messageOf({ data }: StoredTask, status: string): string {
  const { left_out: leftOut } = JSON.parse(data) as { left_out?: number };
  const isPart = status === "COMPLETED" && leftOut;
  return `${messages[status]}${isPart ? ` Files of other formats left out: ${leftOut}.` : ""}`;
}

/** Work on a clock is scheduled for this many seconds before it runs. */
const scheduled = 1;

function stateOf(session: ServerSession, task: StoredTask): TaskState {
  const { started_at, killed_at, seconds } = task;
  if (killed_at !== null) {
    const log = { at: killed_at, message: "Task cancelled.", progress: 0, status: "CANCELLED" };
    return { ...task, ...log, completesAt: killed_at };
  }
  if (seconds === null) {
    const last = taskLogs(session, task.id).at(-1);
    const { at, message, progress, status } = last ?? {
      at: started_at,
      message: "",
      progress: 0,
      status: "SCHEDULED",
    };
    return { ...task, at, message, progress, status };
  }
  const stages: Stage<string>[] = [
    ["SCHEDULED", scheduled],
    ["RUNNING", seconds],
    ["COMPLETED", 0],
  ];
  const status = stateAt(stages, started_at);
  const runsFrom = started_at + cloudTime(scheduled);
  const completesAt = runsFrom + cloudTime(seconds);
  const share = (Date.now() - runsFrom) / (completesAt - runsFrom);
  const progress = Math.max(0, Math.min(100, Math.ceil(share * 100)));
  const at = { SCHEDULED: started_at, RUNNING: runsFrom }[status] ?? completesAt;
  return { ...task, at, message: messageOf(task, status), progress, status, completesAt };
}
