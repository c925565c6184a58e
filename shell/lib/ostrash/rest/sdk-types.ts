import type { ServedRoutine } from "./http/catalog";
import { type MappedColumn, type MappedTable, withoutNested } from "./http/mapping";

/** What of the runtime the declared types need. */
export const runtimeTypes = [
  "BigInteger",
  "Decimal",
  "Geometry",
  "IKaloViewMetadata",
  "JsonValue",
  "KaloKeyedDocumentView",
  "MaybeNull",
  "Vector",
];

const columnTypes: ReadonlyArray<[RegExp, string]> = [
  [/^(tinyint|bit)\(1\)|^bool/, "boolean"],
  [/^bigint/, "BigInteger"],
  [/^(decimal|numeric|dec|fixed)\b/, "Decimal"],
  [/^((tiny|small|medium)?int|integer|float|double|real|year|bit)\b/, "number"],
  [/^json/, "JsonValue"],
  [/^vector/, "Vector"],
  [/^(geometry|point|linestring|polygon|multi\w+|geom\w+)/, "Geometry"],
];

export function typeOfColumn({ datatype }: { datatype: string }): string {
  return columnTypes.find(([pattern]) => pattern.test(datatype))?.[1] ?? "string";
}

/** Words of the language, which name nothing else. */
export const keywords =
  /^(arguments|await|break|case|catch|class|const|continue|debugger|default|delete|do|else|enum|eval|export|extends|false|finally|for|function|if|implements|import|in|instanceof|interface|let|new|null|package|private|protected|public|return|static|super|switch|this|throw|true|try|typeof|var|void|while|with|yield)$/;

const isName = (text: string) => /^[A-Za-z_$][\w$]*$/.test(text) && !keywords.test(text);

