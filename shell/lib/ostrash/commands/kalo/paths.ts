import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";

/** A request path stands for one thing among its neighbours. */
export function checkPath(
  { id, request_path: path }: Record<string, unknown>,
  neighbours: MetadataRow[],
): void {
  if (typeof path !== "string" || !/^\/[^/]/.test(path)) {
    throw new Error('A request path must begin with "/" and have a name.');
  }
  checkParts(path);
  if (neighbours.some((other) => other.request_path === path && other.id !== id)) {
    throw new Error(`The request path ${path} is already used.`);
  }
}

/**
 * What roles may do at a path they may do at the one that it becomes. Of the paths in `place`, the last one
 * changes. Wildcards stay: they mean whatever matches.
 */
export async function moveGrants(
  metadata: RestMetadata,
  place: Record<string, unknown>,
  target: unknown,
): Promise<void> {
  const [column, former] = Object.entries(place).at(-1) ?? [];
  if (!column || typeof target !== "string" || target === former) return;
  for (const { id, ...grant } of await metadata.list("role_privilege")) {
    const isMeant = Object.entries(place).every(([name, path]) => grant[name] === path);
    if (isMeant) await metadata.update("role_privilege", id, { [column]: target });
  }
}

/** Nobody can ask for a part without a name. */
export function checkParts(path: string): void {
  if (path.endsWith("/")) throw new Error(`The request path ${path} must not end with "/".`);
  if (path.includes("//")) throw new Error(`The request path ${path} must not hold "//".`);
}

export function checkItemsPerPage({ items_per_page: items }: Record<string, unknown>): void {
  if (items === undefined || items === null) return;
  if (!Number.isSafeInteger(items) || Number(items) <= 0) {
    throw new Error("The number of items per page must be a whole number above 0.");
  }
}
