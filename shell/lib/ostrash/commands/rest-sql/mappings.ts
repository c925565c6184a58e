import { isRecord } from "../../arguments";
import { addedNames } from "../../rest/http/mapping";
import { newId } from "../../rest/metadata/metadata";
import type { ColumnEntry } from "../../rest/relations";
import type { RestReader } from "./reader";

/** A line of a mapping: the name in the document, and the column, table or parameter behind it. */
export interface MappingLine {
  name: string;
  source: string[];
  /** In upper case, without the "@". */
  tags: ReadonlySet<string>;
  datatype?: string;
  /** Of a relation: this table's columns, with those of the other one that they equal. */
  columns?: Record<string, unknown>;
  lines?: MappingLine[];
}

/** Nothing when no braces follow. */
export function readMapping(reader: RestReader): MappingLine[] | undefined {
  return reader.take("{") ? reader.list("}", () => readLine(reader)) : undefined;
}

/** What tags say of tables. The second word takes back the first. */
const operations = [
  ["INSERT", "NOINSERT", "Insert"],
  ["UPDATE", "NOUPDATE", "Update"],
  ["DELETE", "NODELETE", "Delete"],
  ["NOCHECK", "CHECK", "NoCheck"],
] as const;
const tableTags = [...operations.map(([tag]) => tag), ...operations.map(([, other]) => other)];
const valueTags = ["SORTABLE", "NOFILTERING", "ROWOWNERSHIP", "UNNEST", "KEY"];
const parameterTags = ["IN", "OUT", "INOUT"];

function readLine(reader: RestReader): MappingLine {
  const name = reader.name();
  reader.expect(":");
  const source = reader.names();
  const tags = new Set<string>();
  let datatype: string | undefined;
  while (reader.take("@")) {
    if (reader.take("DATATYPE (")) {
      datatype = reader.name();
      reader.expect(")");
    } else tags.add(reader.takeOneOf(...tableTags, ...valueTags, ...parameterTags));
  }
  const schema = reader.take("JSON SCHEMA") ? reader.json() : undefined;
  const columns = isRecord(schema) && isRecord(schema.columns) ? schema.columns : undefined;
  return { name, source, tags, datatype, columns, lines: readMapping(reader) };
}

export function readTags(reader: RestReader): ReadonlySet<string> {
  const tags = new Set<string>();
  while (reader.take("@")) tags.add(reader.takeOneOf(...tableTags));
  return tags;
}

type Values = Record<string, unknown>;

/** Answers what a table has, its relations included. */
export type ReadColumns = (schema: string, table: string) => Promise<ColumnEntry[]>;

interface Mapped {
  name: string;
  lines?: MappingLine[];
}

/** The mapping of a table or view, as it is designed in the page. */
export async function tableObject(
  { lines, name, options }: Mapped & { options: Values },
  [schema, table]: [schema: string, table: string],
  columnsOf: ReadColumns,
): Promise<Values> {
  const object: Values = { id: newId(), name, position: 0, kind: "RESULT", options };
  const fields = await levelFields(lines, [schema, table], columnsOf, object);
  return { ...object, fields };
}

/** What may be done with a table's rows. */
export const operationsOf = (tags: ReadonlySet<string>) =>
  Object.fromEntries(
    operations.flatMap(([tag, opposite, name]) =>
      tags.has(tag) && !tags.has(opposite) ? [[`dataMappingView${name}`, true]] : [],
    ),
  );

