import { serverError } from "../../errors";
import { ignoresCase } from "../../pieces/comparisons";
import type { Surroundings } from "../../pieces/translation";
import type { Alteration, CreateTable, TableElements, TableOptions } from "../../reading/tables";
import { tableEngines } from "../../system/server-parts";
import { characterSets, charsetOfCollation } from "../../types/character-sets";
import { type ColumnType, familyOf, isTextual } from "../../types/column-type";
import type {
  ColumnDefinition,
  ForeignKey,
  KeyDefinition,
  SchemaOptions,
  TableDefinition,
} from "../../types/definitions";
import { sameName } from "../../types/names";
import { storedValue } from "../../types/store";
import { utcText } from "../../types/temporal";
import { expressionsOf, followColumns } from "./expressions";

/** Works out a new table's definition from its statement. */
export function newTable(node: CreateTable, schema: SchemaOptions): TableDefinition {
  const definition: TableDefinition = {
    name: node.table.name,
    temporary: node.temporary || undefined,
    columns: [],
    keys: [],
    foreignKeys: [],
    checks: [],
    engine: "Korbe",
    charset: schema.charset,
    collation: schema.collation,
    comment: "",
    options: [],
    partitions: node.partitions,
    createdAt: utcText(),
  };
  applyOptions(definition, node.options);
  addElements(definition, node);
  complete(definition);
  return definition;
}

export function checkedCharset(
  charset: string,
  collation?: string,
): Pick<SchemaOptions, "charset" | "collation"> {
  const known = characterSets[charset];
  if (!known) throw serverError("unknownCharacterSet", charset);
  if (
    collation !== undefined &&
    charsetOfCollation(collation) !== charset.replace(/^utf8$/, "utf8mb3")
  ) {
    throw serverError("unknownCollation", collation);
  }
  return { charset: charset.replace(/^utf8$/, "utf8mb3"), collation: collation ?? known.collation };
}

function applyOptions(definition: TableDefinition, options: TableOptions): void {
  if (options.engine !== undefined) {
    const engine = tableEngines.find((name) => sameName(name, options.engine!));
    if (!engine) throw serverError("unknownStorageEngine", options.engine);
    definition.engine = engine;
  }
  if (options.charset !== undefined || options.collation !== undefined) {
    const charset = options.charset ?? charsetOfCollation(options.collation!);
    Object.assign(definition, checkedCharset(charset, options.collation));
  }
  definition.comment = options.comment ?? definition.comment;
  for (const option of options.others) {
    const name = `${option.split("=")[0]}=`;
    definition.options = [...definition.options.filter((one) => !one.startsWith(name)), option];
  }
}

function addElements(definition: TableDefinition, elements: TableElements): void {
  for (const { position, ...column } of elements.columns) {
    if (definition.columns.some((one) => sameName(one.name, column.name))) {
      throw serverError("duplicateColumn", column.name);
    }
    insertColumn(definition, finished(definition, column), position);
  }
  definition.checks.push(...elements.checks.map((check) => ({ ...check })));
  definition.keys.push(...elements.keys.map((key) => ({ ...key })));
  definition.foreignKeys.push(...elements.foreignKeys.map((key) => ({ ...key })));
}

function insertColumn(
  definition: TableDefinition,
  column: ColumnDefinition,
  position: TableElements["columns"][number]["position"],
): void {
  const after = typeof position === "object" ? position.after : undefined;
  const index =
    after === undefined ? -1 : definition.columns.findIndex((one) => sameName(one.name, after));
  if (after !== undefined && index < 0) throw serverError("unknownColumn", after, definition.name);
  const place =
    position === "first" ? 0 : after === undefined ? definition.columns.length : index + 1;
  definition.columns.splice(place, 0, column);
}

/** Gives a column what its table decides for it. */
function finished(definition: TableDefinition, column: ColumnDefinition): ColumnDefinition {
  const type: ColumnType = { ...column.type };
  if (isTextual(type)) {
    const { charset, collation } = type;
    if (charset !== undefined || collation !== undefined) {
      Object.assign(type, checkedCharset(charset ?? charsetOfCollation(collation!), collation));
    } else {
      type.charset = definition.charset;
      type.collation = definition.collation;
    }
  }
  if (type.name === "varchar" && type.length === undefined) {
    throw serverError("unknownFailure", `Column '${column.name}' needs a length`);
  }
  const longest = type.name === "char" ? 255 : longestText(type);
  if ((type.name === "char" || type.name === "varchar") && (type.length ?? 0) > longest) {
    throw serverError("tooLongColumn", column.name, longest);
  }
  checkType(column.name, type);
  return { ...column, type, default: checkedDefault({ ...column, type }) };
}