/** Whether a text is a type and nothing else. Anybody may have written it, and the code around it is run. */
function isType(text: string): boolean {
  if (text.length > 1000) return false;
  let rest = text.replaceAll(/"[^"\\\n]*"|'[^'\\\n]*'|[\w$]+/g, (part) =>
    isName(part) || /^(["'].*|\d+|false|null|true|void)$/.test(part) ? "T" : part,
  );
  for (let former = ""; former !== rest; ) {
    former = rest;
    rest = rest.replace(/T\[\]|T<T(?:, *T)*>|T *[|&] *T/, "T");
  }
  return rest === "T";
}

/** A name that stands for a member of a record. */
const member = (name: string) => (/^[A-Za-z_$][\w$]*$/.test(name) ? name : JSON.stringify(name));

function record(fields: Array<[name: string, type: string]>, isOptional = false): string {
  if (fields.length === 0) return "{}";
  const lines = fields.map(([name, type]) => {
    const nested = type.replaceAll("\n", "\n  ");
    return `  ${member(name)}${isOptional ? "?" : ""}: ${nested};`;
  });
  return `{\n${lines.join("\n")}\n}`;
}

type Fields = Array<[name: string, type: string]>;

const typed = (column: MappedColumn): [string, string] => {
  const { sdkType } = column;
  const type = sdkType && isType(sdkType) ? sdkType : typeOfColumn(column);
  return [column.name, column.isRequired ? type : `MaybeNull<${type}>`];
};

/** Of a merged row that may not be there. */
const orNull = ([name, type]: [string, string]): [string, string] =>
  type.startsWith("MaybeNull<") ? [name, type] : [name, `MaybeNull<${type}>`];

/** The types of a table's documents. Nested rows have a type of their own. */
export function tableTypes(name: string, table: MappedTable): string {
  const nested: string[] = [];
  const fieldsOf = ({ columns, references }: MappedTable, path: string): Fields => [
    ...columns.map(typed),
    ...references.flatMap((reference): Fields => {
      if (reference.isMerged) return fieldsOf(reference.table, path).map(orNull);
      const value =
        reference.reducedTo !== undefined &&
        fieldsOf(withoutNested(reference.table), path).find(([one]) => one === reference.reducedTo);
      if (value) return [[reference.name, `Array<${value[1]}>`]];
      const { sdkType = "" } = reference;
      const type = isName(sdkType) ? sdkType : `${path}${pascal(reference.name)}`;
      nested.push(`export interface ${type} ${record(fieldsOf(reference.table, type))}`);
      return [[reference.name, reference.isList ? `Array<${type}>` : `MaybeNull<${type}>`]];
    }),
  ];
  const filterable = ({ columns, references }: MappedTable): Fields => [
    ...columns.filter(({ canFilter }) => canFilter).map(typed),
    ...references.flatMap(
      (one): Fields =>
        one.isMerged
          ? filterable(one.table).map(orNull)
          : [[one.name, record(filterable(one.table), true)]],
    ),
  ];
  const written = ({ columns, references }: MappedTable): Fields => [
    ...columns.map(typed),
    ...references.flatMap((one): Fields => {
      if (one.isMerged) return written(one.table).map(orNull);
      // Its values are not written.
      if (one.reducedTo !== undefined) return [[one.name, "unknown"]];
      const row = record(written(one.table), true);
      return [[one.name, one.isList ? `Array<${row}>` : `MaybeNull<${row}>`]];
    }),
  ];
  const own = fieldsOf(table, `I${name}`);
  const keys = table.columns.filter(({ isKey }) => isKey);
  const hasActions = keys.length > 0 && (table.allows.update || table.allows.delete);
  const sortable = table.columns.filter(({ canSort }) => canSort);
  const cursors = keys.filter(
    (column) => column.canSort && ["BigInteger", "number"].includes(typeOfColumn(column)),
  );
  return [
    ...nested,
    `export interface I${name}Fields ${record(own)}`,
    `export type I${name} = ${hasActions ? `KaloKeyedDocumentView<I${name}Fields>` : `I${name}Fields`};`,
    `/** Whatever the service fills in by itself may be left out, in nested rows too. */
export interface INew${name} ${record(written(table), true)}`,
    `export type IUpdate${name} = INew${name};`,
    `export interface I${name}Filterable ${record(filterable(table))}`,
    `export interface I${name}UniqueFilterable ${record(keys.map(typed))}`,
    `export interface I${name}Sortable ${record(sortable.map(typed))}`,
    `export interface I${name}Cursors ${record(cursors.map(typed))}`,
  ].join("\n\n");
}

/** The types of a routine's parameters and of what it answers. */
export function routineTypes(name: string, { parameters, results }: ServedRoutine): string {
  const given = parameters.filter(({ isIn, isOut }) => isIn || !isOut).map(typed);
  const out = parameters.filter(({ isOut }) => isOut).map(typed);
  const sets = results.map((set) => {
    const items = set.columns.map(typed);
    return record([
      ["type", JSON.stringify(set.name)],
      ["items", `Array<${record(items)}>`],
    ]);
  });
  return [
    `export interface I${name}Params ${record(given, true)}`,
    `export interface I${name}ParamsOut ${record(out)}`,
    `export type I${name}ResultSet = ${sets.join(" | ") || "{ type: string; items: JsonValue[] }"};`,
  ].join("\n\n");
}

/** The fields of all levels whose numbers a double would damage. */
export function longNumbers(all: MappedColumn[]): { bigInt: string[]; fixedPoint: string[] } {
  const names = (type: string) => [
    ...new Set(all.filter((column) => typeOfColumn(column) === type).map(({ name }) => name)),
  ];
  return { bigInt: names("BigInteger"), fixedPoint: names("Decimal") };
}

export function allColumns({ columns, references }: MappedTable): MappedColumn[] {
  const others = references.flatMap((reference) =>
    // Values that stand for whole rows have the name of their list.
    allColumns(reference.table).map((one) =>
      one.name === reference.reducedTo ? { ...one, name: reference.name } : one,
    ),
  );
  return [...columns, ...others];
}

export function pascal(name: string): string {
  const words = name.split(/[^\p{L}\p{Nd}]+/u).filter((word) => word !== "");
  const joined = words.map((word) => word[0].toUpperCase() + word.slice(1)).join("");
  return /^\d/.test(joined) || joined === "" ? `_${joined}` : joined;
}
