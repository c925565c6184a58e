import type { ColumnType } from "./column-type";
import type { ObjectName } from "./names";

/** A piece of SQL kept for later. It is read again with the mode in which it was written. */
export interface StoredText {
  text: string;
  sqlMode: string;
}

export type DefaultValue =
  | { kind: "value"; value: string | null }
  | { kind: "bits"; value: string }
  | { kind: "now"; digits: number }
  /** Servers of before have not noted the schema in which its names are meant. */
  | { kind: "expression"; expression: StoredText; schema?: string };

export interface ColumnDefinition {
  name: string;
  type: ColumnType;
  nullable: boolean;
  default?: DefaultValue;
  /** The column takes the time of each change of its row. */
  updatedNow?: boolean;
  autoIncrement?: boolean;
  generated?: { expression: StoredText; stored: boolean };
  comment: string;
  invisible?: boolean;
}

export interface KeyPart {
  column?: string;
  expression?: StoredText;
  length?: number;
  descending?: boolean;
}

export interface KeyDefinition {
  /** "PRIMARY" for the primary key. */
  name: string;
  unique: boolean;
  kind: "BTREE" | "FULLTEXT" | "SPATIAL";
  parts: KeyPart[];
  comment: string;
  invisible?: boolean;
}

export type ReferenceAction = "RESTRICT" | "CASCADE" | "SET NULL" | "NO ACTION" | "SET DEFAULT";

export interface ForeignKey {
  name: string;
  columns: string[];
  table: ObjectName;
  referencedColumns: string[];
  onDelete: ReferenceAction;
  onUpdate: ReferenceAction;
}

export interface CheckDefinition {
  name: string;
  expression: StoredText;
  enforced: boolean;
}

export interface TableDefinition {
  name: string;
  temporary?: boolean;
  columns: ColumnDefinition[];
  keys: KeyDefinition[];
  foreignKeys: ForeignKey[];
  checks: CheckDefinition[];
  engine: string;
  charset: string;
  collation: string;
  comment: string;
  /** Further options as declared, "ROW_FORMAT=DYNAMIC". */
  options: string[];
  /** The partitions as declared. The rows lie together all the same. */
  partitions?: string;
  createdAt: string;
  /** Only for a table with documents for the analytics engine. */
  vectorStore?: VectorStore;
}

export interface VectorStore {
  /** Where in object storage the documents came from. */
  uris: string[];
  /** Bytes that the documents take in the engine's memory. */
  size: number;
  changedAt: number;
  /** The task that has loaded them there; none when they are not loaded. */
  loadedBy?: string;
}

export interface ViewDefinition {
  name: string;
  /** The schema that was current when the view was written. */
  schema?: string;
  columns: string[];
  query: StoredText;
  algorithm: string;
  definer: string;
  security: string;
  checkOption: string;
  /** Only for a JSON duality view. */
  duality?: DualityObject;
}

export type DualityOperation = "INSERT" | "UPDATE" | "DELETE";

/** A table within a JSON duality view, with what it shows of it. */
export interface DualityObject {
  schema: string;
  table: string;
  allows: DualityOperation[];
  /** How its rows belong to those of the object around it. */
  link?: { baseColumn: string; referencedColumn: string };
  fields: DualityField[];
}

export type DualityField = { key: string } & ({ column: string } | { object: DualityObject });

export interface Parameter {
  name: string;
  mode: "IN" | "OUT" | "INOUT";
  type: ColumnType;
}

export interface RoutineDefinition {
  name: string;
  type: "PROCEDURE" | "FUNCTION";
  language: string;
  parameters: Parameter[];
  returns?: ColumnType;
  /** Everything between the parentheses, and behind RETURNS, as written. */
  parameterText: string;
  returnsText: string;
  body: StoredText;
  deterministic: boolean;
  dataAccess: string;
  security: string;
  comment: string;
  definer: string;
  /** USING (library AS name, …) as written. */
  libraries?: string;
  createdAt: string;
  changedAt: string;
}

export interface LibraryDefinition {
  name: string;
  language: string;
  comment: string;
  body: string;
  definer: string;
  createdAt: string;
}

export interface TriggerDefinition {
  name: string;
  table: string;
  timing: "BEFORE" | "AFTER";
  event: "INSERT" | "UPDATE" | "DELETE";
  body: StoredText;
  definer: string;
  createdAt: string;
  /** Its place among the schema's triggers, which run in the order in which they were made. */
  number: number;
}

export interface EventDefinition {
  name: string;
  /** One time, or an interval with its bounds. */
  at?: string;
  every?: { amount: string; unit: string };
  starts?: string;
  ends?: string;
  preserve: boolean;
  status: "ENABLED" | "DISABLED" | "REPLICA_SIDE_DISABLED";
  body: StoredText;
  comment: string;
  definer: string;
  createdAt: string;
}

export interface SchemaOptions {
  charset: string;
  collation: string;
  readOnly: boolean;
}

/** The kinds of objects that a schema keeps, each with what is known of one. */
export interface SchemaObjects {
  table: TableDefinition;
  view: ViewDefinition;
  procedure: RoutineDefinition;
  function: RoutineDefinition;
  library: LibraryDefinition;
  trigger: TriggerDefinition;
  event: EventDefinition;
}

export type ObjectKind = keyof SchemaObjects;
