import { isRecord } from "../../arguments";
import { allMappings, type Mapping } from "./random-mapping";
import type { Row, Rows } from "./random-tables";

/** What a mapping lets somebody see and change, worked out on plain rows. Nothing here comes from the service. */

export type Document = Record<string, unknown>;

const isOwn = ({ owner }: Mapping, row: Row, userId?: string) => !owner || row[owner] === userId;

export function documents(
  mapping: Mapping,
  rows: Rows,
  userId?: string,
  isWanted: (row: Row) => boolean = () => true,
): Document[] {
  const { fields, references, table } = mapping;
  const own = rows[table.name].filter((row) => isWanted(row) && isOwn(mapping, row, userId));
  return own.map((row) => {
    const document = Object.fromEntries(fields.map(({ column, name }) => [name, row[column]]));
    for (const { from, isList, mapping: other, name, to, way } of references) {
      const isNamed = (one: Row) => row[from] !== null && one[to] === row[from];
      const found = documents(other, rows, userId, isNamed);
      if (way === "merged") Object.assign(document, found[0] ?? nothing(other));
      else if (way === "nested") document[name] = isList ? found : (found[0] ?? null);
      else document[name] = found.map((one) => Object.values(one)[0]);
    }
    return document;
  });
}

/** The fields of merged rows where there are none. */
const nothing = ({ fields, references }: Mapping): Document =>
  Object.assign(
    Object.fromEntries(fields.map(({ name }) => [name, null])),
    ...references.map(({ mapping, name, way }) =>
      way === "merged" ? nothing(mapping) : { [name]: null },
    ),
  );

/** Whether all is still there that a mapping names. */
export const isWhole = (mapping: Mapping): boolean =>
  allMappings(mapping).every(({ fields, owner, references, table }) => {
    const has = ({ columns }: Mapping["table"], name?: string) =>
      name === undefined || columns.some((one) => one.name === name);
    return (
      has(table, owner) &&
      fields.every(({ column }) => has(table, column)) &&
      references.every(
        ({ from, mapping: { table: other }, to }) => has(table, from) && has(other, to),
      )
    );
  });

/** Whether a filter asks for a document, which it knows as its reader sees it. */
export const matches = (document: Document, filter: Document): boolean =>
  Object.entries(filter).every(([name, wanted]) => {
    if (name === "$orderby") return true;
    if (name === "$and") return (wanted as Document[]).every((one) => matches(document, one));
    if (name === "$or") return (wanted as Document[]).some((one) => matches(document, one));
    const isCondition = !isRecord(wanted) || Object.keys(wanted)[0].startsWith("$");
    if (isCondition) return fits(document[name], wanted);
    return [document[name]].flat().some((one) => {
      if (isRecord(one)) return matches(one, wanted);
      // One value stands for each row.
      return Array.isArray(document[name]) && fits(one, Object.values(wanted)[0]);
    });
  });

type Value = number | string;

function fits(held: unknown, wanted: unknown): boolean {
  const [[operator, operand]] = Object.entries(isRecord(wanted) ? wanted : { $eq: wanted });
  if (operator === "$null") return (held === null) === operand;
  if (held === null) return false;
  const [value, other] = [held as Value, operand as Value];
  const digits = String(operand).replaceAll("%", "");
  const answers: Record<string, () => boolean> = {
    $eq: () => value === other,
    $ne: () => value !== other,
    $gt: () => value > other,
    $lte: () => value <= other,
    $like: () => String(value).includes(digits),
    $ninstr: () => !String(value).includes(digits),
  };
  return answers[operator]();
}

/** What a request has changed in the tables beyond what the mapping lets this user change. */
export function trespasses(mapping: Mapping, before: Rows, after: Rows, userId?: string): string[] {
  const places = allMappings(mapping);
  const links = places.flatMap(({ references }) => references);
  return Object.keys(before).flatMap((table) => {
    const here = places.filter((one) => one.table.name === table);
    const allow = (tag: string, row: Row) =>
      here.filter((one) => one.allows.includes(tag) && isOwn(one, row, userId));
    const known = new Map(before[table].map((row) => [row.id, row]));
    const problems = after[table].flatMap((row) => {
      const former = known.get(row.id);
      known.delete(row.id);
      if (!former) return allow("INSERT", row).length > 0 ? [] : [`${table}: new ${row.id}`];
      const changed = Object.keys(row).filter((name) => row[name] !== former[name]);
      const mayChange = allow("UPDATE", former).flatMap((one) => [
        ...one.fields.flatMap(({ column }) => (column === one.owner ? [] : [column])),
        ...one.references.map(({ from }) => from),
        ...links.filter(({ mapping: other }) => other === one).map(({ to }) => to),
      ]);
      const wrong = changed.filter((name) => name === "id" || !mayChange.includes(name));
      return wrong.map((name) => `${table}: ${name} of ${row.id}`);
    });
    const gone = [...known.values()].filter((row) => allow("DELETE", row).length === 0);
    return [...problems, ...gone.map(({ id }) => `${table}: without ${id}`)];
  });
}

/** Values that have changed, before and after. Rows that are new or gone count as one value. */
export const differences = (before: Rows, after: Rows): Array<[before: unknown, after: unknown]> =>
  Object.keys(before).flatMap((table) => {
    const [former, later] = [before, after].map(
      (all) => new Map(all[table].map((row) => [row.id, row])),
    );
    return [...new Set([...former.keys(), ...later.keys()])].flatMap(
      (id): Array<[unknown, unknown]> => {
        const [one, other] = [former.get(id), later.get(id)];
        if (!one || !other) return [[one, other]];
        return Object.keys(one).flatMap((name) =>
          one[name] === other[name] ? [] : [[one[name], other[name]]],
        );
      },
    );
  });
