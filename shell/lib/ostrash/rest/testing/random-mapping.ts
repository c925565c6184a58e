import type { ColumnEntry } from "../relations";
import type { Random } from "./random";
import { holdsUsers, isId, type RandomTable, type RandomTables } from "./random-tables";

export interface MappingField {
  name: string;
  column: string;
  canFilter: boolean;
  canSort: boolean;
}

/** What a REST object shows of a table, in the words of this test alone. */
export interface Mapping {
  table: RandomTable;
  fields: MappingField[];
  /** The column that tells to which user a row belongs. It need not be among the fields. */
  owner?: string;
  /** What statements call it then. */
  ownerName: string;
  references: MappingReference[];
  allows: string[];
}

export interface MappingReference {
  name: string;
  way: "nested" | "merged" | "one value each";
  isList: boolean;
  from: string;
  to: string;
  mapping: Mapping;
}

export function randomMapping(
  tables: RandomTables,
  random: Random,
  table: RandomTable,
  depth = 0,
): Mapping {
  const shown = table.columns.filter((one) => !random.once(isId(one) ? 6 : 2));
  const owner = table.columns.find(holdsUsers)!.name;
  const references = depth < 2 ? relationsOf(tables, table).filter(() => random.once(3)) : [];
  return {
    table,
    fields: (shown.length > 0 ? shown : table.columns.slice(0, 1)).map(({ name: column }) => ({
      name: tables.newName("f"),
      column,
      canFilter: !random.once(5),
      canSort: random.once(2),
    })),
    ...(random.once(3) && { owner }),
    ownerName: tables.newName("f"),
    references: references.map(({ isList, to, ...one }) => {
      const mapping = randomMapping(tables, random, one.table, depth + 1);
      const way = random.pick(["nested", isList ? "one value each" : "merged"] as const);
      if (way === "one value each") {
        mapping.fields = mapping.fields
          .filter(({ column }) => column !== mapping.owner)
          .slice(0, 1);
        mapping.references = [];
        if (mapping.fields.length === 0) delete mapping.owner;
        if (mapping.fields.length === 0)
          mapping.fields = [
            { name: tables.newName("f"), column: "id", canFilter: true, canSort: false },
          ];
      }
      return { name: tables.newName("r"), way, isList, from: one.from, to, mapping };
    }),
    allows: ["INSERT", "UPDATE", "DELETE"].filter(() => !random.once(4)),
  };
}

/** With those of the tables within it. */
export const allMappings = (mapping: Mapping): Mapping[] => [
  mapping,
  ...mapping.references.flatMap((one) => allMappings(one.mapping)),
];

/** Which rows a table's own ones name, and which name them. */
function relationsOf({ all }: RandomTables, table: RandomTable) {
  const away = table.columns.flatMap(({ name, to }) =>
    to ? [{ table: to, isList: false, from: name, to: "id" }] : [],
  );
  const back = all.flatMap((other) =>
    other.columns
      .filter(({ to }) => to === table)
      .map(({ isUnique, name }) => ({ table: other, isList: !isUnique, from: "id", to: name })),
  );
  return [...away, ...back];
}

/** Statements name the owner's column always. */
export function asStated(mapping: Mapping): Mapping {
  const { fields, owner, ownerName, references } = mapping;
  const isNamed = !owner || fields.some(({ column }) => column === owner);
  const named = { name: ownerName, column: owner ?? "", canFilter: true, canSort: false };
  return {
    ...mapping,
    fields: isNamed ? fields : [...fields, named],
    references: references.map((one) => ({
      ...one,
      mapping: one.way === "one value each" ? one.mapping : asStated(one.mapping),
    })),
  };
}

const tagsOf = ({ allows }: Mapping) => allows.map((one) => ` @${one}`).join("");

/** As a developer writes it. */
export const statementText = (mapping: Mapping): string =>
  `${mapping.table.name}${tagsOf(mapping)} ${bracesText(mapping)}`;

function bracesText(mapping: Mapping): string {
  const { owner, references } = mapping;
  const { fields } = asStated(mapping);
  const lines = fields.map(
    ({ canFilter, canSort, column, name }) =>
      `${name}: ${column}${canSort ? " @SORTABLE" : ""}${canFilter ? "" : " @NOFILTERING"}${column === owner ? " @ROWOWNERSHIP" : ""}`,
  );
  const tables = references.map(({ from, mapping: other, name, to, way }) => {
    const merging = way === "nested" ? "" : " @UNNEST";
    const relation = `JSON SCHEMA { "columns": { "${from}": "${to}" } }`;
    return `${name}: ${other.table.name}${merging}${tagsOf(other)} ${relation} ${bracesText(other)}`;
  });
  return `{ ${[...lines, ...tables].join(", ")} }`;
}

type Values = Record<string, unknown>;

/** As the form stores it: all columns are there, and those that are left out are not ticked. */
export async function formObject(
  mapping: Mapping,
  entriesOf: (table: string) => Promise<ColumnEntry[]>,
): Promise<Values> {
  const settings: Values = {};
  const fields = await formFields(mapping, entriesOf, settings);
  return { id: newId(), name: "Random", kind: "RESULT", position: 0, ...settings, fields };
}

const newId = () => Buffer.from(crypto.randomUUID().slice(0, 16)).toString("base64");

async function formFields(
  { allows, fields: shown, owner, ownerName, references, table }: Mapping,
  entriesOf: (table: string) => Promise<ColumnEntry[]>,
  settings: Values,
  parent_reference_id?: string,
): Promise<Values[]> {
  const words = { INSERT: "Insert", UPDATE: "Update", DELETE: "Delete" };
  settings.options = Object.fromEntries(
    Object.entries(words).map(([tag, word]) => [`dataMappingView${word}`, allows.includes(tag)]),
  );
  const fields: Values[] = [];
  for (const { db_column, name, position, reference_mapping } of await entriesOf(table.name)) {
    const common = { id: newId(), position, parent_reference_id, allow_filtering: true };
    if (db_column) {
      const field = shown.find(({ column }) => column === name);
      if (name === owner) settings.row_ownership_field_id = common.id;
      fields.push({
        ...common,
        db_column,
        name: field?.name ?? (name === owner ? ownerName : name),
        enabled: field !== undefined,
        allow_filtering: field?.canFilter ?? true,
        allow_sorting: field?.canSort ?? false,
      });
      continue;
    }
    const [key] = reference_mapping?.columns ?? [];
    const found = references.find(
      ({ from, mapping, to }) =>
        key.from === from &&
        key.to === to &&
        mapping.table.name === `shop.${reference_mapping?.referenced_table}`,
    );
    const id = newId();
    const object_reference: Values = { id, reference_mapping, unnest: found?.way !== "nested" };
    if (!found) object_reference.unnest = false;
    const below = found ? await formFields(found.mapping, entriesOf, object_reference, id) : [];
    if (found?.way === "one value each") {
      object_reference.reduce_to_value_of_field_id = below.find(({ enabled }) => enabled)?.id;
    }
    const enabled = found !== undefined && found.way !== "merged";
    const own = { represents_reference_id: id, object_reference, enabled };
    fields.push({ ...common, ...own, name: found?.name ?? `${name}${position}` }, ...below);
  }
  return fields;
}
