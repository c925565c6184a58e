import type { PlanStep } from "../engines/engine";

/** How a step of SQLite's plan comes to the rows of a table. */
export interface Access {
  table: string;
  /** In the words of the Ostra dialect: "ALL", "index", "range", "ref", "eq_ref". */
  type: string;
  key?: string;
  condition?: string;
}

export function accessOf(detail: string): Access | undefined {
  const match = /^(SCAN|SEARCH) (\S+)(?: USING (.*?))?(?: LEFT-JOIN)?$/.exec(detail);
  if (!match || match[2] === "CONSTANT") return undefined;
  const [, word, table, using = ""] = match;
  const key = /INDEX ([^\s(]+)/.exec(using)?.[1].replace(/^.*\./, "");
  const condition = /\((.*)\)$/.exec(using)?.[1];
  const isPrimary = /PRIMARY KEY/.test(using);
  const equals = condition !== undefined && !/[<>]/.test(condition.replaceAll("<expr>", ""));
  const type =
    word === "SCAN" ? (key ? "index" : "ALL") : !equals ? "range" : isPrimary ? "eq_ref" : "ref";
  // Other keys are made with names of their own.
  const isOwnKey = isPrimary || /autoindex/.test(key ?? "");
  return { table, type, key: isOwnKey ? "PRIMARY" : key, condition };
}

const titles: Record<string, string> = {
  ALL: "Table scan",
  index: "Index scan",
  range: "Index range scan",
  ref: "Index look-up",
  eq_ref: "Single row look-up",
};

/** A line of SQLite's plan in words. */
export function describeStep(detail: string): Omit<PlanStep, "inputs"> {
  const access = accessOf(detail);
  if (!access) {
    const named = /^(MATERIALIZE|CO-ROUTINE) (.*)$/.exec(detail);
    const title = (named?.[1] ?? detail).toLowerCase();
    return { title: title[0].toUpperCase() + title.slice(1), subject: named?.[2], details: [] };
  }
  const { table, type, key, condition } = access;
  const details = [key && `Key: ${key}`, condition && `Condition: ${condition}`];
  return {
    title: titles[type],
    subject: table,
    table,
    access: type,
    key,
    details: details.filter((line) => line !== undefined),
    expensive: type === "ALL" || undefined,
  };
}
