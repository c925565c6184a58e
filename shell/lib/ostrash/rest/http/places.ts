import { isRecord } from "../../arguments";
import type { MetadataRow } from "../metadata/metadata";
import { addressPath } from "./address-path";
import type { Catalog, ServedService } from "./catalog";
import { contentType, indexNames } from "./content";

/** Outside the services, files can be defined by their text, or stand for a path within a service. */
export function placeOf(pathname: string, { isEnabled, options, services }: Catalog) {
  if (!isEnabled || longestAt(pathname, services)) return { pathname };
  const wanted = decodeURIComponent(pathname.slice(1));
  for (const name of wanted === "" ? indexNames(options) : [wanted]) {
    const text = textIn(options.defaultStaticContent, name);
    if (text !== undefined) {
      return { pathname, content: { type: contentType(name), content: Buffer.from(text) } };
    }
    const target = textIn(options.defaultRedirects, name);
    if (target !== undefined) return { pathname: addressPath(target) };
  }
  return { pathname };
}

function textIn(texts: unknown, name: string): string | undefined {
  const text = isRecord(texts) && Object.hasOwn(texts, name) ? texts[name] : undefined;
  return typeof text === "string" ? text : undefined;
}

export const serviceAt = (path: string, { isEnabled, services }: Catalog) =>
  isEnabled ? longestAt(path, services) : undefined;

/** The longest path wins, since one thing may stand below another. */
export function longestAt<Served extends { path: string }>(
  path: string,
  all: Served[],
): Served | undefined {
  return all
    .filter((one) => path === one.path || path.startsWith(`${one.path}/`))
    .toSorted((one, other) => other.path.length - one.path.length)[0];
}

/** What a request for metadata is about, where it is no object: a schema, or the service itself. */
export function schemaAt(path: string, { row, schemas }: ServedService): MetadataRow | undefined {
  const place = path.slice(0, -"/_metadata".length);
  return place === "" ? row : schemas.find(({ request_path }) => request_path === place);
}
