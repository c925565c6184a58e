import { readNamed } from "../../user-path";
import { clausesOf, readClauses, withClauses } from "./clauses";
import { findSet, readSetChoice, type SetChoice } from "./content-sets";
import { type Definition, put } from "./definition";
import type { Found, Place } from "./place";

interface FileChoice {
  path: string;
  set: SetChoice;
}

export async function findFile(
  place: Place,
  { path, set }: FileChoice,
): Promise<Found | undefined> {
  const { id } = await findSet(place, set);
  const all: Found[] = await place.run("list.content_files", { content_set_id: id });
  return all.find((one) => one.request_path === path);
}

export const contentFile: Definition = {
  create: (reader, mode) => {
    const choice = { path: reader.path(), set: readSetChoice(reader, "ON") };
    const file = reader.take("FROM") ? reader.file() : undefined;
    const isBinary = file === undefined && reader.take("BINARY");
    if (file === undefined) reader.expect("CONTENT");
    const written = file === undefined ? reader.text() : "";
    const encoded = isBinary ? written.replaceAll(/\s/g, "") : "";
    if (encoded.length % 4 > 0 || !/^[A-Za-z\d+/]*={0,2}$/.test(encoded)) {
      throw new Error("BINARY CONTENT must be written in base64.");
    }
    const usual = { enabled: 1, requires_auth: false, options: null };
    const value = withClauses(usual, readClauses(reader, clausesOf.contentFile));
    return async (place) => {
      const { id } = await findSet(place, choice.set);
      const store = () => {
        const bytes = file === undefined ? Buffer.from(written) : readNamed(file);
        const content = isBinary ? encoded : bytes.toString("base64");
        const where = { content_set_id: id, request_path: choice.path };
        return place.run("add.content_file", { ...value, ...where, content });
      };
      const held = await findFile(place, choice);
      await put(`REST content file ${choice.path}`, held, mode, { add: store, update: store });
    };
  },
  alter: (reader) => reader.fail(),
  drop: (reader) => {
    const path = reader.path();
    const set = readSetChoice(reader, "FROM");
    return async (place) => {
      const found = await findFile(place, { path, set });
      return found && ["delete.content_file", { content_file_id: found.id }];
    };
  },
};
