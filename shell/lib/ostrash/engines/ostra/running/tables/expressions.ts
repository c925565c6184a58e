import { quotedName } from "../../../../../../../protocol/quoted-names";
import { serverError } from "../../errors";
import type { Surroundings } from "../../pieces/translation";
import { readExpression } from "../../reading/expressions";
import { type Edit, edited } from "../../reading/rewritten";
import type { Expression } from "../../reading/syntax";
import { children } from "../../translating/expression-tree";
import type { StoredText, TableDefinition } from "../../types/definitions";
import { nameKey, sameName } from "../../types/names";

/** The parts of a table's definition that hold expressions, and what errors call them. */
export function* expressionsOf({
  checks,
  columns,
  keys,
}: TableDefinition): Generator<{ owner: string; part: { expression?: StoredText } }> {
  for (const { default: given, generated, name } of columns) {
    if (generated) yield { owner: `generated column ${name}`, part: generated };
    if (given?.kind === "expression") yield { owner: `default of ${name}`, part: given };
  }
  for (const check of checks) yield { owner: `check constraint ${check.name}`, part: check };
  for (const { name, parts } of keys) {
    for (const part of parts) if (part.expression) yield { owner: `key ${name}`, part };
  }
}

/**
 * Sees to it that all expressions name columns that are there, and these alone: the table can get another
 * name. Those written before it was altered follow their columns to the new names.
 */
export function followColumns(
  parse: Surroundings["parse"],
  definition: TableDefinition,
  formerNames = new Map<string, string>(),
  former: ReadonlySet<unknown> = new Set(),
): void {
  const now = new Map(definition.columns.map((column) => [nameKey(column.name), column]));
  const since = new Map(
    [...formerNames].map(([name, before]) => [nameKey(before), now.get(nameKey(name))]),
  );
  for (const { owner, part } of expressionsOf(definition)) {
    const text = part.expression!;
    const names = former.has(text) ? since : now;
    const renamings = (node: Expression): Edit[] => {
      if (node.kind !== "column") return children(node).flatMap(renamings);
      const [name, table = definition.name] = node.path.toReversed();
      const found = sameName(table, definition.name) && names.get(nameKey(name));
      if (!found) throw serverError("unknownColumn", node.path.join("."), owner);
      // These get their values behind all defaults.
      const late = found.generated ? "generated" : found.autoIncrement && "AUTO_INCREMENT";
      if (late && "kind" in part) {
        throw serverError("notSupported", `the ${late} column ${found.name} in the ${owner}`);
      }
      const isCalledSo = node.path.length === 1 && sameName(found.name, name);
      const edit = { start: node.nameStart!, end: node.nameEnd!, text: quotedName(found.name) };
      return isCalledSo ? [] : [edit];
    };
    const edits = renamings(parse(text, readExpression));
    if (edits.length > 0) part.expression = { ...text, text: edited(text.text, edits) };
  }
}
