import { DataType, DBType, type Multiplicity } from "../base";
import ostraInfo from "../reference/ostra-info.json";
import sqliteInfo from "../reference/sqlite-info.json";
import { sqliteDataTypes, sqliteTypeOf } from "../reference/sqlite-types";

export interface CharacterSetInfo {
  collations: string[];
  description: string;
  defaultCollation: string;
}

/** What a dialect's reference data tells of a column data type. */
export interface DataTypeInfo {
  type?: DataType;
  characterMaximumLength?: number;
  characterOctetLength?: number;
  dateTimePrecision?: number;
  numericPrecision?: number;
  numericPrecisionRadix?: number;
  numericScale?: number;

  /** The type's options, such as "UNSIGNED". */
  flags?: string[];
  synonyms?: string[];

  /** The type's values are written as quoted literals. */
  needsQuotes?: boolean;

  /** How many parameters the type takes in parentheses. */
  parameterFormatType?: Multiplicity;
}

/** A dialect's character sets and data types, by their names in lower case. */
export interface TypeRegistry {
  characterSets: Map<string, CharacterSetInfo>;
  dataTypes: Map<string, DataTypeInfo>;
}

export const ostraTypeRegistry = registryOf(ostraInfo);
export const sqliteTypeRegistry = registryOf(sqliteInfo, sqliteDataTypes);

/** The reference data of a dialect. Its types are named like those of the page, unless told otherwise. */
interface DialectInfo {
  characterSets: Record<string, CharacterSetInfo>;
  dataTypes: Record<string, Omit<DataTypeInfo, "type"> & { name?: string; validity?: string }>;
}

function registryOf(info: DialectInfo, typeNames: Record<string, string> = {}): TypeRegistry {
  const dataTypes = new Map<string, DataTypeInfo>();
  for (const [key, { name, validity, parameterFormatType, ...properties }] of Object.entries(
    info.dataTypes,
  )) {
    const typeName = typeNames[key] ?? key[0].toUpperCase() + key.slice(1);
    dataTypes.set(key.toLowerCase(), {
      ...properties,
      type: DataType[typeName as keyof typeof DataType],
      parameterFormatType: parameterFormatType || undefined,
    });
  }
  const characterSets = Object.entries(info.characterSets);
  return {
    characterSets: new Map(characterSets.map(([name, set]) => [name.toLowerCase(), set])),
    dataTypes,
  };
}

/** A column as the backend describes it. */
export interface BackendColumn {
  name: string;
  type: string;
  length: number;
}

/** A column of a result set. */
export interface ColumnInfo {
  title: string;

  /** The key under which a row object holds the column's value. */
  field: string;
  dataType: DataTypeInfo;
  inPK: boolean;
  nullable: boolean;
  autoIncrement: boolean;
  default?: unknown;
  /** SQLite writes times as the clocks of Greenwich show them, and keeps fractions in any column. */
  ofSqlite?: boolean;
  /** As a file says it: SQLite itself knows no dates. */
  declaredType?: string;
}

/** A copy of what is known about a type, which the caller may change. */
export function getDataTypeInfo(dbType: DBType, typeName: string): DataTypeInfo {
  const info =
    dbType === DBType.Ostra
      ? ostraTypeRegistry.dataTypes.get(typeName.toLowerCase())
      : sqliteTypeInfo(typeName);
  return info ? { ...info } : { type: DataType.Unknown };
}

/** SQLite takes any word as a type, and reads from its parts what is meant. */
function sqliteTypeInfo(typeName: string): DataTypeInfo | undefined {
  const { dataTypes } = sqliteTypeRegistry;
  const exact = dataTypes.get(typeName.toLowerCase());
  return exact ?? (typeName ? dataTypes.get(sqliteTypeOf(typeName)) : undefined);
}

/**
 * Describes the columns of a result set. Values are kept by column position, since column names
 * may repeat; `namesAsFields` is for results whose rows are records already.
 */
export function generateColumnInfo(
  dbType: DBType,
  columns?: readonly BackendColumn[],
  namesAsFields = false,
): ColumnInfo[] {
  return (columns ?? []).map((column, index) => {
    const dataType = getDataTypeInfo(dbType, column.type);
    dataType.type = resultType(column) ?? dataType.type;

    return {
      title: column.name,
      field: namesAsFields ? column.name : String(index),
      dataType,
      inPK: false,
      nullable: false,
      autoIncrement: false,
      ...(dbType === DBType.Sqlite && { ofSqlite: true }),
    };
  });
}

/** The data type of a column where the backend's own type names tell it. */
function resultType({ type, length }: BackendColumn): DataType | undefined {
  switch (type.toLowerCase()) {
    case "bytes":
      return blobTypes[length] ?? DataType.Binary;
    case "int":
      return length === 1 ? DataType.Boolean : undefined;
    case "timestamp":
      return DataType.DateTime;
    case "string":
    case "str":
      return DataType.String;
    case "vector":
      return DataType.Vector;
  }
}

const blobTypes: Record<number, DataType> = {
  255: DataType.TinyBlob,
  65535: DataType.Blob,
  16777215: DataType.MediumBlob,
  4294967295: DataType.LongBlob,
};

const typePattern = /^(\w+)(?:\(([^)]+)\))?/;

/** The name in a column type text: "varchar" of "VARCHAR(45)". */
export function getBaseTypeName(_dbType: DBType, typeText: string): string {
  return typePattern.exec(typeText.trim().toLowerCase())?.[1] ?? typeText;
}

/** The length in a column type text: 45 of "VARCHAR(45)". */
export function parseTypeLength(typeText: string, defaultLength?: number): number {
  const parameters = typePattern.exec(typeText.trim())?.[2] ?? "";
  return Number.parseInt(parameters, 10) || defaultLength || 65_535;
}
