import type { DualityViewRecord, EngineError } from "../../engine";
import { serverError } from "../errors";
import type { ServerSession } from "../session/server-session";
import type { DualityObject, DualityOperation, TableDefinition } from "../types/definitions";
import { isSystemSchema, sameName } from "../types/names";
import { schemaView, visibleObject, visibleTable } from "./schema-objects";

/** Keys as on the wire. */
interface Reference {
  kind: "1:1" | "1:n" | "n:1";
  base_column: string;
  referenced_column: string;
  referenced_schema: string;
  referenced_table: string;
}

/** A table's columns and the tables that foreign keys link to it, each with a name for a JSON key. */
export function dualityColumns(session: ServerSession, schema: string, name: string): object[] {
  const { columns, definition, references } = linkedTable(session, schema, name);
  const primary = definition.keys?.find((key) => key.name === "PRIMARY");
  const names = new Set(columns.map((column) => column.name));
  return [
    ...columns.map((column, index) => ({
      name: column.name,
      position: index + 1,
      db_column: {
        db_name: column.name,
        is_primary: primary?.parts.some((part) => part.column === column.name) ?? false,
        not_null: !column.nullable,
        is_generated: column.generated !== undefined,
        datatype: column.type.name,
      },
    })),
    ...references.map(({ keyColumn, mapping }, index) => ({
      name: freeName(names, mapping.referenced_table, keyColumn),
      position: columns.length + index + 1,
      reference_mapping: mapping,
    })),
  ];
}

function freeName(taken: Set<string>, table: string, column: string): string {
  const names = [table, `${table}_${column}`];
  while (taken.has(names[0])) {
    names.shift();
    names.push(`${table}_${column}_${taken.size}`);
  }
  taken.add(names[0]);
  return names[0];
}

function linkedTable(session: ServerSession, schema: string, name: string) {
  const { columns, found } = visibleTable(session, { schema, name });
  const definition: Partial<TableDefinition> = found.kind === "table" ? found.definition : {};
  const isLinked = found.kind === "table" && !isSystemSchema(found.schema);
  const references = isLinked ? referencesOf(session, found.schema, found.definition) : [];
  const isVisible = ({ mapping }: { mapping: Reference }) =>
    columns.some((column) => column.name === mapping.base_column);
  return { columns, definition, references: references.filter(isVisible) };
}

/** A table below a stored view, which must stay open to repair when one of its tables is gone. */
function storedTable(
  session: ServerSession,
  { schema, table }: { schema: string; table: string },
): ReturnType<typeof linkedTable> {
  try {
    return linkedTable(session, schema, table);
  } catch (error) {
    const missing = [serverError("unknownSchema"), serverError("unknownTableName")];
    if (!missing.some(({ code }) => code === (error as EngineError).code)) throw error;
    return { columns: [], definition: {}, references: [] };
  }
}

/** Foreign keys of one column: first those from here, then those towards here. */
function referencesOf(session: ServerSession, schema: string, table: TableDefinition) {
  const others = schemaView(session, schema).objects("table");
  const reference = (
    owner: TableDefinition,
    many: "1:n" | "n:1",
    [base_column, referenced_column, referenced_table]: [string, string, string],
    keyColumn: string,
  ) => {
    const kind: Reference["kind"] = isUnique(owner, keyColumn) ? "1:1" : many;
    const mapping = { kind, base_column, referenced_column, referenced_schema: schema };
    return { keyColumn, mapping: { ...mapping, referenced_table } satisfies Reference };
  };
  const single = (one: TableDefinition) =>
    one.foreignKeys.filter((key) => key.columns.length === 1);
  return [
    ...single(table)
      .filter((key) => others.some((other) => sameName(other.name, key.table.name)))
      .map(({ columns: [column], referencedColumns: [target], table: { name } }) =>
        reference(table, "n:1", [column, target, name], column),
      ),
    ...others.flatMap((other) =>
      single(other)
        .filter((key) => sameName(key.table.name, table.name))
        .map(({ columns: [column], referencedColumns: [target] }) =>
          reference(other, "1:n", [target, column, other.name], column),
        ),
    ),
  ];
}

function isUnique({ keys }: Partial<TableDefinition>, column: string): boolean {
  return (
    keys?.some(({ parts, unique }) => unique && parts.length === 1 && parts[0].column === column) ??
    false
  );
}

/** A stored duality view: its objects from the root on, each with its fields. */
export function dualityView(
  session: ServerSession,
  schema: string,
  name: string,
): DualityViewRecord {
  const found = visibleObject(session, { schema, name });
  const view = found.kind === "view" ? found.definition : undefined;
  if (!view?.duality) throw serverError("notATable", schema, name, "JSON DUALITY VIEW");
  const objects: DualityViewRecord["objects"] = [];
  readObject(session, view.duality, objects);
  return {
    id: `${found.schema}.${view.name}`,
    name: view.name,
    schema: found.schema,
    root_table_name: view.duality.table,
    root_table_schema: view.duality.schema,
    objects,
  };
}

/** Appends an object and those within it, and answers its id. */
function readObject(
  session: ServerSession,
  object: DualityObject,
  objects: DualityViewRecord["objects"],
  level = 1,
): string {
  const id = String(objects.length + 1);
  const { columns, definition, references } = storedTable(session, object);
  const fields: object[] = [];
  objects.push({
    id,
    table: object.table,
    schema: object.schema,
    is_root: level === 1,
    options: optionsOf(object.allows),
    stored_fields: fields,
  });
  for (const [index, field] of object.fields.entries()) {
    const common = {
      field_id: `${id}.${index + 1}`,
      ...(level > 1 && { parent_reference_id: id }),
      json_keyname: field.key,
      lev: level,
      selected: true,
    };
    if ("column" in field) {
      const position = columns.findIndex((column) => column.name === field.column) + 1;
      fields.push({ ...common, db_name: field.column, position });
      continue;
    }
    const { allows, link, schema, table } = field.object;
    const mapping = {
      base_column: link!.baseColumn,
      referenced_column: link!.referencedColumn,
      referenced_schema: schema,
      referenced_table: table,
    };
    const known = references.findIndex(({ mapping: { kind: _, ...one } }) =>
      Object.entries(mapping).every(([key, value]) => one[key as keyof typeof one] === value),
    );
    const kind = references[known]?.mapping.kind ?? looseKind(session, mapping);
    fields.push({
      ...common,
      db_name: `${schema}.${table}`,
      position: (definition.columns?.length ?? 0) + (known < 0 ? references.length : known) + 1,
      object_reference_id: readObject(session, field.object, objects, level + 1),
      object_reference: { kind, ...mapping },
      options: optionsOf(allows),
    });
  }
  return id;
}

/** The kind of a link that no foreign key tells of. */
function looseKind(
  session: ServerSession,
  { referenced_column, referenced_schema, referenced_table }: Omit<Reference, "kind">,
): Reference["kind"] {
  const { definition } = storedTable(session, {
    schema: referenced_schema,
    table: referenced_table,
  });
  const primary = definition.keys?.filter((key) => key.name === "PRIMARY");
  return isUnique({ keys: primary }, referenced_column) ? "1:1" : "1:n";
}

function optionsOf(allows: DualityOperation[]): object {
  return {
    data_mapping_view_insert: allows.includes("INSERT"),
    data_mapping_view_update: allows.includes("UPDATE"),
    data_mapping_view_delete: allows.includes("DELETE"),
  };
}
