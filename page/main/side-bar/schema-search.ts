import { CdmEntityType } from "../../app/entries/entity-types";
import type { CdmEntry } from "../connections/tree/cdm-entry";

/** Where an entry lies: names of the schema and of the table or view above it. */
export interface SearchContext {
  schema?: string;
  table?: string;
}

/** An entry that is found, or leads to one that is. */
export interface FoundEntry {
  entry: CdmEntry;
  /** The letters of its caption that match. */
  marks?: readonly number[];
  /** Absent on entries that cannot be opened. */
  children?: readonly FoundEntry[];
}

/** "shop.`Orders`" searches for "orders" in "shop". */
export function parseSchemaSearchFilter(text: string): string[] {
  return text
    .split(".")
    .map((part) => part.trim().replace(/^`/, "").replace(/`$/, "").toLowerCase())
    .filter((part) => part !== "");
}

/** Where the letters of a part stand in a text, in their order but not side by side. */
export function getFuzzyMatchIndices(part: string, text?: string): number[] | undefined {
  if (!text) return undefined;
  const letters = [...text.toLowerCase()];
  const indices: number[] = [];
  for (const letter of part) {
    const index = letters.indexOf(letter, (indices.at(-1) ?? -1) + 1);
    if (index < 0) return undefined;
    indices.push(index);
  }
  return indices;
}

/** Reduces the tree to what the parts find, and the way there. */
export function searchEntries(
  entries: readonly CdmEntry[],
  parts: readonly string[],
  context: SearchContext = {},
): FoundEntry[] {
  return entries.flatMap((entry) => {
    const inner = contextBelow(entry, context);
    const children = searchEntries(searchedBelow(entry), parts, inner);
    const isFound = matches(entry, parts, context);
    if (!isFound && children.length === 0) return [];
    const isLeaf = children.length === 0 && (entry.state.isLeaf || !isFound);
    return [
      { entry, marks: marksOf(entry, parts, context), children: isLeaf ? undefined : children },
    ];
  });
}

/** Each table has folders of the same names: only those that somebody has opened are worth a look. */
function searchedBelow(entry: CdmEntry): readonly CdmEntry[] {
  const { state, type } = entry;
  if (state.isLeaf || (type === CdmEntityType.Table && !state.expandedOnce)) return [];
  return entry.getChildren?.() ?? [];
}

function contextBelow({ caption, type }: CdmEntry, context: SearchContext): SearchContext {
  return {
    schema: type === CdmEntityType.Schema ? caption : context.schema,
    table: withMembers.has(type) ? caption : context.table,
  };
}

const withMembers: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.Table,
  CdmEntityType.View,
  CdmEntityType.Jdv,
]);

const folders: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.ConnectionGroup,
  CdmEntityType.SchemaGroup,
  CdmEntityType.TableGroup,
  CdmEntityType.KaloRouterGroup,
  CdmEntityType.KaloAuthAppGroup,
]);

const fits = (part: string, text?: string) => getFuzzyMatchIndices(part, text) !== undefined;

function matches(
  { caption, type }: CdmEntry,
  parts: readonly string[],
  { schema, table }: SearchContext,
): boolean {
  const [first, second, third] = parts;
  if (parts.length === 1) return fits(first, caption);
  if (folders.has(type)) return false;
  if (parts.length === 2) return fits(first, table ?? schema) && fits(second, caption);
  return parts.length === 3 && fits(first, schema) && fits(second, table) && fits(third, caption);
}

/** Entries on the way are marked as well, by the part that stands for their level. */
function marksOf(
  { caption, type }: CdmEntry,
  parts: readonly string[],
  { schema, table }: SearchContext,
): number[] | undefined {
  const [first, second, third] = parts;
  const mark = (part: string) => getFuzzyMatchIndices(part, caption);
  if (parts.length === 0 || parts.length > 3) return undefined;
  if (parts.length === 1 || type === CdmEntityType.Schema) return mark(first);
  if (withMembers.has(type)) {
    const inSchema = fits(first, schema) ? mark(second) : undefined;
    return inSchema ?? (parts.length === 2 ? mark(first) : undefined);
  }
  if (table !== undefined) {
    if (parts.length === 2) return fits(first, table) ? mark(second) : undefined;
    return fits(first, schema) && fits(second, table) ? mark(third) : undefined;
  }
  return parts.length === 2 && fits(first, schema) ? mark(second) : undefined;
}
