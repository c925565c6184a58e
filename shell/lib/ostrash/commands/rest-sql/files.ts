import { isZip, unzip } from "../../rest/zip";
import { readNamed } from "../../user-path";
import type { Work } from "./definition";
import type { Place } from "./place";
import { RestReader } from "./reader";
import type { Table } from "./showing";

/** `DUMP REST SERVICE /service AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO "file"` */
export function dumpService(reader: RestReader): Work {
  const service = reader.path();
  reader.expect("AS");
  reader.take("SQL");
  reader.expect("SCRIPT");
  const endpoints = readEndpoints(reader);
  reader.expect("TO");
  const zip = reader.take("ZIP");
  const args = { service, endpoints, zip, file_path: reader.file() };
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
  const services: Array<{ name: string; endpoints: string }> = [];
  while (reader.take("SERVICE")) {
    services.push({ name: reader.path(), endpoints: readEndpoints(reader) });
  }
  if (services.length === 0) reader.fail();
  if (reader.take("SCHEMA")) {
    throw new Error("A REST project has no tables. Dump the schema on its own.");
  }
  for (;;) {
    const setting = settings.find(([words]) => reader.take(words));
    if (!setting) break;
    about[setting[1]] = setting[1] === "icon_path" ? reader.file() : reader.text();
  }
  reader.expect("TO");
  const zip = reader.take("ZIP");
  const args = { services, settings: about, zip, destination: reader.file() };
  return async (place) => void (await place.run("dump.service_project", args));
}

/** Files are the static ones. */
function readEndpoints(reader: RestReader): "database" | "all" {
  reader.expect("INCLUDING");
  const all = ["SCHEMA", "SCHEMA AND STATIC", "SCHEMA AND STATIC AND DYNAMIC", "ALL"];
  const found = reader.takeOneOf(...all.map((words) => `${words} ENDPOINTS`));
  return found === "SCHEMA ENDPOINTS" ? "database" : "all";
}

/** In bytes, unpacked. */
const largestScript = 500 << 20;

/** A dumped service can lie in a ZIP file. */
function readScript(path: string): string {
  const content = readNamed(path);
  if (!isZip(content)) return content.toString();
  const scripts = [...unzip(content, largestScript)].filter(([name]) => /\.sql$/i.test(name));
  if (scripts.length !== 1) throw new Error(`"${path}" does not hold one SQL script.`);
  return scripts[0][1].toString();
}

/**
 * Users and their logins are of all services, and whoever wrote the script could be one. So are roles: new ones
 * are nobody's yet, but those that are there already stay as they are.
 */
function isPart(script: RestReader): boolean {
  const isOfAll =
    script.isNext("CREATE OR REPLACE REST ROLE") ||
    ["USER", "AUTH", "AUTHENTICATION"].some((kind) =>
      ["CREATE", "CREATE OR REPLACE"].some((verb) => script.isNext(`${verb} REST ${kind}`)),
    );
  return script.isNext("CREATE")
    ? !isOfAll
    : script.isNext("GRANT") && !script.isNext("GRANT REST ROLE");
}

/** Makes a service as it was dumped. */
export function loadService(
  reader: RestReader,
  read: (reader: RestReader) => (place: Place) => Promise<unknown>,
): (place: Place) => Promise<Table | undefined> {
  const target = reader.take("AS") ? reader.path() : undefined;
  reader.expect("FROM");
  const path = reader.file();
  return async (place) => {
    const script = new RestReader(readScript(path));
    if (target !== undefined) script.renameService(target);
    const { service } = script;
    // With wildcards, it would stand for others in what roles may do.
    if (service === undefined || /[*?]/.test(service))
      throw new Error(`"${path}" makes no REST service.`);
    const all: Array<ReturnType<typeof read>> = [];
    while (!script.is("end")) {
      if (!isPart(script))
        throw new Error("A script of a REST service only makes what belongs to it.");
      all.push(read(script));
      if (!script.take(";")) script.end();
    }
    await place.allow(script);
    // Whoever types its path means it.
    if (target === undefined) await place.allowChange(service);
    const notes: unknown[] = [];
    await place.load(service, async (inner) => {
      for (const work of all) {
        const told = (await work(inner)) as Table | undefined;
        notes.push(...(told?.rows.flat() ?? []));
      }
    });
    // Each grant of a role says the same.
    const rows = Array.from(new Set(notes), (note) => [note]);
    return rows.length > 0 ? { names: ["note"], rows } : undefined;
  };
}
