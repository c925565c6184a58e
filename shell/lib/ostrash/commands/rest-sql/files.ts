import { readFileSync } from "node:fs";
import { userPath } from "../../user-path";
import type { Work } from "./definition";
import type { Place } from "./place";
import { RestReader } from "./reader";

/** `DUMP REST SERVICE /service AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO "file"` */
export function dumpService(reader: RestReader): Work {
  const service = reader.path();
  reader.expect("AS");
  reader.take("SQL");
  reader.expect("SCRIPT");
  const endpoints = readEndpoints(reader) === "SCHEMA" ? "database" : "all";
  reader.expect("TO");
  const zip = reader.take("ZIP");
  const args = { service, endpoints, zip, file_path: reader.text() };
  return async (place) => void (await place.run("dump.service_sql_script", args));
}

const settings = [
  ["ICON FROM", "icon_path"],
  ["DESCRIPTION", "description"],
  ["PUBLISHER", "publisher"],
] as const;

/** `DUMP REST PROJECT "name" VERSION "1" SERVICE /service INCLUDING ALL ENDPOINTS TO "folder"` */
export function dumpProject(reader: RestReader): Work {
  const about: Record<string, string> = { name: reader.text() };
  reader.expect("VERSION");
  about.version = reader.text();
  const services: Array<{ name: string }> = [];
  while (reader.take("SERVICE")) {
    services.push({ name: reader.path() });
    if (readEndpoints(reader) === "SCHEMA") {
      throw new Error("A REST project has all endpoints of its services: INCLUDING ALL ENDPOINTS.");
    }
  }
  if (services.length === 0) reader.fail();
  if (reader.take("SCHEMA")) {
    throw new Error("A REST project has no tables. Dump the schema on its own.");
  }
  for (;;) {
    const setting = settings.find(([words]) => reader.take(words));
    if (!setting) break;
    about[setting[1]] = reader.text();
  }
  reader.expect("TO");
  const zip = reader.take("ZIP");
  const args = { services, settings: about, zip, destination: reader.text() };
  return async (place) => void (await place.run("dump.service_project", args));
}

function readEndpoints(reader: RestReader): string {
  reader.expect("INCLUDING");
  return reader
    .takeOneOf(
      ...["SCHEMA AND STATIC AND DYNAMIC", "SCHEMA AND STATIC", "SCHEMA", "ALL"].map(
        (words) => `${words} ENDPOINTS`,
      ),
    )
    .replace(" ENDPOINTS", "");
}

/** Runs the statements of a file, such as a dumped service. */
export function loadService(
  reader: RestReader,
  read: (reader: RestReader) => (place: Place) => Promise<unknown>,
): Work {
  const target = reader.take("AS") ? reader.path() : undefined;
  reader.expect("FROM");
  const path = reader.text();
  return async (place) => {
    const script = new RestReader(readFileSync(userPath(path), "utf8"));
    if (target !== undefined) script.renameService(target);
    const all: Array<ReturnType<typeof read>> = [];
    while (!script.is("end")) {
      // A file could load itself.
      if (script.take("LOAD")) throw new Error("A script of a REST service loads no others.");
      all.push(read(script));
      if (!script.take(";")) script.end();
    }
    for (const work of all) await work(place);
  };
}
