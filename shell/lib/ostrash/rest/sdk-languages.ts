import type { ServedRoutine } from "./http/catalog";
import { type MappedColumn, type MappedTable, withoutNested } from "./http/mapping";
import { pascal, routineTypes, tableTypes, typeOfColumn } from "./sdk-types";

type Fields = Array<[name: string, type: string]>;

/** How code for a service is written in one language. */
export interface SdkLanguage {
  /** Of the files, with the dot. */
  extension: string;
  /** What the code builds on. */
  runtimeModule: string;
  tableTypes(name: string, table: MappedTable): string;
  routineTypes(name: string, routine: ServedRoutine): string;
  typeOf(column?: MappedColumn): string;
}

interface Writer {
  /** By the names in TypeScript, which has one for all numbers. */
  types: Record<string, string>;
  orNull(type: string): string;
  list(type: string): string;
  record(name: string, fields: Fields, isOptional: boolean): string;
  /** A record of which no more is said. */
  anyRecord(name: string): string;
}

const python: Writer = {
  types: {
    boolean: "bool",
    BigInteger: "int",
    Decimal: "Decimal",
    integer: "int",
    number: "float",
    JsonValue: "Any",
    Vector: "List[float]",
    Geometry: "Dict[str, Any]",
    string: "str",
  },
  orNull: (type) => `Optional[${type}]`,
  list: (type) => `List[${type}]`,
  record: (name, fields, isOptional) => {
    const members = fields.map(([field, type]) => `    ${JSON.stringify(field)}: ${type},\n`);
    const total = isOptional ? ", total=False" : "";
    return `${name} = TypedDict("${name}", {\n${members.join("")}}${total})`;
  },
  anyRecord: (name) => `${name} = Dict[str, Any]`,
};

const swift: Writer = {
  types: {
    boolean: "Bool",
    BigInteger: "Int64",
    Decimal: "Decimal",
    integer: "Int",
    number: "Double",
    JsonValue: "JsonValue",
    Vector: "[Double]",
    Geometry: "Geometry",
    string: "String",
  },
  orNull: (type) => `${type}?`,
  list: (type) => `[${type}]`,
  record: (name, fields, isOptional) => {
    const members = fields.map(([field, type]) => ({
      name: `\`${field.replaceAll(/^(?=\d)|[^\p{L}\p{N}_]+/gu, "_")}\``,
      key: JSON.stringify(field),
      type: isOptional && !type.endsWith("?") ? `${type}?` : type,
    }));
    const keys = members.map((one) => `        case ${one.name} = ${one.key}\n`).join("");
    const variables = members.map((one) => `    public var ${one.name}: ${one.type}\n`).join("");
    const coding = `\n    enum CodingKeys: String, CodingKey {\n${keys}    }\n`;
    return `public struct ${name}: Codable {\n${variables}${keys && coding}}`;
  },
  anyRecord: (name) => `public typealias ${name} = [String: JsonValue]`,
};

function language(
  writer: Writer,
  rest: Pick<SdkLanguage, "extension" | "runtimeModule">,
): SdkLanguage {
  const plain = (column: MappedColumn) => {
    const type = typeOfColumn(column);
    const isWhole = type === "number" && /int|year|^bit/.test(column.datatype);
    return writer.types[isWhole ? "integer" : type];
  };
  const typed = (column: MappedColumn): [string, string] => [
    column.name,
    column.isRequired ? plain(column) : writer.orNull(plain(column)),
  ];
  const { anyRecord, list, orNull, record } = writer;
  return {
    ...rest,
    tableTypes: (name, table) => {
      const nested: string[] = [];
      const fieldsOf = ({ columns, references }: MappedTable, path: string): Fields => [
        ...columns.map(typed),
        ...references.flatMap((reference): Fields => {
          if (reference.isMerged) return fieldsOf(reference.table, path);
          const value =
            reference.reducedTo !== undefined &&
            fieldsOf(withoutNested(reference.table), path).find(
              ([one]) => one === reference.reducedTo,
            );
          if (value) return [[reference.name, list(value[1])]];
          const type = `${path}${pascal(reference.name)}`;
          nested.push(record(type, fieldsOf(reference.table, type), true));
          return [[reference.name, reference.isList ? list(type) : orNull(type)]];
        }),
      ];
      const fields = fieldsOf(table, `I${name}`);
      const keys = table.columns.filter(({ isKey }) => isKey).map(typed);
      return [
        ...nested,
        record(`I${name}`, fields, false),
        record(`INew${name}`, fields, true),
        record(`IUpdate${name}`, fields, true),
        anyRecord(`I${name}Filterable`),
        record(`I${name}UniqueFilterable`, keys, false),
      ].join("\n\n");
    },
    routineTypes: (name, { parameters }) => {
      const given = parameters.filter(({ isIn, isOut }) => isIn || !isOut).map(typed);
      const out = parameters.filter(({ isOut }) => isOut).map(typed);
      return [
        record(`I${name}Params`, given, true),
        record(`I${name}ParamsOut`, out, false),
        anyRecord(`I${name}ResultSet`),
      ].join("\n\n");
    },
    typeOf: (column) => (column ? orNull(plain(column)) : writer.types.JsonValue),
  };
}

export const sdkLanguages = {
  typescript: {
    extension: ".ts",
    runtimeModule: "KaloBaseClasses",
    tableTypes,
    routineTypes,
    typeOf: (column) => (column ? `MaybeNull<${typeOfColumn(column)}>` : "JsonValue"),
  },
  python: language(python, { extension: ".py", runtimeModule: "kalo_base_classes" }),
  swift: language(swift, { extension: ".swift", runtimeModule: "KaloBaseClasses" }),
} satisfies Record<string, SdkLanguage>;

export type SdkLanguageName = keyof typeof sdkLanguages;
