import { clausesOf, noTexts, readClauses, withClauses } from "./clauses";
import { type Definition, put } from "./definition";
import { type Found, missing, type Place, readNewPath, readServiceChoice } from "./place";
import type { RestReader } from "./reader";

/** Without IGNORE, as the page proposes: packages and hidden files are for nobody else. */
const usuallyIgnored = "*node_modules/*, */.*";

export const contentSet: Definition = {
  create: (reader, mode) => {
    const path = reader.path();
    const servicePath = readServiceChoice(reader, "ON");
    const folder = reader.take("FROM") ? reader.file() : undefined;
    const usual = { enabled: 1, requires_auth: true, ignore_list: usuallyIgnored, ...noTexts };
    const value = withClauses(usual, readClauses(reader, clausesOf.contentSet));
    return async (place) => {
      const { id } = await place.service(servicePath);
      const [held] = await place.run("list.content_sets", { service_id: id, request_path: path });
      const add = () => {
        const where = { service_id: id, request_path: path, content_dir: folder };
        return place.run("add.content_set", { ...value, ...where, replace_existing: true });
      };
      // Without a folder, the files stay.
      const update = ({ id: set }: Found) =>
        folder === undefined
          ? place.run("update.content_set", { content_set_id: set, value })
          : add();
      await put(`REST content set ${path}`, held, mode, { add, update });
    };
  },
  alter: (reader) => {
    const choice = { path: reader.path(), service: readServiceChoice(reader, "ON") };
    const target = readNewPath(reader);
    const values = readClauses(reader, clausesOf.heldContentSet);
    return async (place) => {
      const { id, options } = await findSet(place, choice);
      const value = withClauses({ options }, values);
      if (target !== undefined) value.request_path = target;
      await place.run("update.content_set", { content_set_id: id, value });
    };
  },
  drop: (reader) => {
    const path = reader.path();
    const servicePath = readServiceChoice(reader, "FROM");
    return async (place) => {
      const { id } = await place.service(servicePath);
      const [held] = await place.run("list.content_sets", { service_id: id, request_path: path });
      return held && ["delete.content_set", { content_set_id: held.id }];
    };
  },
};

export interface SetChoice {
  service?: string;
  path: string;
}

/** `ON SERVICE /service CONTENT SET /set`, where the service can be left out. */
export function readSetChoice(reader: RestReader, ...words: string[]): SetChoice {
  reader.takeOneOf(...words);
  if (reader.take("CONTENT SET")) return { path: reader.path() };
  reader.take("SERVICE");
  const service = reader.path();
  reader.expect("CONTENT SET");
  return { service, path: reader.path() };
}

export async function findSet(place: Place, { path, service }: SetChoice): Promise<Found> {
  const { id } = await place.service(service);
  const [found] = await place.run("list.content_sets", { service_id: id, request_path: path });
  return found ?? missing(`REST content set ${path}`);
}
