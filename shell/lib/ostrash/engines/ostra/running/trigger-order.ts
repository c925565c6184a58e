import type { ProgramStatement } from "../reading/programs";
import type { Statement } from "../reading/statement";
import type { ObjectName } from "../reading/syntax";
import { newColumn } from "../translating/new-rows";
import { nameKey } from "../translating/scope";

/** A part of a trigger, with the tables, user variables and columns of the new row that it uses. */
interface Step {
  /** It is worked out with the new row, before SQLite runs the trigger's other steps. */
  isOfRow: boolean;
  reads: string[];
  writes: string[];
}

interface Body {
  node: ProgramStatement;
  /** It sets columns of the new row. */
  changesRow: boolean;
}

/** Whether BEFORE triggers, the oldest first, do the same if all that makes the new row comes first. */
export function canBeginWithRow(bodies: Body[], event: string): boolean {
  const steps = bodies.flatMap((body) => stepsOf(body, event));
  const meet = (some: string[], others: string[]) => some.some((one) => others.includes(one));
  return !steps.some(
    (late, index) =>
      late.isOfRow &&
      steps
        .slice(0, index)
        .some(
          (early) =>
            !early.isOfRow && (meet(early.writes, late.reads) || meet(early.reads, late.writes)),
        ),
  );
}

function stepsOf({ node, changesRow }: Body, event: string): Step[] {
  const all = (body: ProgramStatement[]) =>
    body.flatMap((one) => stepsOf({ node: one, changesRow }, event));
  if (node.kind === "block") return all(node.body);
  if (node.kind === "signal") return [{ isOfRow: changesRow, ...usedIn(node.items) }];
  if (node.kind === "if") {
    const steps = all([...node.branches.flatMap(({ body }) => body), ...node.otherwise]);
    const conditions = usedIn(node.branches.map(({ when }) => when));
    const places = new Set(steps.map(({ isOfRow }) => isOfRow));
    return [...[...places].map((isOfRow) => ({ isOfRow, ...conditions })), ...steps];
  }
  if (node.kind !== "statement") return [];
  const { statement } = node;
  if (statement.kind !== "set") {
    const { reads, writes } = usedIn(statement);
    const target = writtenBy(statement);
    return [
      { isOfRow: false, reads, writes: [...writes, ...(target ? [nameKey(target.name)] : reads)] },
    ];
  }
  return statement.items.map((item) => {
    const { reads, writes } = usedIn(item);
    const set = newColumn(item).map(({ name }) => nameKey(`new.${name}`));
    if (item.kind === "variable") set.push(nameKey(`@${item.name}`));
    const isOfRow = changesRow && (item.kind === "name" || event === "INSERT");
    return { isOfRow, reads, writes: [...writes, ...set] };
  });
}

function usedIn(node: unknown): Pick<Step, "reads" | "writes"> {
  if (node === null || typeof node !== "object" || ArrayBuffer.isView(node)) {
    return { reads: [], writes: [] };
  }
  const parts = Object.values(node).map(usedIn);
  const reads = parts.flatMap((part) => part.reads);
  const writes = parts.flatMap((part) => part.writes);
  const { kind, name, path } = node as { kind?: string; name: string; path: string[] };
  if (kind === "column") reads.push(nameKey(path.join(".")));
  if (kind === "table") reads.push(nameKey(name));
  if (kind === "variable") reads.push(nameKey(`@${name}`));
  if (kind === "assign") writes.push(nameKey(`@${name}`));
  return { reads, writes };
}

/** The table that a statement writes to, if there is a single one. */
export function writtenBy(statement: Statement): ObjectName | undefined {
  if (statement.kind === "insert") return statement.table;
  const isChange = statement.kind === "update" || statement.kind === "delete";
  return isChange && statement.source.kind === "table" ? statement.source : undefined;
}