/** Refuses sizes that no value of the type can have, and values that an enum names twice. */
function checkType(column: string, type: ColumnType): void {
  const { length = 0, scale = 0, values = [], name } = type;
  const family = familyOf(type);
  if (family === "decimal") {
    if (length > 65) throw serverError("tooPrecise", length, column, 65);
    if (scale > 30) throw serverError("tooManyFractions", scale, column, 30);
    if (scale > (type.length ?? 10)) throw serverError("moreFractionsThanDigits", column);
  }
  if (["datetime", "time"].includes(family) && length > 6) {
    throw serverError("tooPrecise", length, column, 6);
  }
  if (family === "bit" && length > 64) throw serverError("tooWide", column, 64);
  const texts = values.map((value) => (ignoresCase(type) ? value.toLowerCase() : value));
  const twice = texts.findIndex((text, index) => texts.indexOf(text) !== index);
  if (twice >= 0) throw serverError("valueTwice", column, values[twice], name.toUpperCase());
}

/** A row holds 65535 bytes, and a text must fit whatever its characters are. */
function longestText({ charset }: ColumnType): number {
  return Math.floor(65_535 / (characterSets[charset ?? ""]?.length ?? 1));
}

function checkedDefault(column: ColumnDefinition): ColumnDefinition["default"] {
  const { default: given, type, nullable, name } = column;
  if (given?.kind !== "value") return given;
  const isLarge = /text|blob/.test(type.name) || ["json", "spatial"].includes(familyOf(type));
  if (isLarge && given.value !== null) throw serverError("noLiteralDefault", name);
  const isBits = type.name === "bit" && given.value !== null;
  try {
    const value = isBits ? BigInt(given.value!) : given.value;
    storedValue(value, { type, nullable, column: name, strict: true }, 1);
    return isBits ? { kind: "bits", value: value!.toString(2) } : given;
  } catch {
    throw serverError("invalidDefault", name);
  }
}

/** Names what has no name, and checks that everything fits together. */
function complete(definition: TableDefinition): void {
  const { keys, columns } = definition;
  if (columns.length === 0) throw serverError("tableWithoutColumns");
  if (keys.filter((key) => key.name === "PRIMARY").length > 1) {
    throw serverError("multiplePrimaryKeys");
  }
  nameAll(definition.foreignKeys, `${definition.name}_fk_`);
  for (const key of definition.foreignKeys) {
    key.referencedColumns = key.referencedColumns.length > 0 ? key.referencedColumns : key.columns;
    addKeyFor(keys, key);
  }
  for (const key of keys) {
    key.name ||= freeName(keys, key.parts[0].column ?? "functional_index");
    for (const part of key.parts.filter((one) => one.column !== undefined)) {
      const column = columns.find((one) => sameName(one.name, part.column!));
      if (!column) throw serverError("keyColumnMissing", part.column!);
      part.column = column.name;
      column.nullable = column.nullable && key.name !== "PRIMARY";
    }
  }
  nameAll(definition.checks, `${definition.name}_chk_`);
  const twice = twiceIn(keys) ?? twiceIn(definition.foreignKeys);
  if (twice !== undefined) throw serverError("duplicateKeyName", twice);
  const check = twiceIn(definition.checks);
  if (check !== undefined) throw serverError("duplicateCheck", check);
  // The primary key comes first, then the unique ones, as the server lists them.
  const rank = (key: KeyDefinition) => (key.name === "PRIMARY" ? 0 : key.unique ? 1 : 2);
  keys.sort((one, other) => rank(one) - rank(other));
  checkAutoIncrement(definition);
}

function twiceIn(named: { name: string }[]): string | undefined {
  const names = named.map(({ name }) => name.toLowerCase());
  return names.find((name, index) => names.indexOf(name) !== index);
}

/** Counts on behind the highest number that such a name has had so far. */
function nameAll(constraints: { name: string }[], start: string): void {
  const numbers = constraints.map(({ name }) =>
    name.toLowerCase().startsWith(start.toLowerCase()) ? Number(name.slice(start.length)) : 0,
  );
  let last = Math.max(0, ...numbers.filter(Number.isInteger));
  for (const one of constraints) one.name ||= `${start}${++last}`;
}

function freeName(keys: KeyDefinition[], column: string): string {
  const taken = (name: string) => keys.some((key) => sameName(key.name, name));
  let name = column;
  for (let number = 2; taken(name); number++) {
    name = `${column}_${number}`;
  }
  return name;
}

/** A foreign key needs a key over its columns; the server adds one where it is missing. */
function addKeyFor(keys: KeyDefinition[], foreignKey: ForeignKey): void {
  const { name, columns } = foreignKey;
  if (!keyFor(keys, foreignKey)) {
    const parts = columns.map((column) => ({ column }));
    keys.push({ name: freeName(keys, name), unique: false, kind: "BTREE", parts, comment: "" });
  }
}

