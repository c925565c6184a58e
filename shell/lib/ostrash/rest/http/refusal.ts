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
