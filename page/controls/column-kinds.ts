import { DataType, isNumericValue } from "../base";

/** What the values of a column are to a grid: how they look, are typed and are copied. */
export type ColumnKind =
  | "integer"
  | "number"
  | "boolean"
  | "date"
  | "dateTime"
  | "time"
  | "year"
  | "text"
  | "json"
  | "binary"
  | "blob"
  | "vector"
  | "geometry";

const kinds: Record<DataType, ColumnKind> = {
  [DataType.Unknown]: "text",
  [DataType.TinyInt]: "integer",
  [DataType.SmallInt]: "integer",
  [DataType.MediumInt]: "integer",
  [DataType.Int]: "integer",
  [DataType.Bigint]: "integer",
  [DataType.UInteger]: "number",
  [DataType.Float]: "number",
  [DataType.Real]: "number",
  [DataType.Double]: "number",
  [DataType.Decimal]: "number",
  [DataType.Numeric]: "number",
  [DataType.Bit]: "number",
  [DataType.Binary]: "binary",
  [DataType.Varbinary]: "binary",
  [DataType.Char]: "text",
  [DataType.Nchar]: "text",
  [DataType.Varchar]: "text",
  [DataType.Nvarchar]: "text",
  [DataType.String]: "text",
  [DataType.TinyText]: "text",
  [DataType.Text]: "text",
  [DataType.MediumText]: "text",
  [DataType.LongText]: "text",
  [DataType.Enum]: "text",
  [DataType.Set]: "text",
  [DataType.TinyBlob]: "blob",
  [DataType.Blob]: "blob",
  [DataType.MediumBlob]: "blob",
  [DataType.LongBlob]: "blob",
  [DataType.DateTime]: "dateTime",
  [DataType.Timestamp]: "dateTime",
  [DataType.Date]: "date",
  [DataType.Time]: "time",
  [DataType.Year]: "year",
  [DataType.Boolean]: "boolean",
  [DataType.Json]: "json",
  [DataType.Vector]: "vector",
  [DataType.Geometry]: "geometry",
  [DataType.Point]: "geometry",
  [DataType.LineString]: "geometry",
  [DataType.Polygon]: "geometry",
  [DataType.GeometryCollection]: "geometry",
  [DataType.MultiPoint]: "geometry",
  [DataType.MultiLineString]: "geometry",
  [DataType.MultiPolygon]: "geometry",
};

export function kindOf({ dataType }: { dataType: { type?: DataType } }): ColumnKind {
  return kinds[dataType.type ?? DataType.Unknown];
}

/** What a value is by itself: SQLite keeps texts in its columns of numbers, and any value in all others. */
export function kindOfValue(column: { dataType: { type?: DataType } }, value: unknown): ColumnKind {
  const kind = kindOf(column);
  if (value instanceof ArrayBuffer) return kind === "blob" ? kind : "binary";
  if (kind === "blob" && typeof value === "string") return "text";
  if (kind === "blob" && isNumericValue(value)) return "number";
  const isNumeric = kind === "integer" || kind === "number";
  return isNumeric && typeof value === "string" && !numericText.test(value) ? "text" : kind;
}

const numericText = /^[-+]?[\d.]+(e[-+]?\d+)?$/i;