function keyFor(keys: KeyDefinition[], { columns }: ForeignKey): KeyDefinition | undefined {
  return keys.find(({ parts }) =>
    columns.every((column, index) => sameName(parts[index]?.column ?? "", column)),
  );
}

/** Keys that are missing for a new foreign key are added, but nobody may take one from another. */
function checkDroppedKeys(
  original: TableDefinition,
  former: ForeignKey[],
  { foreignKeys, keys }: TableDefinition,
): void {
  for (const [index, foreignKey] of former.entries()) {
    if (foreignKeys.includes(foreignKey) && !keyFor(keys, foreignKey)) {
      throw serverError("neededKey", keyFor(original.keys, original.foreignKeys[index])!.name);
    }
  }
}

function checkAutoIncrement({ columns, keys }: TableDefinition): void {
  const counting = columns.filter((column) => column.autoIncrement);
  for (const column of counting) {
    column.nullable = false;
    const leads = keys.some((key) => sameName(key.parts[0]?.column ?? "", column.name));
    if (counting.length > 1 || !leads || !["integer", "float"].includes(familyOf(column.type))) {
      throw serverError("wrongAutoIncrement");
    }
  }
}

export interface AlteredTable {
  definition: TableDefinition;
  /** For each column that stays, the name that it had before. */
  formerNames: Map<string, string>;
  autoIncrement?: number;
  renamedTo?: { schema?: string; name: string };
}

/** Applies the parts of ALTER TABLE to a copy of the definition: what goes makes room for the rest. */
export function alteredTable(
  original: TableDefinition,
  alterations: Alteration[],
  parse: Surroundings["parse"],
): AlteredTable {
  const definition = structuredClone(original);
  const result: AlteredTable = {
    definition,
    formerNames: new Map(original.columns.map(({ name }) => [name, name])),
  };
  const former = [...definition.foreignKeys];
  const texts = new Set([...expressionsOf(definition)].map(({ part }) => part.expression));
  // Columns go after the foreign keys that need them.
  const rank = (one: Alteration) => (one.kind !== "drop" ? 2 : one.what === "column" ? 1 : 0);
  const inOrder = alterations.toSorted((one, other) => rank(one) - rank(other));
  for (const alteration of freedNames(result, inOrder)) {
    applyAlteration(result, alteration);
  }
  if (definition.columns.length === 0) throw serverError("cannotDropAllColumns");
  checkDroppedKeys(original, former, definition);
  complete(definition);
  followColumns(parse, definition, result.formerNames, texts);
  return result;
}

/** Columns may exchange their names, so all that get new ones first give up the old. */
function freedNames(result: AlteredTable, alterations: Alteration[]): Alteration[] {
  const free = (name: string, index: number) => {
    const column = findColumn(result.definition, name);
    renameColumn(result, column, `~${index}`);
    return column.name;
  };
  const isRenaming = (one: Alteration) =>
    (one.kind === "rename" && one.what === "column") ||
    (one.kind === "change" && !sameName(one.column, one.elements.columns[0].name));
  if (alterations.filter(isRenaming).length < 2) return alterations;
  return alterations.map((one, index) => {
    if (!isRenaming(one)) return one;
    if (one.kind === "rename") return { ...one, from: free(one.from, index) };
    return one.kind === "change" ? { ...one, column: free(one.column, index) } : one;
  });
}

function findColumn(definition: TableDefinition, name: string): ColumnDefinition {
  const column = definition.columns.find((one) => sameName(one.name, name));
  if (!column) throw serverError("unknownColumn", name, definition.name);
  return column;
}

function changeDefault(column: ColumnDefinition, value: ColumnDefinition["default"]): void {
  column.default = checkedDefault({ ...column, default: value });
}

function findKey(definition: TableDefinition, name: string): KeyDefinition {
  const key = definition.keys.find((one) => sameName(one.name, name));
  if (!key) throw serverError("cannotDrop", name);
  return key;
}

