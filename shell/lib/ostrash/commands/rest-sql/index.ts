import { isAbsolute } from "node:path";
import type { Request } from "../../request";
import { metadataSchema } from "../../rest/metadata/tables";
import type { ModuleSession } from "../../sessions/module-sessions";
import { PacketWriter } from "../../sessions/packet-writer";
import type { CommandContext } from "../command";
import { clausesOf, readClauses, withClauses } from "./clauses";
import type { Work } from "./definition";
import { definitions } from "./definitions";
import { dumpProject, dumpService, loadService } from "./files";
import { Missing, missing, Place } from "./place";
import { RestReader } from "./reader";
import { changeGrants, shownOfRoles } from "./roles";
import { cloneService } from "./services";
import { shown, type Table } from "./showing";

const blank = String.raw`(?:\s|(?:#|--\s)[^\n]*(?:\n|$)|\/\*(?!!)(?:[^*]|\*(?!\/))*\*\/)`;

/** "REST" alone can be a name: `USE rest`, `GRANT rest TO eve`. */
const beginnings = [
  "(?:CREATE(?: OR REPLACE)?|SHOW(?: CREATE)?|ALTER|DROP|CONFIGURE|CLONE|DUMP) REST",
  "USE REST (?:SERVICE|SCHEMA|DATABASE)",
  "LOAD REST (?:SERVICE|PROJECT)",
  "(?:GRANT|REVOKE) REST (?:ROLE|CREATE|READ|UPDATE|DELETE)",
].map((words) => words.replaceAll(" ", `${blank}+`));

const restStatement = new RegExp(`^${blank}*(?:${beginnings.join("|")})\\b`, "i");

/** Whether a statement is about REST services, of which the server itself knows nothing. */
export const isRestStatement = (sql: string) => restStatement.test(sql);

/** Runs such a statement. Its result goes to the page like that of any other. */
export async function runRestStatement(
  sql: string,
  session: ModuleSession,
  context: CommandContext,
  request: Request,
  isFromScript = false,
): Promise<void> {
  const reader = new RestReader(sql);
  // The others change nothing but files, make the tables that hold all the rest, or are one change anyway.
  const isChange = !["SHOW", "DUMP", "CONFIGURE", "LOAD", "CLONE"].some((words) =>
    reader.isNext(words),
  );
  const work = readStatement(reader);
  // Nothing is done before all of it is understood.
  reader.end();
  // What commands tell of their progress would be taken for rows.
  const silent: Request = Object.assign(Object.create(request), { send: () => {} });
  const place = new Place(session, context, silent);
  // Whoever types a statement means what it names.
  if (isFromScript) await place.allow(reader);
  // It measures the time from here on.
  const writer = new PacketWriter(
    1000,
    (json) => request.sendJson([Buffer.from(json)]),
    () => {},
  );
  const done = isChange ? place.together(work) : work(place);
  const table = (await done.catch((error: Error) => {
    if (!error.message.includes(`Unknown database '${metadataSchema}'`)) throw error;
    throw new Error("This server has no REST services yet. Start with CONFIGURE REST METADATA.");
  })) as Table | undefined;
  if (table) {
    writer.columns(table.names.map((name) => ({ name, type: "STRING", length: 0 })));
    for (const row of table.rows) writer.row(row);
  }
  writer.end({ rowsAffected: 0 });
}

function readStatement(reader: RestReader): (place: Place) => Promise<unknown> {
  if (reader.take("SHOW")) {
    const all = { ...shown, ...shownOfRoles };
    const words = Object.keys(all).find((each) => takeKind(reader, each));
    return words === undefined ? notSupported() : all[words](reader);
  }
  if (reader.take("CONFIGURE REST METADATA")) return configure(reader);
  if (reader.take("USE REST")) return use(reader);
  if (reader.take("CLONE REST SERVICE")) return cloneService(reader);
  if (reader.take("GRANT REST")) return changeGrants(reader, true);
  if (reader.take("REVOKE REST")) return changeGrants(reader, false);
  if (reader.take("LOAD REST PROJECT FROM")) {
    if (!reader.take("ZIP")) reader.take("URL");
    const source = reader.text();
    if (source.startsWith("~") || isAbsolute(source)) reader.files.push(source);
    return async (place) => void (await place.run("load.service_project", { source }));
  }
  if (reader.take("LOAD REST SERVICE")) return loadService(reader, readStatement);
  if (reader.take("DUMP REST SERVICE")) return dumpService(reader);
  if (reader.take("DUMP REST PROJECT")) return dumpProject(reader);
  const verb = ["CREATE OR REPLACE", "CREATE", "ALTER", "DROP"].find((each) => reader.take(each));
  reader.take("REST");
  const kind = Object.keys(definitions).find((each) => takeKind(reader, each));
  if (verb === undefined || kind === undefined) return notSupported();
  const definition = definitions[kind];
  if (verb === "ALTER") return definition.alter(reader);
  if (verb === "DROP") {
    const isOptional = reader.take("IF EXISTS");
    const find = definition.drop(reader);
    return async (place) => {
      const found = await find(place).catch((error) => {
        // Of what is in nothing, nothing is left.
        if (!isOptional || !(error instanceof Missing)) throw error;
      });
      if (found) await place.run(...found);
      else if (!isOptional) missing(`REST ${kind.toLowerCase()} of that name`);
    };
  }
  if (verb !== "CREATE") return definition.create(reader, "replace");
  return definition.create(reader, reader.take("IF NOT EXISTS") ? "keep" : "fail");
}

/** Some kinds have a longer form, too. */
function takeKind(reader: RestReader, words: string): boolean {
  const forms = [
    words,
    ...["DATA MAPPING VIEW", "DATA VIEW", "MAPPING VIEW"].map((long) =>
      words.replace("VIEW", long),
    ),
    words.replace("AUTH ", "AUTHENTICATION "),
    words.replace("STATUS", "METADATA STATUS"),
  ];
  return forms.some((form) => reader.take(form));
}

function notSupported(): never {
  throw new Error("This statement on REST services is not supported.");
}

function configure(reader: RestReader): Work {
  const values = readClauses(reader, clausesOf.configuration);
  return async (place) => {
    const status = await place.run("status");
    const options = await place.run("get.configuration_options");
    const { enabled, ...changed } = withClauses({ options }, values);
    const wasEnabled = !status.service_configured || status.service_enabled;
    const enable_kalo = enabled === undefined ? wasEnabled : enabled === 1;
    await place.run("configure", { ...changed, enable_kalo });
  };
}

function use(reader: RestReader): Work {
  const servicePath = reader.take("SERVICE") ? reader.path() : undefined;
  const schemaPath = reader.take("SCHEMA") ? reader.path() : undefined;
  return async (place) => {
    const { id } = await place.service(servicePath);
    const choice = { schema: schemaPath, service: servicePath };
    const schema = schemaPath === undefined ? undefined : await place.schema(choice);
    await place.run("set.current_service", { service_id: id });
    place.use(schema);
  };
}
