import { EngineError, errorCode } from "../../engines/engine";
import { sameName } from "../../engines/ostra/types/names";
import type { MappedTable } from "./mapping";

/** Why a request is not served, in the words and with the number that its sender gets. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** What only the developer of the service is told. */
    readonly reason?: string,
  ) {
    super(message);
  }
}

export const notFound = () => new Refusal(404, "There is nothing at this address.");

/** Names of the database are nothing for clients. */
export const somethingGone = (reason?: string) =>
  new Refusal(500, "The service needs something of its database that is gone.", reason);

export const refused = ({ table }: MappedTable, what: string) =>
  new Refusal(400, `Rows of ${table} cannot be ${what} here.`);

export const fixed = (field: string) => new Refusal(400, `The field "${field}" cannot be updated.`);

/** Fields that are taken for a key may be only a part of it. */
export function checkOne({ table }: MappedTable, count: number): void {
  if (count > 1) throw new Refusal(400, `The key names several rows of ${table}.`);
}

/** What a request can help, or that the same one may succeed later, by the server's numbers. */
const problems: Record<string, { status?: number; codes: readonly number[] }> = {
  "A value is missing": { codes: [1048, 1364] },
  "A value does not fit": { codes: [1264, 1265, 1292, 1366, 1406, 1525, 3140, 3819] },
  "A value is taken already": { codes: [1062] },
  "Other rows still need this one": { codes: [1451] },
  "A row that is named does not exist": { codes: [1452] },
  "The database cannot do this now. Try again later": {
    status: 503,
    codes: [errorCode.lockWaitTimeout, errorCode.rolledBack, errorCode.sessionLost],
  },
};

/** Something that was published is gone, or has another name or other parameters. No request can help that. */
const lost: readonly number[] = [1049, 1054, 1146, 1305, 1318];

/** A column, parameter or key as the server calls it, with the name of its field if clients know it. */
export interface NamedField {
  column: string;
  name?: string;
}

/**
 * Why a request failed. Of an error of the database, clients get the kind, and their own name of the field: what
 * the server says could hold names and values that are left out.
 */
export function refusalOf(error: unknown, fields: NamedField[] = []): Refusal {
  if (error instanceof Refusal) return error;
  // A percent sign in the address that stands for nothing.
  if (error instanceof URIError) return new Refusal(400, "The address is not valid.");
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof EngineError)) return new Refusal(500, message);
  const { code, isOwnText } = error;
  // It is meant for whoever has called.
  if (isOwnText) return new Refusal(400, message);
  if (lost.includes(code)) return somethingGone(message);
  const [problem, { status = 400 } = {}] =
    Object.entries(problems).find(([, { codes }]) => codes.includes(code)) ?? [];
  if (!problem) return new Refusal(400, "The database has refused this request.", message);
  // The server quotes it last, behind the value. Several can be called so.
  const [, quoted = ""] = /(?:column|field|key) '([^']*)'(?: doesn't)?[^']*$/i.exec(message) ?? [];
  const meant = new Set(
    fields.filter(({ column }) => sameName(column, quoted)).map(({ name }) => name),
  );
  const [name] = meant;
  const told = meant.size === 1 && name !== undefined ? `${problem}: "${name}".` : `${problem}.`;
  return new Refusal(status, told, message);
}
