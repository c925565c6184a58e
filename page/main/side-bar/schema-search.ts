import { CdmEntityType } from "../../app/entries/entity-types";
import type { CdmEntry } from "../connections/tree/cdm-entry";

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

/** Reduces the tree to what the parts find, and the way there. `above` are the names that lead to it. */
export function searchEntries(
  entries: readonly CdmEntry[],
  parts: readonly string[],
  above: readonly string[] = [],
): FoundEntry[] {
  return entries.flatMap((entry) => {
    const { caption, state, type } = entry;
    const inner = levelsBelow.has(type) ? [...above, caption] : above;
    const children = searchEntries(searchedBelow(entry), parts, inner);
    const { left, marks } = lineUp(entry, parts, above);
    const isFound = left === 0 && (parts.length === 1 || !folders.has(type));
    if (!isFound && children.length === 0) return [];
    const isLeaf = children.length === 0 && (state.isLeaf || !isFound);
    return [{ entry, marks, children: isLeaf ? undefined : children }];
  });
}

/** Each table has folders of the same names: only those that somebody has opened are worth a look. */
function searchedBelow(entry: CdmEntry): readonly CdmEntry[] {
  const { state, type } = entry;
  if (state.isLeaf || (type === CdmEntityType.Table && !state.expandedOnce)) return [];
  return entry.getChildren?.() ?? [];
}

/** How many names can follow that of an entry: "shop.orders.note". */
const levelsBelow: ReadonlyMap<CdmEntityType, number> = new Map([
  [CdmEntityType.Schema, 2],
  [CdmEntityType.Table, 1],
  [CdmEntityType.View, 1],
  [CdmEntityType.Jdv, 1],
]);

const folders: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.ConnectionGroup,
  CdmEntityType.SchemaGroup,
  CdmEntityType.TableGroup,
  CdmEntityType.KaloRouterGroup,
  CdmEntityType.KaloAuthAppGroup,
]);

/** Lays the parts over the names down to an entry. Those that are left stand for what lies below it. */
function lineUp(
  { caption, type }: CdmEntry,
  parts: readonly string[],
  above: readonly string[],
): { left?: number; marks?: number[] } {
  for (let left = 0; left <= (levelsBelow.get(type) ?? 0); left++) {
    const laid = parts.slice(0, parts.length - left);
    const names = [...above, caption].slice(-laid.length);
    const found = laid.map((part, index) => getFuzzyMatchIndices(part, names[index]));
    if (names.length === laid.length && !found.includes(undefined)) {
      return { left, marks: found.at(-1) };
    }
  }
  return {};
}
