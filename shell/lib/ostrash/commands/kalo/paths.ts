import type { MetadataRow } from "../../rest/metadata/metadata";

/** A request path stands for one thing among its neighbours. */
export function checkPath(
  { id, request_path: path }: Record<string, unknown>,
  neighbours: MetadataRow[],
): void {
  if (typeof path !== "string" || !/^\/[^/]/.test(path)) {
    throw new Error('A request path must begin with "/" and have a name.');
  }
  if (neighbours.some((other) => other.request_path === path && other.id !== id)) {
    throw new Error(`The request path ${path} is already used.`);
  }
}

export function checkItemsPerPage({ items_per_page: items }: Record<string, unknown>): void {
  if (items === undefined || items === null) return;
  if (!Number.isSafeInteger(items) || Number(items) <= 0) {
    throw new Error("The number of items per page must be a whole number above 0.");
  }
}
