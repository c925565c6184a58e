import { CommonDialogValueOption } from "../../base";
import type {
  DialogSection,
  DialogValue,
  DialogValues,
  RelationEntry,
  RelationValue,
} from "./dialog-values";

/** Sections that share a place in the form: one alone, or the pages of a tab view. */
export interface SectionGroup {
  pages: Array<{ key: string; section: DialogSection }>;
  /** "page" and the position of the page to show. */
  activePage: string;
}

/** A value with its key. */
export type KeyedValue = [key: string, value: DialogValue];

/** Values that share a cell. */
export type ValueRun = KeyedValue[];

/** What a section shows: cells, of which some can be folded away together. */
export type SectionPart =
  { run: ValueRun } | { key: string; caption: string; expanded: boolean; runs: ValueRun[] };

/** The sections to show, put together by their group names. */
export function groupSections(
  { sections }: DialogValues,
  activeContexts: ReadonlySet<string>,
): SectionGroup[] {
  const groups: SectionGroup[] = [];
  let openGroup: string | undefined;
  for (const [key, section] of sections) {
    if (!(section.contexts ?? []).every((context) => activeContexts.has(context))) continue;

    const joined = section.groupName && section.groupName === openGroup;
    const group = joined ? groups[groups.length - 1] : { pages: [], activePage: "page0" };
    if (!joined) {
      groups.push(group);
    }
    group.pages.push({ key, section });
    if (section.active) {
      group.activePage = `page${group.pages.length - 1}`;
    }
    openGroup = section.groupName;
  }

  return groups;
}

export function sectionParts(section: DialogSection): SectionPart[] {
  const parts: SectionPart[] = [];
  let openRuns: ValueRun[] | undefined;
  for (const run of valueRuns(section)) {
    const [key, first] = run[0];
    if (run.length === 1 && first.type === "separator" && first.collapsible) {
      openRuns = [];
      const { caption = "", expanded = false } = first;
      parts.push({ key, caption, expanded, runs: openRuns });
    } else if (openRuns) {
      openRuns.push(run);
    } else {
      parts.push({ run });
    }
  }

  return parts;
}

/** Cuts the values of a section into the runs that share a cell. */
function valueRuns(section: DialogSection): ValueRun[] {
  const runs: ValueRun[] = [];
  let isOpen = false;
  for (const keyed of Object.entries(section.values)) {
    const isGrouped = hasOption(keyed[1], CommonDialogValueOption.Grouped);
    if (isOpen && isGrouped && !hasOption(keyed[1], CommonDialogValueOption.NewGroup)) {
      runs[runs.length - 1].push(keyed);
    } else {
      runs.push([keyed]);
      isOpen = isGrouped;
    }
  }

  return runs;
}

export interface CellLayout {
  columnSpan: number;
  rowSpan?: number;
  title?: string;
  /** Whose title it is. */
  first: KeyedValue;
  /** The values that get an editor. */
  editors: KeyedValue[];
}

/** How a run fills its cell. Nothing if all of its values are hidden. */
export function cellLayout(run: ValueRun): CellLayout | undefined {
  const shown = run.filter(([, value]) => !hasOption(value, CommonDialogValueOption.Hidden));
  if (shown.length === 0) return undefined;

  const spans = shown.flatMap(([, value]) => value.horizontalSpan ?? []);
  const columnSpan = spans.length > 0 ? Math.max(1, Math.round(Math.max(...spans))) : 4;
  const rowSpan = Math.max(0, ...shown.map(([, value]) => value.verticalSpan ?? 0));

  const [, first] = shown[0];
  let title: string | undefined;
  let editors = shown;
  if (shown.length === 1) {
    title = first.type === "boolean" || first.type === "description" ? undefined : first.caption;
  } else if (first.type === "description" && (first.caption || first.value === undefined)) {
    title = first.caption;
    editors = shown.slice(1);
  }

  return {
    columnSpan,
    rowSpan: rowSpan || undefined,
    title: title?.trim() || undefined,
    first: shown[0],
    editors,
  };
}

/** Which values of a section edit a field of a relation's active entry, by their keys. */
export type FieldLinks = Map<string, { id: string; value: unknown }>;

export function fieldLinks(section: DialogSection): FieldLinks {
  const links: FieldLinks = new Map();
  for (const [key, value] of Object.entries(section.values)) {
    const entry = value.type === "relation" ? activeEntry(value) : undefined;
    if (value.type === "relation" && entry) {
      for (const [field, target] of Object.entries(value.relations ?? {})) {
        links.set(target, { id: `${key}.${field}`, value: entry[field] });
      }
    }
  }

  return links;
}

export function activeEntry(relation: RelationValue): RelationEntry | undefined {
  const { active, value = [] } = relation;

  return active === undefined
    ? value[0]
    : value.find((entry) => String(entryId(relation, entry)) === String(active));
}

export function entryId(relation: RelationValue, entry: RelationEntry): string | number {
  return entry[relation.listItemId ?? "id"] as string | number;
}

/** Stores an edit and answers whose value it was. */
export function storeValue(
  section: DialogSection,
  key: string,
  newValue: unknown,
): DialogValue | undefined {
  const dot = key.indexOf(".");
  const value = section.values[dot < 0 ? key : key.slice(0, dot)];
  if (!value) return undefined;

  if (dot < 0) {
    value.value = newValue as never;
    return value;
  }

  const entry = value.type === "relation" ? activeEntry(value) : undefined;
  if (!entry) return undefined;
  entry[key.slice(dot + 1)] = newValue;

  return value;
}

export function hasOption(value: DialogValue, option: CommonDialogValueOption): boolean {
  return value.options?.includes(option) ?? false;
}
