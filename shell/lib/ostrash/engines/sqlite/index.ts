import type { Engine } from "../engine";
import { SqliteSession } from "./sqlite-session";

/** SQLite files. */
export const engine: Engine = {
  opensForCalls: true,
  open: ({ options }) => new SqliteSession(options),
};
