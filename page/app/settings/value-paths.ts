export type NestedValues = Record<string, unknown>;

/**
 * Finds the object that holds the last segment of a dot path. `create` makes what is missing on the
 * way; without it an unknown path leads into an empty object.
 */
export function objectForKey(
  values: NestedValues,
  path: string,
  create: boolean,
): { target: NestedValues; key: string } {
  const segments = path.split(".");
  const key = segments.pop()!;
  let target = values;
  for (const segment of segments) {
    if (!target[segment]) {
      if (!create) return { target: {}, key };
      target[segment] = {};
    }
    target = target[segment] as NestedValues;
  }
  return { target, key };
}
