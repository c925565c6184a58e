import { nameText, quoted } from "./quoted-names";

/** Writes the statement that would publish an object, for the page's preview and the server's own text. */

type Flags = Readonly<Record<string, unknown>>;

export interface StatementColumn {
  name: string;
  datatype?: string;
  isPrimary?: boolean;
  in?: boolean;
  out?: boolean;
}

export interface StatementReference {
  referenceMapping: {
    referencedSchema: string;
    referencedTable: string;
    columns?: ReadonlyArray<{ from: string; to: string }>;
  };
  /** Other relations lead to the same table, whether fields stand for them or not. */
  isShared?: boolean;
  unnest?: boolean;
  reduceToValueOfFieldId?: string;
  rowOwnershipFieldId?: string;
  options?: Flags;
}

export interface StatementField {
  id: string;
  name: string;
  parentReferenceId?: string | null;
  representsReferenceId?: string | null;
  enabled: boolean;
  allowFiltering: boolean;
  allowSorting: boolean;
  noCheck: boolean;
  noUpdate: boolean;
  dbColumn?: StatementColumn;
  objectReference?: StatementReference;
}

export interface StatementObject {
  id: string;
  name: string;
  kind: string;
  options?: Flags;
  rowOwnershipFieldId?: string;
  fields?: StatementField[];
}

export interface PublishedObject {
  servicePath: string;
  schemaPath: string;
  schemaName: string;
  name: string;
  objectType: string;
  requestPath: string;
  enabled?: number;
  requiresAuth?: unknown;
  itemsPerPage?: unknown;
  comments?: string | null;
  mediaType?: string | null;
  crudOperationFormat?: string | null;
  authStoredProcedure?: string | null;
  metadata?: unknown;
}

const escapes: Readonly<Record<string, string>> = { "\n": "\\n", "\r": "\\r" };

/** On one line: editors change the ends of lines. */
export const text = (value: unknown) =>
  `"${String(value).replaceAll(/[\\"\n\r]/g, (sign) => escapes[sign] ?? `\\${sign}`)}"`;

/** Plain paths stand as they are; others are quoted. */
export const pathText = (path: string) =>
  /^\/[\w$.~%-][\w$.~%\-/]*$/.test(path) ? path : quoted(path);

const indent = (level: number) => " ".repeat(4 * level);

/** Nothing when there is no object to begin with. */
export function restObjectStatement(
  published: PublishedObject,
  objects: readonly StatementObject[],
  currentId?: string,
): string | undefined {
  const { name, objectType, requestPath, schemaName, schemaPath, servicePath } = published;
  const isRoutine = ["PROCEDURE", "FUNCTION", "SCRIPT"].includes(objectType);
  const first = objects.find(({ id, kind }) =>
    isRoutine ? kind === "PARAMETERS" : currentId === undefined || id === currentId,
  );
  if (!first) return undefined;
  const lines = [
    `CREATE OR REPLACE REST ${isRoutine ? objectType : "VIEW"} ${pathText(requestPath)}`,
    `${indent(1)}ON SERVICE ${pathText(servicePath)} SCHEMA ${pathText(schemaPath)}`,
    `${indent(1)}AS ${nameText(schemaName, name)}`,
  ];
  if (isRoutine) {
    const blocks = [first, ...objects.filter((object) => object !== first)];
    for (const object of blocks) {
      if (!object.fields) continue;
      const word = object === first ? "PARAMETERS" : "RESULT";
      lines.push(
        `${indent(1)}${word} ${nameText(object.name)} ${braces(object, object !== first)}`,
      );
    }
  } else {
    lines[2] += ` CLASS ${nameText(first.name)}${operationTags(first.options)}`;
    if (first.fields) lines[2] += ` ${braces(first, false)}`;
  }
  return `${[...lines, ...clauses(published)].join("\n")};`;
}

function braces(object: StatementObject, withTypes: boolean): string {
  const block = fieldBlock(object.fields ?? [], undefined, 2, withTypes, object);
  return `{\n${block}\n${indent(1)}}`;
}

