import { quotedName } from "../../../../../../protocol/quoted-names";
import type { Privilege } from "../reading/accounts";
import { sameName } from "../types/names";

/** A privilege as grants keep it: "SELECT", or "SELECT (`id`, `name`)" for single columns. */
export const privilegeText = ({ columns, name }: Privilege): string =>
  columns.length > 0 ? `${name} (${columns.map(quotedName).join(", ")})` : name;

export function privilegeIn(text: string): Privilege {
  const [, name = text, list = ""] = /^([^(]*) \((.*)\)$/s.exec(text) ?? [];
  const quoted = [...list.matchAll(/`((?:[^`]|``)*)`/g)];
  // Accounts from before have the names without quotes.
  const columns = list.startsWith("`")
    ? quoted.map(([, column]) => column.replaceAll("``", "`"))
    : list.split(", ").filter(Boolean);
  return { name, columns };
}

const isAmong = (columns: string[], column: string) => columns.some((one) => sameName(one, column));

/** Both lists together, with each privilege once and its columns in one place. */
export function withPrivileges(held: string[], added: string[]): string[] {
  const all: Privilege[] = [];
  for (const { columns, name } of [...held, ...added].map(privilegeIn)) {
    const isWhole = columns.length === 0;
    const known = all.find((one) => one.name === name && (one.columns.length === 0) === isWhole);
    if (known) known.columns.push(...columns.filter((one) => !isAmong(known.columns, one)));
    else all.push({ name, columns });
  }
  return all.map(privilegeText);
}

/** What is left of a list. A privilege that goes for a whole table goes for its columns, too. */
export function withoutPrivileges(held: string[], gone: string[]): string[] {
  const losses = gone.map(privilegeIn);
  return held.flatMap((text) => {
    const { columns, name } = privilegeIn(text);
    const lost = losses.filter((one) => one.name === name);
    if (lost.some((one) => one.columns.length === 0)) return [];
    if (columns.length === 0) return text;
    const kept = columns.filter((column) => !lost.some((one) => isAmong(one.columns, column)));
    return kept.length > 0 ? privilegeText({ name, columns: kept }) : [];
  });
}
