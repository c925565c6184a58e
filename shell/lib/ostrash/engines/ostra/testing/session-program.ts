import type { EngineError, SessionRecord } from "../../engine";
import { engine } from "..";

// Runs the statements that a test sends and answers their rows.
const [, , dataFolder, ...ids] = process.argv;
const [sessionId, ...others] = ids.map(Number);
const { options } = engine.sample!;
const record = (id: number): SessionRecord => ({
  id,
  options,
  currentSchema: "shop",
  inTransaction: false,
  openedAt: Date.now(),
});
const session = engine.open(
  { options },
  {
    sessionId,
    dataFolder,
    sessions: () => [...new Set([1, sessionId, ...others])].map(record),
    kill: () => false,
  },
);

process.on("message", (sql: string) => {
  const rows: unknown[][] = [];
  try {
    session.execute(sql, [], { columns() {}, row: (values) => rows.push(values), end() {} });
    process.send!({ rows });
  } catch (error) {
    process.send!({ rows, error: `${(error as EngineError).code}: ${(error as Error).message}` });
  }
});
process.send!({ rows: [] });
