import { isRecord } from "../../arguments";
import type { Document } from "./mapping-model";
import type { Random } from "./random";
import type { Mapping } from "./random-mapping";
import { holdsUsers, isPlain, type RandomTables, type Rows } from "./random-tables";

export const idOf = ({ fields }: Mapping) => fields.find(({ column }) => column === "id")?.name;

/** What visitors ask and send: much of it is right, and some asks for what is left out, or for others' rows. */
export class RandomRequests {
  constructor(
    private readonly random: Random,
    private readonly tables: RandomTables,
  ) {}

  /** One or two conditions, and whether the mapping offers them. */
  filter(mapping: Mapping, rows: Rows): [filter: Document, isOffered: boolean] {
    const [first, isFirstOffered] = this.condition(mapping, rows);
    if (this.random.once(2)) return [first, isFirstOffered];
    const [second, isSecondOffered] = this.condition(mapping, rows);
    const filter = { [this.random.pick(["$and", "$or"])]: [first, second] };
    return [filter, isFirstOffered && isSecondOffered];
  }

  private condition(mapping: Mapping, rows: Rows): [filter: Document, isOffered: boolean] {
    const { random, tables } = this;
    const { fields, references, table } = mapping;
    if (references.length > 0 && random.once(2)) {
      const { mapping: other, name, way } = random.pick(references);
      const [inner, isOffered] = this.condition(other, rows);
      return [way === "merged" ? inner : { [name]: inner }, isOffered];
    }
    const shown = table.columns.filter(({ name }) => fields.some(({ column }) => column === name));
    const column = random.pick(random.once(4) || shown.length === 0 ? table.columns : shown);
    const field = fields.find((one) => one.column === column.name);
    const held = rows[table.name].flatMap((row) => row[column.name] ?? []);
    const value = held.length > 0 ? random.pick(held) : tables.newValue(column);
    const digit = String(value).slice(-1);
    const operators = [
      ...[value, { $eq: value }, { $ne: value }, { $null: random.once(2) }],
      ...[{ $gt: value }, { $lte: value }, { $like: `%${digit}%` }, { $ninstr: digit }],
    ];
    const wanted = random.pick(holdsUsers(column) ? operators.slice(0, 4) : operators);
    return [{ [field?.name ?? column.name]: wanted }, field?.canFilter ?? false];
  }

  /** Changes one value of a document that somebody has read. */
  edit(mapping: Mapping, document: Document): Edit | undefined {
    const { random, tables } = this;
    const { allows, fields, references, table } = mapping;
    const mayUpdate = allows.includes("UPDATE");
    const inner = random.pick([undefined, ...references]);
    if (inner) {
      const place = inner.way === "merged" ? document : document[inner.name];
      const [row] = random.shuffled([place].flat());
      const edit = isRecord(row) && this.edit(inner.mapping, row);
      if (!edit) return undefined;
      const isKnown = !inner.isList || idOf(inner.mapping) !== undefined;
      return { ...edit, isAllowed: edit.isAllowed && mayUpdate && isKnown };
    }
    const places = fields.flatMap(({ column, name }) =>
      table.columns
        .filter((one) => one.name === column && isPlain(one) && (document[name] ?? null) !== null)
        .map((one) => ({ name, one })),
    );
    if (places.length === 0) return undefined;
    const { name, one } = random.pick(places);
    const from = document[name];
    document[name] = tables.newValue(one);
    return { isAllowed: mayUpdate, from, to: document[name] };
  }

  /** Puts into a document what it has no field for, and rows that others have. */
  spoil(mapping: Mapping, document: Document, rows: Rows): Document {
    const { random, tables } = this;
    const { fields, references, table } = mapping;
    const column = random.pick(table.columns);
    const name = fields.find((one) => one.column === column.name)?.name ?? column.name;
    const held = rows[table.name].map((row) => row[column.name]);
    if (random.once(2)) document[name] = random.pick([...held, tables.newValue(column)]);
    for (const { isList, mapping: other, name: place, way } of random.some(references)) {
      if (way === "merged") {
        this.spoil(other, document, rows);
        continue;
      }
      const id = idOf(other);
      const known = rows[other.table.name].map((row) => row.id);
      const row = this.spoil(other, id ? { [id]: random.pick([...known, 99]) } : {}, rows);
      const former = document[place];
      if (isList) document[place] = random.some([...[former ?? []].flat(), row]);
      else document[place] = random.pick([row, null, { ...(former as object), ...row }]);
    }
    return document;
  }
}

interface Edit {
  isAllowed: boolean;
  from: unknown;
  to: unknown;
}