function fieldBlock(
  fields: readonly StatementField[],
  parentId: string | undefined,
  level: number,
  withTypes: boolean,
  owner: { rowOwnershipFieldId?: string; reduceToValueOfFieldId?: string },
): string {
  // Without the owner's field, each user would get the rows of all others.
  const needed = new Set([
    owner.rowOwnershipFieldId,
    ...fields.map((one) => one.objectReference?.reduceToValueOfFieldId),
  ]);
  const siblings = fields.filter((one) => (one.parentReferenceId ?? undefined) === parentId);
  const entries = siblings.flatMap((field) => {
    const { enabled, id, name, objectReference: reference } = field;
    if (!reference) {
      // Who reads the statement takes the first column for the one that stands for the row.
      if ((!enabled || owner.reduceToValueOfFieldId) && !needed.has(id)) return [];
      const column = quoted(field.dbColumn?.name ?? "");
      return [`${indent(level)}${quoted(name)}: ${column}${fieldTags(field, owner, withTypes)}`];
    }
    if (!enabled && !reference.unnest) return [];
    const table = tableOf(reference);
    const isShared = siblings.some(
      ({ objectReference: other }) => other && other !== reference && tableOf(other) === table,
    );
    const relation = reference.isShared || isShared ? relationText(reference) : "";
    const isMerged = reference.unnest || reference.reduceToValueOfFieldId;
    const tags = `${isMerged ? " @UNNEST" : ""}${operationTags(reference.options)}${relation}`;
    const below = field.representsReferenceId ?? undefined;
    const block = fieldBlock(fields, below, level + 1, withTypes, reference);
    return [`${indent(level)}${nameText(name)}: ${table}${tags} {\n${block}\n${indent(level)}}`];
  });
  return entries.join(",\n");
}

function tableOf({ referenceMapping }: StatementReference): string {
  const { referencedSchema, referencedTable } = referenceMapping;
  return nameText(...[referencedSchema, referencedTable].filter((part) => part));
}

/** The table alone would not tell which relation is meant: of employees, the one above or those below. */
function relationText({ referenceMapping: { columns } }: StatementReference): string {
  if (!columns) return "";
  const pairs = columns.map(({ from, to }) => `${text(from)}: ${text(to)}`);
  return ` JSON SCHEMA { "columns": { ${pairs.join(", ")} } }`;
}

/** The tags about the value come before those about operations. */
function fieldTags(
  { allowFiltering, allowSorting, dbColumn = { name: "" }, id, noCheck, noUpdate }: StatementField,
  { rowOwnershipFieldId }: { rowOwnershipFieldId?: string },
  withTypes: boolean,
): string {
  const { datatype, in: isIn, isPrimary, out: isOut } = dbColumn;
  const direction = isIn && isOut ? "@INOUT" : isIn ? "@IN" : isOut ? "@OUT" : undefined;
  const tags = [
    direction,
    noCheck && "@NOCHECK",
    allowSorting && "@SORTABLE",
    !allowFiltering && "@NOFILTERING",
    id === rowOwnershipFieldId && "@ROWOWNERSHIP",
    isPrimary && "@KEY",
    withTypes && datatype && `@DATATYPE(${text(datatype)})`,
    noUpdate && "@NOUPDATE",
  ];
  return tags.flatMap((tag) => (tag ? [` ${tag}`] : [])).join("");
}

function operationTags(options: Flags = {}): string {
  return ["Insert", "Update", "Delete", "NoCheck"]
    .filter((name) => options[`dataMappingView${name}`])
    .map((name) => ` @${name.toUpperCase()}`)
    .join("");
}

function clauses(published: PublishedObject): string[] {
  const { authStoredProcedure, comments, crudOperationFormat, enabled, itemsPerPage } = published;
  const { mediaType, metadata, requiresAuth } = published;
  const items = Number(itemsPerPage);
  const procedure = (authStoredProcedure || undefined)
    ?.split(".")
    .map((part) => part.replaceAll("`", ""));
  return [
    enabled === 2 ? "PRIVATE" : enabled ? undefined : "DISABLED",
    requiresAuth ? undefined : "AUTHENTICATION NOT REQUIRED",
    items && items !== 25 ? `ITEMS PER PAGE ${items}` : undefined,
    comments ? `COMMENT ${text(comments)}` : undefined,
    mediaType ? `MEDIA TYPE ${text(mediaType)}` : undefined,
    ["ITEM", "MEDIA"].includes(crudOperationFormat ?? "")
      ? `FORMAT ${crudOperationFormat}`
      : undefined,
    procedure ? `AUTHENTICATION PROCEDURE ${nameText(...procedure)}` : undefined,
    metadata ? `METADATA ${jsonText(metadata)}` : undefined,
  ].flatMap((clause) => (clause ? [`${indent(1)}${clause}`] : []));
}

/** Of the numbers of JSON, the dialect takes only small whole ones and those with an exponent. */
export function jsonText(value: unknown, level = 1): string {
  if (typeof value === "number") {
    const isPlain = Number.isInteger(value) && value >= 0 && value < 2 ** 31;
    return isPlain || String(value).includes("e") ? String(value) : `${value}e0`;
  }
  if (typeof value === "bigint") return `${value}e0`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  const isList = Array.isArray(value);
  const members = isList
    ? value.map((one) => jsonText(one, level + 1))
    : Object.entries(value).map(
        ([name, member]) => `${JSON.stringify(name)}: ${jsonText(member, level + 1)}`,
      );
  const [open, close] = isList ? "[]" : "{}";
  if (members.length === 0) return `${open}${close}`;
  const inner = members.map((one) => `${indent(level + 1)}${one}`).join(",\n");
  return `${open}\n${inner}\n${indent(level)}${close}`;
}
