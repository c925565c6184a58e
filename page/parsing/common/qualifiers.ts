import { unquote } from "../../base/sql-names";
import type { Scanner } from "./scanner";

/** What a dialect's completion tells the qualifier readers about its tokens. */
export interface NameTokens {
  dot: number;
  isIdentifier(type: number): boolean;
  /** The characters that may open a quoted name. */
  quotes?: string;
}

/** What may be listed at a name that has at most one qualifier. */
export enum ShowObjects {
  Schemas = 8,
  Objects = 16,
}

/** What may be listed at a column name. */
export enum ShowColumns {
  Schemas = 1,
  Tables = 2,
  Columns = 4,
}

/**
 * Reads the qualifier before the caret, as in `x.|`. The scanner stands on the caret's token, and
 * is moved.
 */
export function getQualifierInfo(
  scanner: Scanner,
  names: NameTokens,
): { flags: number; qualifier: string } {
  const caret = moveToFirstName(scanner, names, 1);
  const qualifier = readName(scanner, names) ?? "";
  return isDotBefore(caret, scanner, names)
    ? { flags: ShowObjects.Objects, qualifier }
    : { flags: ShowObjects.Schemas | ShowObjects.Objects, qualifier: "" };
}

/** Reads the names before the caret, as in `schema.table.|`. `x.|` may be a schema or a table. */
export function determineSchemaTableQualifier(
  scanner: Scanner,
  names: NameTokens,
): { flags: number; schema: string; table: string } {
  const caret = moveToFirstName(scanner, names, 2);
  const schema = readName(scanner, names) ?? "";
  if (!isDotBefore(caret, scanner, names)) {
    const flags = ShowColumns.Schemas | ShowColumns.Tables | ShowColumns.Columns;
    return { flags, schema: "", table: "" };
  }
  scanner.next();
  const table = readName(scanner, names);
  return table !== undefined && isDotBefore(caret, scanner, names)
    ? { flags: ShowColumns.Columns, schema, table }
    : { flags: ShowColumns.Tables | ShowColumns.Columns, schema, table: schema };
}

/** Moves back over the name being typed and up to `count` names before it. Gives the caret's index. */
function moveToFirstName(scanner: Scanner, names: NameTokens, count: number): number {
  const caret = scanner.tokenIndex;
  const isName = () => names.isIdentifier(scanner.tokenType);
  // At the end of a name the caret's own token is what follows it.
  if (!scanner.is(names.dot) && !isName()) scanner.previous();
  if (caret === 0) return caret;

  if (isName() && scanner.lookBack() === names.dot) scanner.previous();
  for (let i = 0; i < count && scanner.is(names.dot); i++) {
    if (!names.isIdentifier(scanner.lookBack())) break;
    scanner.previous();
    if (i + 1 < count && scanner.lookBack() === names.dot) scanner.previous();
  }
  return caret;
}

function readName(scanner: Scanner, names: NameTokens): string | undefined {
  if (!names.isIdentifier(scanner.tokenType)) return undefined;
  const name = unquote(scanner.tokenText, names.quotes);
  scanner.next();
  return name;
}

const isDotBefore = (caret: number, scanner: Scanner, names: NameTokens) =>
  scanner.is(names.dot) && scanner.tokenIndex < caret;