function applyAlteration(result: AlteredTable, alteration: Alteration): void {
  const { definition } = result;
  switch (alteration.kind) {
    case "add":
      addElements(definition, alteration);
      break;
    case "change":
      changeColumn(result, alteration.column, alteration.elements);
      break;
    case "default":
      changeDefault(findColumn(definition, alteration.column), alteration.value);
      break;
    case "visible":
      findColumn(definition, alteration.column).invisible = !alteration.visible || undefined;
      break;
    case "visible key":
      findKey(definition, alteration.name).invisible = !alteration.visible;
      break;
    case "enforced": {
      const check = definition.checks.find((one) => sameName(one.name, alteration.name));
      if (!check) throw serverError("unknownCheck", alteration.name);
      check.enforced = alteration.enforced;
      break;
    }
    case "drop":
      drop(definition, alteration.what, alteration.name);
      if (alteration.what === "column") {
        // A new column of the same name begins anew.
        const names = [...result.formerNames.keys()];
        result.formerNames.delete(names.find((one) => sameName(one, alteration.name)) ?? "");
      }
      break;
    case "rename":
      if (alteration.what === "column") {
        renameColumn(result, findColumn(definition, alteration.from), alteration.to);
      } else {
        findKey(definition, alteration.from).name = alteration.to;
      }
      break;
    case "rename table":
      result.renamedTo = alteration.to;
      break;
    case "options":
      result.autoIncrement = alteration.options.autoIncrement;
      applyOptions(definition, alteration.options);
      break;
    case "convert":
      convert(definition, checkedCharset(alteration.charset, alteration.collation));
      break;
    case "unload":
      if (!definition.vectorStore) {
        throw serverError("notSupported", `unloading ${definition.name}, which holds no documents`);
      }
      definition.vectorStore.loadedBy = undefined;
      break;
    case "partitions":
      definition.partitions = alteration.text;
      break;
  }
}

function convert(definition: TableDefinition, charset: ReturnType<typeof checkedCharset>): void {
  Object.assign(definition, charset);
  for (const { type } of definition.columns.filter((column) => isTextual(column.type))) {
    Object.assign(type, charset);
  }
}

function changeColumn(result: AlteredTable, name: string, elements: TableElements): void {
  const { definition } = result;
  const old = findColumn(definition, name);
  const [{ position, ...column }] = elements.columns;
  renameColumn(result, old, column.name);
  const place = definition.columns.indexOf(old);
  definition.columns.splice(place, 1);
  if (position) {
    insertColumn(definition, finished(definition, column), position);
  } else {
    definition.columns.splice(place, 0, finished(definition, column));
  }
  addElements(definition, { ...elements, columns: [] });
}

function renameColumn(
  { definition, formerNames }: AlteredTable,
  column: ColumnDefinition,
  to: string,
): void {
  const from = column.name;
  if (from === to) return;
  if (definition.columns.some((one) => one !== column && sameName(one.name, to))) {
    throw serverError("duplicateColumn", to);
  }
  column.name = to;
  const former = formerNames.get(from);
  formerNames.delete(from);
  if (former !== undefined) {
    formerNames.set(to, former);
  }
  for (const part of definition.keys.flatMap((key) => key.parts)) {
    part.column = part.column !== undefined && sameName(part.column, from) ? to : part.column;
  }
  for (const key of definition.foreignKeys) {
    const follow = (one: string) => (sameName(one, from) ? to : one);
    key.columns = key.columns.map(follow);
    if (sameName(key.table.name, definition.name)) {
      key.referencedColumns = key.referencedColumns.map(follow);
    }
  }
}

function drop(
  definition: TableDefinition,
  what: Extract<Alteration, { kind: "drop" }>["what"],
  name: string,
): void {
  const without = <T extends { name: string }>(list: T[]): T[] | undefined =>
    list.some((one) => sameName(one.name, name))
      ? list.filter((one) => !sameName(one.name, name))
      : undefined;
  if (what === "column") {
    dropColumn(definition, name);
    return;
  }
  const keys = what === "key" || what === "constraint" ? without(definition.keys) : undefined;
  const foreignKeys =
    what === "foreign key" || what === "constraint" ? without(definition.foreignKeys) : undefined;
  const checks = what === "check" || what === "constraint" ? without(definition.checks) : undefined;
  if (!keys && !foreignKeys && !checks) {
    throw what === "check" ? serverError("unknownCheck", name) : serverError("cannotDrop", name);
  }
  Object.assign(definition, {
    keys: keys ?? definition.keys,
    foreignKeys: foreignKeys ?? definition.foreignKeys,
    checks: checks ?? definition.checks,
  });
}

/** Keys lose the column, and go when it was their only one. */
function dropColumn(definition: TableDefinition, name: string): void {
  if (!definition.columns.some((one) => sameName(one.name, name))) {
    throw serverError("cannotDrop", name);
  }
  const user = definition.foreignKeys.find((key) => key.columns.some((one) => sameName(one, name)));
  if (user) {
    throw serverError(
      "unknownFailure",
      `Cannot drop column '${name}': needed in a foreign key constraint '${user.name}'`,
    );
  }
  definition.columns = definition.columns.filter((one) => !sameName(one.name, name));
  for (const key of definition.keys) {
    key.parts = key.parts.filter((part) => !sameName(part.column ?? "", name));
  }
  definition.keys = definition.keys.filter((key) => key.parts.length > 0);
}
