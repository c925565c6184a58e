import type { Cursor } from "../reading/cursor";
import { quotedText } from "./quoted-text";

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

const synonyms: Record<string, string> = {
  integer: "int",
  int1: "tinyint",
  int2: "smallint",
  int3: "mediumint",
  int4: "int",
  int8: "bigint",
  middleint: "mediumint",
  dec: "decimal",
  numeric: "decimal",
  fixed: "decimal",
  real: "double",
  float4: "float",
  float8: "double",
  character: "char",
  nchar: "char",
  nvarchar: "varchar",
  varcharacter: "varchar",
  long: "mediumtext",
  geomcollection: "geometrycollection",
};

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

export function isTypeAhead({ token }: Pick<Cursor, "token">): boolean {
  const word = token.value.toLowerCase();
  return (
    token.kind === "word" &&
    (word in families ||
      word in synonyms ||
      ["bool", "boolean", "serial", "national"].includes(word))
  );
}

export function readColumnType(cursor: Cursor): ColumnType {
  if (!isTypeAhead(cursor)) {
    cursor.fail();
  }
  cursor.take("NATIONAL");
  const word = cursor.next().value.toLowerCase();
  if (word === "bool" || word === "boolean") return { name: "tinyint", length: 1 };
  if (word === "serial") {
    cursor.refuse("COLLATE");
    return { name: "bigint", unsigned: true };
  }
  const type: ColumnType = { name: synonyms[word] ?? word };
  if (word === "double" || word === "float8") {
    cursor.take("PRECISION");
  }
  if ((type.name === "char" || word === "long") && cursor.take("VARYING")) {
    type.name = "varchar";
  }
  if (word === "long" && cursor.take("CHAR")) {
    cursor.take("VARYING");
  } else if (word === "long" && cursor.takeOne("VARBINARY", "VARCHAR")) {
    type.name = cursor.tokens[cursor.at - 1].upper === "VARBINARY" ? "mediumblob" : "mediumtext";
  }
  const family = familyOf(type);
  if (family === "enum" || family === "set") {
    type.values = cursor.inParentheses(() => cursor.list(() => cursor.text()));
  } else if (cursor.takeMark("(")) {
    type.length = cursor.integer();
    if (cursor.takeMark(",")) {
      type.scale = cursor.integer();
    }
    cursor.expectMark(")");
  }
  readTypeOptions(cursor, type, family);
  return completed(type, family);
}

function readTypeOptions(cursor: Cursor, type: ColumnType, family: TypeFamily): void {
  for (;;) {
    if (cursor.take("UNSIGNED")) {
      type.unsigned = true;
    } else if (cursor.take("SIGNED")) {
      type.unsigned = false;
    } else if (cursor.take("ZEROFILL")) {
      type.zerofill = type.unsigned = true;
    } else if (cursor.takeCharset()) {
      type.charset = cursor.textOrName().toLowerCase();
    } else if (cursor.take("ASCII")) {
      type.charset = "latin1";
    } else if (cursor.take("UNICODE")) {
      type.charset = "ucs2";
    } else if (family !== "bytes" && cursor.take("BINARY")) {
      type.collation = `${type.charset ?? "utf8mb4"}_bin`;
    } else if (cursor.take("COLLATE")) {
      type.collation = cursor.textOrName().toLowerCase();
    } else {
      return;
    }
  }
}

/** The digits that ZEROFILL fills up to where nothing else is said. */
const filledLengths: Record<string, number | undefined> = {
  tinyint: 3,
  smallint: 5,
  mediumint: 8,
  int: 10,
  bigint: 20,
};

/** How many characters a number of the type has at least. */
export function filledLength({ zerofill, length = 0, scale }: ColumnType): number {
  return zerofill ? length + (scale ? 1 : 0) : 0;
}

function completed(type: ColumnType, family: TypeFamily): ColumnType {
  if (type.zerofill) {
    type.length ??= filledLengths[type.name];
  }
  if (family === "decimal") {
    type.length ??= 10;
    type.scale ??= 0;
  } else if (["char", "binary", "bit"].includes(type.name)) {
    type.length ??= 1;
  } else if (type.name === "float" && type.length !== undefined && type.scale === undefined) {
    type.name = type.length > 24 ? "double" : "float";
    type.length = undefined;
  } else if (type.name === "vector") {
    type.length ??= 2048;
  }
  if (type.charset === "binary" && family === "text") {
    type.name = type.name
      .replace("varchar", "varbinary")
      .replace("char", "binary")
      .replace("text", "blob");
    type.charset = undefined;
  }
  return type;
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
