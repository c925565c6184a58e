/**
 * A request path as it stands in an address. Clients encode more or fewer signs: `isEncoded` paths become
 * alike, too. The commas between keys are left.
 */
export function addressPath(path: string, isEncoded = false): string {
  return path.replaceAll(/[^/,]+/g, (part) =>
    encodeURIComponent(isEncoded ? decodeURIComponent(part) : part),
  );
}
