/** What the backend tells of JSON duality views, and of the tables that one can be made of. */

export interface JdvViewInfo {
  /** Empty for a view that is not stored yet. */
  id: string;
  name: string;
  schema: string;
  rootTableName: string;
  rootTableSchema: string;
  /** Only of a stored view. */
  objects?: JdvObject[];
}

/** A table within the view. */
export interface JdvObject {
  id: string;
  table: string;
  schema: string;
  isRoot: boolean;
  /** Of the root; others have theirs in the field that introduces them. */
  options?: JdvObjectOptions;
  storedFields?: JdvObjectField[];
}

/** What users of the view may do with the rows of a table. */
export interface JdvObjectOptions {
  dataMappingViewInsert?: boolean;
  dataMappingViewUpdate?: boolean;
  dataMappingViewDelete?: boolean;
}

/** A column of a table, or another table whose rows stand there as objects. */
export interface JdvObjectField {
  fieldId: string;
  /** The object that the field belongs to; none for the root's. */
  parentReferenceId?: string;
  jsonKeyname: string;
  /** The column, or schema and table with a point between them. */
  dbName: string;
  position: number;
  dbColumn?: JdvDbColumn;
  /** The object that the field introduces. */
  objectReferenceId?: string;
  objectReference?: JdvObjectReference;
  /** The foreign key between the two tables, as the server reports it. */
  dbReference?: JdvObjectReference;
  options?: JdvObjectOptions;
  /** 1 for the fields of the root. */
  lev: number;
  selected: boolean;
  aliasName?: string;
}

/** How the rows of two tables belong together. */
export interface JdvObjectReference {
  /** Empty while no valid link is chosen. */
  kind: "1:1" | "1:n" | "n:1" | "";
  baseColumn: string;
  referencedColumn: string;
  referencedSchema: string;
  referencedTable: string;
}

export interface JdvDbColumn {
  dbName: string;
  isPrimary: boolean;
  notNull: boolean;
  isGenerated: boolean;
  /** In lower case. */
  datatype: string;
}

/** A column of a table, or a table that a foreign key links to it. */
export interface JdvColumnEntry {
  /** Also the key that is proposed for it. */
  name: string;
  position: number;
  dbColumn?: JdvDbColumn;
  referenceMapping?: JdvObjectReference;
}
