import type { ResultColumn } from "../../engine";
import { serverError } from "../errors";
import { type ColumnType, familyOf, textLengths } from "./column-type";
import { decimalText } from "./decimal";
import { again } from "./temporal";

const integerLengths: Record<string, number> = {
  tinyint: 4,
  smallint: 6,
  mediumint: 9,
  int: 11,
  bigint: 20,
};

/** Describes a column of a result in the words of the page's type tables. */
export function resultColumn(name: string, type?: ColumnType): ResultColumn {
  if (!type) return { name, type: "", length: 0 };
  switch (familyOf(type)) {
    case "integer":
      // An "INT" of length 1 is a flag to the page.
      return type.name === "tinyint" && type.length === 1
        ? { name, type: "INT", length: 1 }
        : { name, type: type.name.toUpperCase(), length: integerLengths[type.name] };
    case "bytes":
    case "vector":
      return { name, type: "BYTES", length: type.length ?? textLengths[type.name] ?? 65535 };
    case "text":
      return {
        name,
        type: type.name === "varchar" && !type.length ? "STRING" : type.name.toUpperCase(),
        length: type.length ?? textLengths[type.name] ?? 65535,
      };
    case "decimal":
      return { name, type: "DECIMAL", length: type.length ?? 10 };
    default:
      return { name, type: type.name.toUpperCase(), length: type.length ?? 0 };
  }
}

type Reader = (value: unknown) => unknown;

const whole: Reader = (value) => {
  if (typeof value === "bigint") {
    return value <= 9007199254740991n && value >= -9007199254740991n ? Number(value) : value;
  }
  // Numbers beyond 64 bits lie in the files as their digits.
  return typeof value === "string" && /^-?\d+$/.test(value) ? BigInt(value) : value;
};

const text: Reader = (value) =>
  value instanceof Uint8Array
    ? Buffer.from(value).toString()
    : typeof value === "string"
      ? value
      : String(value);

/** How the values of a column leave the server; NULL never comes here. */
export function valueReader(type?: ColumnType): Reader {
  const family = type && familyOf(type);
  switch (family) {
    case "decimal":
      return (value) => decimalText(value as number, type!.scale ?? 0);
    case "float":
      return (value) => {
        if (Math.abs(Number(value)) === Number.POSITIVE_INFINITY) {
          throw serverError("outOfRangeResult", "DOUBLE", String(value));
        }
        return Number(value);
      };
    case "datetime":
      return (value) => String(value).replace(again, ":");
    case "text":
    case "enum":
    case "set":
    case "json":
    case "date":
    case "time":
      return text;
    case "bytes":
    case "spatial":
    case "vector":
      return (value) => (value instanceof Uint8Array ? value : Buffer.from(String(value)));
    default:
      return whole;
  }
}
