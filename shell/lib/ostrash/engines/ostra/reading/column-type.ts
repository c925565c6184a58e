import { type ColumnType, familyOf, isColumnType, type TypeFamily } from "../types/column-type";
import type { Cursor } from "./cursor";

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

export function isTypeAhead({ token }: Pick<Cursor, "token">): boolean {
  const word = token.value.toLowerCase();
  return (
    token.kind === "word" &&
    (isColumnType(word) ||
      Object.hasOwn(synonyms, word) ||
      ["bool", "boolean", "serial", "national"].includes(word))
  );
}

export function readColumnType(cursor: Cursor): ColumnType {
  if (!isTypeAhead(cursor)) cursor.fail();
  cursor.take("NATIONAL");
  const word = cursor.next().value.toLowerCase();
  if (word === "bool" || word === "boolean") return { name: "tinyint", length: 1 };
  if (word === "serial") {
    cursor.refuse("COLLATE");
    return { name: "bigint", unsigned: true };
  }
  const type: ColumnType = { name: synonyms[word] ?? word };
  if (word === "double" || word === "float8") cursor.take("PRECISION");
  if ((type.name === "char" || word === "long") && cursor.take("VARYING")) type.name = "varchar";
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
    if (cursor.takeMark(",")) type.scale = cursor.integer();
    cursor.expectMark(")");
  }
  readTypeOptions(cursor, type, family);
  return completed(type, family);
}

function readTypeOptions(cursor: Cursor, type: ColumnType, family: TypeFamily): void {
  for (;;) {
    if (cursor.take("UNSIGNED")) type.unsigned = true;
    else if (cursor.take("SIGNED")) type.unsigned = false;
    else if (cursor.take("ZEROFILL")) type.zerofill = type.unsigned = true;
    else if (cursor.takeCharset()) type.charset = cursor.textOrName().toLowerCase();
    else if (cursor.take("ASCII")) type.charset = "latin1";
    else if (cursor.take("UNICODE")) type.charset = "ucs2";
    else if (family !== "bytes" && cursor.take("BINARY"))
      type.collation = `${type.charset ?? "utf8mb4"}_bin`;
    else if (cursor.take("COLLATE")) type.collation = cursor.textOrName().toLowerCase();
    else return;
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

function completed(type: ColumnType, family: TypeFamily): ColumnType {
  if (type.zerofill) type.length ??= filledLengths[type.name];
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
