import type { Engine } from "./engine";
import { engine as ostra } from "./ostra";
import { engine as sqlite } from "./sqlite";

/** The kinds of databases, by the type that a connection record carries. */
export const engines: Record<string, Engine> = { Ostra: ostra, Sqlite: sqlite };
