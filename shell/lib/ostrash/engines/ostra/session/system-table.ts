import type { ColumnType, Value } from "../types/column-type";
import type { TableDefinition } from "../types/definitions";
import type { ServerSession } from "./server-session";

export type Row = Record<string, Value | undefined>;

/** One of the tables that the server fills when somebody reads them. */
export interface SystemTable {
  /** Names with their types: "TABLE_NAME, TABLE_ROWS bigint". A "~" stands for a blank in a name. */
  columns: string;
  rows(session: ServerSession): Row[];
  /** What takes long to find out, and is found only for rows that a statement reads it of. */
  measured?: Measured;
  /** Answers the same text as long as the rows would be the same. */
  version?(session: ServerSession): string;
  isView?: boolean;
}

export interface Measured {
  /** The columns that tell which row it is. */
  by: string[];
  /** What measures each column. Called for each statement, which measures nothing twice. */
  start(session: ServerSession): Record<string, (...by: Value[]) => Value | undefined>;
}

export type SystemSchema = Record<string, SystemTable>;

/** Any name, as a list of columns takes it. */
export const listedName = (name: string) =>
  name.replace(/[ ,~%]/g, (character) => `%${character.charCodeAt(0).toString(16)}`);

export const readName = (listed: string) => decodeURIComponent(listed.replace(/~/g, " "));

const columnTypes: Record<string, ColumnType> = {
  text: { name: "varchar", length: 255, charset: "utf8mb3", collation: "utf8mb3_general_ci" },
  longtext: { name: "longtext", charset: "utf8mb3", collation: "utf8mb3_general_ci" },
  bigint: { name: "bigint" },
  unsigned: { name: "bigint", unsigned: true },
  int: { name: "int" },
  double: { name: "double" },
  datetime: { name: "datetime" },
  timestamp: { name: "timestamp", length: 6 },
  json: { name: "json" },
  decimal: { name: "decimal", length: 24, scale: 4 },
};

const definitions = new WeakMap<SystemTable, TableDefinition>();

export function systemDefinition(
  schema: string,
  name: string,
  table: SystemTable,
): TableDefinition {
  let definition = definitions.get(table);
  if (!definition) {
    const columns = table.columns.split(",").map((column) => {
      const [columnName, type = "text"] = column.trim().split(" ");
      return {
        name: readName(columnName),
        type: columnTypes[type],
        nullable: true,
        comment: "",
      };
    });
    definition = {
      name,
      columns,
      keys: [],
      foreignKeys: [],
      checks: [],
      engine: schema === "performance_schema" ? "PERFORMANCE_SCHEMA" : "MEMORY",
      charset: "utf8mb3",
      collation: "utf8mb3_general_ci",
      comment: "",
      options: [],
      createdAt: "",
    };
    definitions.set(table, definition);
  }
  // Two tables can be alike but for their names.
  return definition.name === name ? definition : { ...definition, name };
}
