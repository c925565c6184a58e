import type { Engine } from "../engine";
import { fileNamedBy } from "./named-file";
import { SqliteSession } from "./sqlite-session";

/** SQLite files. */
export const engine: Engine = {
  opensForCalls: true,
  fileNamedBy,
  open: (target) => new SqliteSession(target),
};
