import type { Engine } from "../engine";
import { fileNamedBy } from "./named-file";
import { SqliteSession } from "./sqlite-session";

/** SQLite files. */
export const engine: Engine = {
  opensForCalls: true,
  fileNamedBy,
  open: ({ attached, options }) => new SqliteSession(options, attached),
};
