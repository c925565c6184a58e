/**
 * What trees and tabs can hold. The numbers are stored and compared: keep them, and append at the
 * end.
 */

/** An entry of the open documents, and a tab. */
export enum EntityType {
  /** The root of one provider's open pages. */
  AppProvider = 0,
  ShellSessionRoot = 1,
  /** An open connection with its documents. */
  ConnectionPage = 2,
  /** The home screen. */
  Overview = 3,
  Notebook = 4,
  Script = 5,
  AdminPage = 6,
  ShellSession = 7,
  /** A file opened outside any connection. */
  StandaloneDocument = 8,
  SchemaDiagram = 9,
  CloudMigration = 10,
}

/** An entry of the connection tree. Groups tell in `subType` what they hold. */
export enum CdmEntityType {
  /** A folder of connections. */
  ConnectionGroup = 0,
  Connection = 1,
  Schema = 2,
  Table = 3,
  View = 4,
  /** A JSON duality view. */
  Jdv = 5,
  StoredFunction = 6,
  StoredProcedure = 7,
  Library = 8,
  Event = 9,
  Trigger = 10,
  Column = 11,
  Index = 12,
  ForeignKey = 13,
  /** Columns, indexes, foreign keys or triggers of a table. */
  TableGroup = 14,
  ViewGroup = 15,
  EventGroup = 16,
  ProcedureGroup = 17,
  FunctionGroup = 18,
  /** Objects of one kind in a schema. */
  SchemaGroup = 19,
  Admin = 20,
  AdminPage = 21,
  KaloRoot = 22,
  KaloService = 23,
  KaloSchema = 24,
  KaloContentSet = 25,
  KaloUser = 26,
  KaloAuthAppGroup = 27,
  KaloAuthApp = 28,
  KaloAuthAppServiceGroup = 29,
  /** A service linked to an authentication app. */
  KaloAuthAppService = 30,
  /** An authentication app linked to a service. */
  KaloServiceAuthApp = 31,
  KaloContentFile = 32,
  KaloDbObject = 33,
  KaloDbObjectFunction = 34,
  KaloDbObjectProcedure = 35,
  KaloRouterGroup = 36,
  KaloRouter = 37,
  KaloRouterService = 38,
}

/** What trees need of the entries of any model. */
export interface TreeNode {
  readonly id: string;
  readonly caption: string;
  readonly state: TreeEntryState;
  getChildren?(): TreeNode[];
  refresh?(): Promise<boolean>;
}

/** How far an entry of any tree has been loaded and opened. */
export interface TreeEntryState {
  /** The entry never has children. */
  isLeaf: boolean;
  /** The children have been loaded. */
  initialized: boolean;
  expanded: boolean;
  expandedOnce: boolean;
  /** Why the children could not be loaded. The next opening tries again. */
  failure?: string;
  /** What views keep with the entry. */
  payload?: { showSystemSchemas?: boolean; [name: string]: unknown };
}

/** A record for one entry alone: entries never share theirs. */
export function createTreeEntryState(isLeaf = false, initialized = false): TreeEntryState {
  return { isLeaf, initialized, expanded: false, expandedOnce: false };
}

/** The word after DROP or SHOW CREATE. A foreign key has none: it goes with its table. */
export const dbObjectTypeNames: ReadonlyMap<CdmEntityType, string> = new Map([
  [CdmEntityType.Schema, "schema"],
  [CdmEntityType.Table, "table"],
  [CdmEntityType.View, "view"],
  [CdmEntityType.Jdv, "view"],
  [CdmEntityType.StoredProcedure, "procedure"],
  [CdmEntityType.StoredFunction, "function"],
  [CdmEntityType.Library, "library"],
  [CdmEntityType.Event, "event"],
  [CdmEntityType.Column, "column"],
  [CdmEntityType.Index, "index"],
  [CdmEntityType.ForeignKey, ""],
  [CdmEntityType.Trigger, "trigger"],
]);

/** The kinds that are objects of a database. */
export const dbObjectEntryTypes: ReadonlySet<CdmEntityType> = new Set(dbObjectTypeNames.keys());

/** Schemas that the tree shows only on request. */
export const hiddenSystemSchemas: ReadonlySet<string> = new Set([
  "ostra",
  "ostra_korbe_cluster_metadata",
  "ostra_rest_service_metadata",
  "ostra_tasks",
]);