/** The fields of one table, with those of the tables within it. The owner learns whose the rows are. */
async function levelFields(
  lines: MappingLine[] | undefined,
  [schema, table]: [schema: string, table: string],
  columnsOf: ReadColumns,
  owner: Values,
  parentId?: string,
): Promise<Values[]> {
  const entries = await columnsOf(schema, table);
  const hasOwnKey = lines?.some(({ tags }) => tags.has("KEY")) ?? false;
  const plain = entries.filter(({ db_column: column }) => column);
  const fields: Values[] = [];
  const mapped = new Set<ColumnEntry>();
  const find = (all: ColumnEntry[], isMeant: (entry: ColumnEntry) => boolean, what: string) => {
    const entry = all.find((one) => !mapped.has(one) && isMeant(one));
    if (!entry) throw new Error(`The table ${schema}.${table} has no ${what}.`);
    mapped.add(entry);
    return entry;
  };
  for (const line of lines ?? []) {
    const common = { ...flags(line.tags), id: newId(), name: line.name, enabled: true };
    const position = fields.length + 1;
    const [source, referenced = source] = line.source.slice(-2);
    const isColumn = line.source.length === 1 && !line.lines;
    if (isColumn) {
      const wrong = ["INSERT", "NOINSERT", "DELETE", "NODELETE", "UNNEST"].find((tag) =>
        line.tags.has(tag),
      );
      if (wrong)
        throw new Error(`@${wrong} says something of tables, not of the column ${source}.`);
      const isMeant = (one: ColumnEntry) => one.name.toLowerCase() === source.toLowerCase();
      const { db_column: column } = find(plain, isMeant, `column ${source}`);
      const db_column = { ...column, ...(hasOwnKey && { is_primary: line.tags.has("KEY") }) };
      fields.push({ ...common, position, parent_reference_id: parentId, db_column });
      markOwner(owner, line, common.id);
      continue;
    }
    refuseOwner(line, "table");
    const place = line.source.length > 1 ? source : schema;
    const relations = entries.filter(({ reference_mapping: mapping }) => mapping);
    // Of several keys to one table, the one by whose columns the page has named the field.
    const isNamed = ({ name, ref_column_names: columns = "" }: ColumnEntry) =>
      `${camelName(name)}${className(columns)}` === line.name;
    const { reference_mapping: mapping } = find(
      [...relations.filter(isNamed), ...relations],
      ({ reference_mapping: one }) =>
        one?.referenced_schema === place &&
        one.referenced_table === referenced &&
        (!line.columns || one.columns.every(({ from, to }) => line.columns?.[from] === to)),
      `relation to ${place}.${referenced}`,
    );
    const id = newId();
    const reference: Values = { id, reference_mapping: mapping, options: operationsOf(line.tags) };
    const below = await levelFields(line.lines, [place, referenced], columnsOf, reference, id);
    const isMerged = line.tags.has("UNNEST");
    // Of many rows, only one value each can take the place of a document.
    const isReduced = isMerged && mapping?.kind === "1:n";
    if (isReduced) {
      const ownerId = reference.row_ownership_field_id;
      const columns = below.filter(
        (one) => one.enabled && !one.object_reference && one.id !== ownerId,
      );
      const own = columns.find((one) => one.parent_reference_id === id);
      reference.reduce_to_value_of_field_id = (own ?? columns[0])?.id ?? ownerId;
    }
    reference.unnest = isMerged;
    const own = { represents_reference_id: id, parent_reference_id: parentId };
    fields.push({ ...common, position, ...own, object_reference: reference }, ...below);
  }
  // The page lists columns that are left out, and takes those that it doesn't know for new ones.
  const names = new Set<unknown>([...addedNames, ...fields.map((field) => field.name)]);
  for (const { db_column: column, name: columnName } of plain.filter((one) => !mapped.has(one))) {
    const wanted = camelName(columnName);
    let name = wanted;
    for (let number = 1; names.has(name); number++) name = `${wanted}${number}`;
    names.add(name);
    fields.push({
      ...flags(new Set(column?.is_primary || column?.is_unique ? ["SORTABLE"] : [])),
      ...{ id: newId(), name, enabled: lines === undefined },
      ...{ position: fields.length + 1, parent_reference_id: parentId, db_column: column },
    });
  }
  return fields;
}

/** Dropped, the mark would leave each user with the rows of all others. */
function markOwner(owner: Values, { name, tags }: MappingLine, id: string): void {
  if (!tags.has("ROWOWNERSHIP")) return;
  if (owner.row_ownership_field_id) throw new Error(`@ROWOWNERSHIP stands twice, also at ${name}.`);
  owner.row_ownership_field_id = id;
}

function refuseOwner({ name, tags }: MappingLine, what: string): void {
  if (!tags.has("ROWOWNERSHIP")) return;
  throw new Error(
    `@ROWOWNERSHIP says something of columns and parameters, not of the ${what} ${name}.`,
  );
}

const flags = (tags: ReadonlySet<string>) => ({
  allow_filtering: !tags.has("NOFILTERING"),
  allow_sorting: tags.has("SORTABLE"),
  no_check: tags.has("NOCHECK"),
  no_update: tags.has("NOUPDATE"),
});

export interface RoutineParameter {
  name: string;
  mode: string;
  datatype: string;
}

/** The parameters of a routine, all of them when none are named. */
export function parametersObject({ lines, name }: Mapped, parameters: RoutineParameter[]): Values {
  const object: Values = { id: newId(), name, position: 0, kind: "PARAMETERS" };
  const left = [...(lines ?? [])];
  const fields = parameters.map(({ datatype, mode, name: column }, index) => {
    const at = left.findIndex(
      ({ source }) => source.at(-1)?.toLowerCase() === column.toLowerCase(),
    );
    const line = at < 0 ? undefined : left.splice(at, 1)[0];
    const id = newId();
    if (line) markOwner(object, line, id);
    return {
      ...flags(line?.tags ?? new Set()),
      ...{ id, name: line?.name ?? camelName(column), position: index + 1 },
      enabled: lines === undefined || line !== undefined,
      db_column: { name: column, datatype, in: mode.includes("IN"), out: mode.includes("OUT") },
    };
  });
  // Of a parameter that is named twice, the second mark of an owner would do nothing.
  const [unknown] = left;
  if (unknown) throw new Error(`The routine has no parameter ${unknown.source.join(".")}.`);
  return { ...object, fields };
}

/** What a routine gives back. The types stand in the statement. */
export function resultObject(name: string, position: number, lines: MappingLine[]): Values {
  for (const line of lines) refuseOwner(line, "result");
  const fields = lines.map(({ datatype, name: field, source, tags }, index) => ({
    ...flags(tags),
    ...{ id: newId(), name: field, position: index + 1, enabled: true },
    db_column: { name: source.at(-1), datatype: datatype ?? "varchar(255)" },
  }));
  return { id: newId(), name, position, kind: "RESULT", fields };
}

export function camelName(name: string): string {
  if (!/[_-]/.test(name)) return name;
  return name.toLowerCase().replace(/[_-]([a-z])/g, (_, letter: string) => letter.toUpperCase());
}

/** The name of a class for what stands at a path. */
export function className(...paths: unknown[]): string {
  const parts = paths.map((path) => camelName(String(path).replaceAll(/[^\w]/g, "")));
  return parts.map((part) => part.charAt(0).toUpperCase() + part.slice(1)).join("");
}
