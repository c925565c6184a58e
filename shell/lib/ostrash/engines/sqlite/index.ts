import type { Engine } from "../engine";
import { SqliteSession } from "./sqlite-session";

/** SQLite files. */
export const engine: Engine = {
  open: ({ options }) => new SqliteSession(options),
};
