import { quotedText } from "./quoted-text";

export type Value = null | number | bigint | string | Uint8Array;

/** A data type as declared for a column, a parameter or a cast. */
export interface ColumnType {
  /** Lower case and without synonyms: "int", "decimal", "varchar", "datetime", … */
  name: string;
  /** Characters, bytes, bits, digits, or the digits of a fraction of a second. */
  length?: number;
  scale?: number;
  unsigned?: boolean;
  zerofill?: boolean;
  /** The values of an enum or set. */
  values?: string[];
  charset?: string;
  collation?: string;
}

export type TypeFamily =
  | "integer"
  | "decimal"
  | "float"
  | "text"
  | "bytes"
  | "enum"
  | "set"
  | "bit"
  | "date"
  | "datetime"
  | "time"
  | "year"
  | "json"
  | "spatial"
  | "vector";

const families: Record<string, TypeFamily> = {
  tinyint: "integer",
  smallint: "integer",
  mediumint: "integer",
  int: "integer",
  bigint: "integer",
  decimal: "decimal",
  float: "float",
  double: "float",
  char: "text",
  varchar: "text",
  tinytext: "text",
  text: "text",
  mediumtext: "text",
  longtext: "text",
  binary: "bytes",
  varbinary: "bytes",
  tinyblob: "bytes",
  blob: "bytes",
  mediumblob: "bytes",
  longblob: "bytes",
  enum: "enum",
  set: "set",
  bit: "bit",
  date: "date",
  datetime: "datetime",
  timestamp: "datetime",
  time: "time",
  year: "year",
  json: "json",
  geometry: "spatial",
  point: "spatial",
  linestring: "spatial",
  polygon: "spatial",
  multipoint: "spatial",
  multilinestring: "spatial",
  multipolygon: "spatial",
  geometrycollection: "spatial",
  vector: "vector",
};

export const isColumnType = (name: string) => Object.hasOwn(families, name);

export function familyOf(type: ColumnType): TypeFamily {
  return families[type.name];
}

/** The most characters or bytes that a text or blob type takes. */
export const textLengths: Record<string, number> = {
  tinytext: 255,
  text: 65535,
  mediumtext: 16777215,
  longtext: 4294967295,
  tinyblob: 255,
  blob: 65535,
  mediumblob: 16777215,
  longblob: 4294967295,
};

/** How many characters a number of the type has at least. */
export function filledLength({ zerofill, length = 0, scale }: ColumnType): number {
  return zerofill ? length + (scale ? 1 : 0) : 0;
}

/** The type as SHOW CREATE TABLE and COLUMN_TYPE tell it: "int unsigned", "enum('a','b')". */
export function describeType(type: ColumnType): string {
  const values = type.values?.map(quotedText).join(",");
  const showsLength =
    type.length !== undefined &&
    // Display widths are gone, but for the one that marks a flag and those that fill with zeros.
    (familyOf(type) !== "integer" ||
      (type.name === "tinyint" && type.length === 1 && !type.unsigned) ||
      type.zerofill) &&
    !(["datetime", "timestamp", "time", "year"].includes(type.name) && !type.length) &&
    type.name !== "year";
  const size =
    values ??
    (showsLength ? [type.length, type.scale].filter((n) => n !== undefined).join(",") : "");
  return (
    type.name +
    (size === "" ? "" : `(${size})`) +
    (type.unsigned ? " unsigned" : "") +
    (type.zerofill ? " zerofill" : "")
  );
}

/**
 * The files keep 64 bits with a sign. Whole numbers beyond that stay as their digits, all of one
 * length: so they sort behind the others and among themselves.
 */
export function longDigits(value: bigint): string {
  return String(value).padStart(20, "0");
}

export function isTextual(type: ColumnType): boolean {
  return ["text", "enum", "set"].includes(familyOf(type));
}
