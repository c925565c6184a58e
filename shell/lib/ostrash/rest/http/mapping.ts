import { isRecord } from "../../arguments";
import type { ReferenceMapping } from "../relations";
import { Bytes } from "./exact-values";
import { Refusal } from "./refusal";

/** A field of a document that stands for one column. */
export interface MappedColumn {
  name: string;
  column: string;
  datatype: string;
  isKey: boolean;
  /** Never null. */
  isRequired: boolean;
  canFilter: boolean;
  canSort: boolean;
  /** Changes of it by others are no reason to refuse an update. */
  noCheck: boolean;
  noUpdate: boolean;
  /** In code for clients, where it is not the usual one. Anything may be written there. */
  sdkType?: string;
  /** For routines. */
  isIn: boolean;
  isOut: boolean;
}

interface Permissions {
  insert: boolean;
  update: boolean;
  delete: boolean;
}

/** What of one table goes into a document, and what lies around it. */
export interface MappedTable {
  schema: string;
  table: string;
  columns: MappedColumn[];
  references: MappedReference[];
  allows: Permissions;
  /** The column that holds the id of the user to whom a row belongs. Without a name, it is gone. */
  owner?: MappedColumn;
  /** Columns that are read too, whatever fields show. */
  hidden?: string[];
}

export interface MappedReference {
  name: string;
  /** False for one row at most. */
  isList: boolean;
  /** No two rows lead to the same one. Either of both can name the other. */
  isUnique: boolean;
  keys: ReferenceMapping["columns"];
  table: MappedTable;
  sdkType?: string;
  /** Its fields stand among those around it. */
  isMerged: boolean;
  /** The field whose value stands for the whole row. */
  reducedTo?: string;
}

/** Column values by the column's name. */
export type Values = Record<string, unknown>;

type Definition = Record<string, unknown>;

/** Reads the mapping as it was designed in the page. */
export function mappedTable(
  object: Definition,
  place: { schema: string; table: string },
): MappedTable {
  const all = Array.isArray(object.fields) ? object.fields.filter(isRecord) : [];
  return tableOf(all, undefined, place, object);
}

function tableOf(
  all: Definition[],
  parentId: unknown,
  { schema, table }: { schema: string; table: string },
  owner: Definition,
  onlyAround?: unknown,
): MappedTable {
  // Where one value stands for a row, nothing else of it is shown, nor found by filters.
  const onlyId = owner.reduce_to_value_of_field_id || onlyAround;
  const own = all.filter((field) => (field.parent_reference_id ?? undefined) === parentId);
  const options = isRecord(owner.options) ? owner.options : {};
  const noCheck = Boolean(options.dataMappingViewNoCheck);
  const ownerId = owner.row_ownership_field_id;
  const ownerField = own.find(({ db_column: column, id }) => column && id === ownerId);
  return {
    schema,
    table,
    columns: own.flatMap((field) =>
      !isRecord(field.object_reference) && (onlyId ? field.id === onlyId : field.enabled)
        ? [mappedColumn(field, noCheck)]
        : [],
    ),
    references: own.flatMap((field) => {
      const reference = field.object_reference;
      if (!isRecord(reference) || !(field.enabled || reference.unnest)) return [];
      const mapped = mappedReference(all, field, reference, onlyId);
      return onlyId && !mapped.isMerged ? [] : [mapped];
    }),
    allows: {
      insert: Boolean(options.dataMappingViewInsert),
      update: Boolean(options.dataMappingViewUpdate),
      delete: Boolean(options.dataMappingViewDelete),
    },
    ...(Boolean(ownerId) && { owner: mappedColumn(ownerField ?? { db_column: { name: "" } }) }),
  };
}

function mappedReference(
  all: Definition[],
  field: Definition,
  reference: Definition,
  onlyId?: unknown,
): MappedReference {
  const mapping = reference.reference_mapping as unknown as ReferenceMapping;
  const place = { schema: mapping.referenced_schema, table: mapping.referenced_table };
  const table = tableOf(all, field.represents_reference_id, place, reference, onlyId);
  const reducedTo = all.find(({ id }) => id === reference.reduce_to_value_of_field_id);
  return {
    name: String(field.name),
    isList: mapping.kind === "1:n",
    isUnique: mapping.kind === "1:1",
    keys: mapping.columns,
    table,
    sdkType: sdkType(field),
    isMerged: Boolean(reference.unnest) && !reducedTo && mapping.kind !== "1:n",
    ...(reducedTo && { reducedTo: String(reducedTo.name) }),
  };
}

export function mappedColumn(field: Definition, noCheck = false): MappedColumn {
  const column = (field.db_column ?? {}) as Definition;
  return {
    name: String(field.name),
    column: String(column.name),
    datatype: String(column.datatype ?? "").toLowerCase(),
    isKey: Boolean(column.is_primary),
    isRequired: Boolean(column.is_primary || column.not_null),
    canFilter: field.allow_filtering !== false,
    canSort: Boolean(field.allow_sorting),
    noCheck: noCheck || Boolean(field.no_check),
    noUpdate: Boolean(field.no_update),
    sdkType: sdkType(field),
    isIn: Boolean(column.in),
    isOut: Boolean(column.out),
  };
}

function sdkType({ sdk_options: options }: Definition): string | undefined {
  return isRecord(options) && options.datatypeName ? String(options.datatypeName) : undefined;
}

/** Whether it has room for any bytes, as far as its type is known. */
export const takesUserId = ({ datatype }: Pick<MappedColumn, "datatype">): boolean =>
  /^$|char|text|binary|blob/.test(datatype);

/** Who asks, for the column or parameter that tells to which user something belongs. */
export function ownerId(owner: Pick<MappedColumn, "datatype">, userId?: string): Bytes {
  if (userId === undefined) throw new Refusal(401, "Sign in first: rows belong to users.");
  // To the server, each id equals the number 0.
  if (!takesUserId(owner)) throw new Refusal(500, "The service cannot tell whose the rows are.");
  return new Bytes(userId);
}

/** What of a table can stand for one of its rows: its columns, and those of merged rows. */
export const withoutNested = (table: MappedTable): MappedTable => ({
  ...table,
  references: table.references.filter(({ isMerged }) => isMerged),
});

/** The key of the row to which a reference leads from these columns. None where one of them is empty. */
export function linkOf(
  { keys }: Pick<MappedReference, "keys">,
  valueIn: (column: string) => unknown,
): Values | undefined {
  const link = keys.map(({ from, to }) => [to, valueIn(from) ?? null]);
  return link.some(([, value]) => value === null) ? undefined : Object.fromEntries(link);
}

/** What the service adds to each document. */
export const addedNames: readonly string[] = ["links", "_metadata"];

/** All names that a document of this table has, those of merged rows included. */
export function fieldNames({ columns, references }: MappedTable): string[] {
  return [
    ...columns.map(({ name }) => name),
    ...references.flatMap(({ isMerged, name, table }) => (isMerged ? fieldNames(table) : [name])),
  ];
}

/** The fields of merged rows where there are none. */
export const nothingMerged = ({
  references,
}: Pick<MappedTable, "references">): Record<string, null> =>
  Object.fromEntries(
    references
      .flatMap(({ isMerged, table }) => (isMerged ? fieldNames(table) : []))
      .map((name) => [name, null]),
  );

export const keyColumns = ({ columns }: Pick<MappedTable, "columns">): MappedColumn[] =>
  columns.filter(({ isKey }) => isKey);
