import { RawJson } from "../../../../../protocol/exact-json";
import { isRecord } from "../../arguments";
import { Bytes } from "./exact-values";
import { Refusal } from "./refusal";

/** Values that the server keeps as bytes, and documents as lists of numbers. */

export const isVector = (datatype: string) => /^vector\b/.test(datatype);

/** Four bytes for each number. */
export function vectorOf({ base64 }: Bytes): RawJson[] {
  const bytes = Buffer.from(base64, "base64");
  return Array.from({ length: bytes.length >> 2 }, (_, index) => {
    const number = bytes.readFloatLE(index * 4);
    // Only its first digits were meant: 0.1, not 0.10000000149011612.
    for (let digits = 1; digits < 9; digits++) {
      const short = Number(number.toPrecision(digits));
      if (Math.fround(short) === number) return new RawJson(String(short));
    }
    return new RawJson(String(number));
  });
}

export function packedVector(value: unknown): Bytes {
  const numbers = Array.isArray(value) ? value.map(numberIn) : [Number.NaN];
  if (!numbers.every((number) => Number.isFinite(Math.fround(number)))) {
    throw new Refusal(400, "A vector must be a list of numbers.");
  }
  const bytes = Buffer.alloc(numbers.length * 4);
  for (const [index, number] of numbers.entries()) bytes.writeFloatLE(number, index * 4);
  return new Bytes(bytes.toString("base64"));
}

export const isGeometry = (datatype: string) =>
  /^(geom\w+|point|linestring|polygon|multi\w+)\b/.test(datatype);

/** In the order of their numbers, which begin with 1. */
const shapes = [
  ...["Point", "LineString", "Polygon", "MultiPoint", "MultiLineString", "MultiPolygon"],
  "GeometryCollection",
];

/** The system of longitudes and latitudes. */
const usualSystem = 4326;

/** Behind the number of its reference system a geometry stands as well-known binary. */
export function geometryOf(base64: string): unknown {
  const bytes = Buffer.from(base64, "base64");
  let at = 4;
  const shape = (): Record<string, unknown> => {
    const isLittle = bytes[at] === 1;
    at += 1;
    const whole = () => {
      at += 4;
      return isLittle ? bytes.readUInt32LE(at - 4) : bytes.readUInt32BE(at - 4);
    };
    const coordinate = () => {
      at += 8;
      const number = isLittle ? bytes.readDoubleLE(at - 8) : bytes.readDoubleBE(at - 8);
      return new RawJson(String(number));
    };
    const list = <Item>(item: () => Item): Item[] => {
      const length = whole();
      if (length > bytes.length) throw new RangeError("More than there are bytes.");
      return Array.from({ length }, item);
    };
    const position = () => [coordinate(), coordinate()];
    const type = shapes[whole() - 1];
    if (type === undefined) throw new RangeError("No such shape.");
    if (type === "GeometryCollection") return { type, geometries: list(shape) };
    if (type.startsWith("Multi")) return { type, coordinates: list(() => shape().coordinates) };
    if (type === "Point") return { type, coordinates: position() };
    if (type === "LineString") return { type, coordinates: list(position) };
    return { type, coordinates: list(() => list(position)) };
  };
  try {
    return shape();
  } catch {
    // Somebody has stored other bytes.
    return base64;
  }
}

export function packedGeometry(value: unknown, datatype: string): Bytes {
  const parts: Buffer[] = [];
  const check = (isRight: boolean) => {
    if (!isRight) throw new Refusal(400, `The value is no ${datatype} in GeoJSON.`);
  };
  const whole = (number: number) => {
    const bytes = Buffer.alloc(4);
    bytes.writeUInt32LE(number);
    parts.push(bytes);
  };
  const list = (items: unknown, write: (item: unknown) => void) => {
    check(Array.isArray(items));
    const all = items as unknown[];
    whole(all.length);
    for (const item of all) write(item);
  };
  const position = (pair: unknown) => {
    const numbers = Array.isArray(pair) ? pair.map(numberIn) : [];
    check(numbers.length === 2 && numbers.every(Number.isFinite));
    const bytes = Buffer.alloc(16);
    for (const [index, number] of numbers.entries()) bytes.writeDoubleLE(number, index * 8);
    parts.push(bytes);
  };
  const shape = (one: unknown): void => {
    const { coordinates, geometries, type } = isRecord(one) ? one : {};
    const number = shapes.indexOf(String(type));
    check(number >= 0);
    parts.push(Buffer.of(1));
    whole(number + 1);
    if (type === "Point") position(coordinates);
    else if (type === "LineString") list(coordinates, position);
    else if (type === "Polygon") list(coordinates, (ring) => list(ring, position));
    else if (type === "GeometryCollection") list(geometries, shape);
    // Each part is a shape of its own.
    else list(coordinates, (part) => shape({ type: shapes[number - 3], coordinates: part }));
  };
  whole(usualSystem);
  shape(value);
  const { type } = value as { type: string };
  // "geometry" takes all, and "geomcollection" is a short form.
  const [wanted] = datatype.replace("geomcoll", "geometrycoll").split(/\W/);
  check(wanted === "geometry" || wanted === type.toLowerCase());
  return new Bytes(Buffer.concat(parts).toString("base64"));
}

const numberIn = (value: unknown) => {
  if (value instanceof RawJson) return Number(value.text);
  return typeof value === "number" ? value : Number.NaN;
};
