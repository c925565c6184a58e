/**
 * A request path as it stands in an address. Clients encode more or fewer signs: `isEncoded` paths become
 * alike, too. The commas between keys are left. Stars are not: in code for clients they could end a comment.
 */
export function addressPath(path: string, isEncoded = false): string {
  const encoded = path.replaceAll(/[^/,]+/g, (part) =>
    encodeURIComponent(isEncoded ? decodeURIComponent(part) : part),
  );
  return encoded.replaceAll("*", "%2A");
}

/** Whether requests for something at one path reach what lies at another one instead. The longest path wins. */
export const isBelow = (path: string, upper: string) =>
  addressPath(path).startsWith(`${addressPath(upper)}/`);
