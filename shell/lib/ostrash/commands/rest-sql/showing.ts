/*
 * Answers the SHOW statements for services, schemas, objects, content, apps and users. The words
 * behind SHOW select an entry that reads the rest of the statement and returns a function, which
 * fetches items from the place and lays them out as a table. Small builders cover the repeated
 * shapes: listings of a service, listings of database objects, and statements that create
 * something again. Roles are not among the entries here.
 */
import { addressPath } from "../../rest/http/address-path";
import { findFile } from "./content-files";
import { findSet, readSetChoice } from "./content-sets";
import {
  type Found,
  findApp,
  findUser,
  missing,
  type Place,
  readSchemaChoice,
  readServiceChoice,
  type SchemaChoice,
} from "./place";
import type { RestReader } from "./reader";

export interface Table {
  names: string[];
  rows: unknown[][];
}

/**
 * Two stages: the outer call takes words from the reader, the inner one asks the place. Nothing
 * may be read from the reader in the second stage.
 */
export type Show = (reader: RestReader) => (place: Place) => Promise<Table>;

/**
 * The keys of columns become the headings, and their order is the order of the cells. A missing
 * value becomes null, while 0, false and an empty text stay as they are.
 */
export function table(items: Found[], columns: Record<string, (item: Found) => unknown>): Table {
  const readers = Object.values(columns);
  return {
    names: Object.keys(columns),
    rows: items.map((item) => readers.map((read) => read(item) ?? null)),
  };
}

const from = ["ON", "FROM"];
const yes = (value: unknown) => (value ? "YES" : "NO");
/**
 * The number serves as an index: 0 gives DISABLED, 1 ENABLED and 2 PRIVATE. Another number gives
 * undefined, which table turns into null.
 */
const access = ({ enabled }: Found) => ["DISABLED", "ENABLED", "PRIVATE"][enabled];
const path = (item: Found) => item.request_path;
const login = (item: Found) => yes(item.requires_auth);

/** As a browser takes it. */
function address(service: string, ...paths: string[]): string {
  // Protocol and machine are split off so that addressPath gets the path alone. A service without
  // them falls back to an empty machine and counts as path entirely. With "/app", "/s" and "/film"
  // the joined path is "/app/s/film".
  const [, machine, path] = /^(\w+:\/\/[^/]*)(.*)$/s.exec(service) ?? ["", "", service];
  return `${machine}${addressPath([path, ...paths].join(""))}`;
}

/**
 * For listings that need nothing but an optional service, introduced by ON or FROM. The path stays
 * undefined if left out, and each listing decides what that means.
 */
const ofService =
  (read: (place: Place, servicePath?: string) => Promise<Table>): Show =>
  (reader) => {
    const servicePath = readServiceChoice(reader, ...from);
    return (place) => read(place, servicePath);
  };

const objects =
  (...types: string[]): Show =>
  (reader) => {
    const choice = readSchemaChoice(reader, ...from);
    return async (place) =>
      table(await place.objects(choice, types), {
        request_path: path,
        object: (one) => `${one.schema_name}.${one.name}`,
        operations: (one) => one.crud_operations.join(", "),
        access,
        requires_auth: login,
        // The address is put together from three levels: the service's, the schema's and the
        // object's own path.
        url: (one) => address(one.host_ctx, one.schema_request_path, one.request_path),
      });
  };

/** The statement that makes something again. */
const statementOf =
  (
    kind: string,
    name: string,
    find: (reader: RestReader) => (place: Place) => Promise<Found>,
  ): Show =>
  (reader) => {
    // This has to come first, because it takes the name and place that stand before INCLUDING
    // SCHEMA ENDPOINTS.
    const work = find(reader);
    const include_database_endpoints = reader.take("INCLUDING SCHEMA ENDPOINTS");
    return async (place) => {
      // The name shapes both argument and command: "db_object" gives db_object_id and
      // get.db_object_create_statement. The flag is sent for each kind, whether or not the words
      // were written.
      const args = { [`${name}_id`]: (await work(place)).id, include_database_endpoints };
      const text = await place.run(`get.${name}_create_statement`, args);
      return { names: [`CREATE REST ${kind}`], rows: [[text]] };
    };
  };

/**
 * The kind is the word used in the heading and the message, while the types limit the search. They
 * differ for VIEW, which finds tables as well as views.
 */
const objectStatement = (kind: string, ...types: string[]) =>
  statementOf(kind, "db_object", (reader) => {
    const wanted = reader.path();
    const choice: SchemaChoice = readSchemaChoice(reader, ...from);
    return async (place) =>
      (await place.object(wanted, choice, types)) ??
      missing(`REST ${kind.toLowerCase()} ${wanted}`);
  });

/** What can be shown, by the words behind SHOW. */
export const shown: Readonly<Record<string, Show>> = {
  "CREATE REST SERVICE": statementOf("SERVICE", "service", (reader) => {
    const servicePath = reader.optionalPath();
    return (place) => place.service(servicePath);
  }),
  "CREATE REST SCHEMA": statementOf("SCHEMA", "schema", (reader) => {
    const schema = reader.optionalPath();
    const service = readServiceChoice(reader, ...from);
    return (place) => place.schema({ schema, service });
  }),
  "CREATE REST VIEW": objectStatement("VIEW", "TABLE", "VIEW"),
  "CREATE REST PROCEDURE": objectStatement("PROCEDURE", "PROCEDURE"),
  "CREATE REST FUNCTION": objectStatement("FUNCTION", "FUNCTION"),
  "CREATE REST CONTENT SET": statementOf("CONTENT SET", "content_set", (reader) => {
    // The path is read before the service because the properties are evaluated in this order,
    // which is also that of the statement.
    const choice = { path: reader.path(), service: readServiceChoice(reader, ...from) };
    return (place) => findSet(place, choice);
  }),
  "CREATE REST CONTENT FILE": statementOf("CONTENT FILE", "content_file", (reader) => {
    const choice = { path: reader.path(), set: readSetChoice(reader, ...from) };
    return async (place) =>
      (await findFile(place, choice)) ?? missing(`REST content file ${choice.path}`);
  }),
  "CREATE REST AUTH APP": statementOf("AUTH APP", "auth_app", (reader) => {
    const name = reader.name();
    return async (place) =>
      (await findApp(place, name)) ?? missing(`REST authentication app "${name}"`);
  }),
  "CREATE REST USER": statementOf("USER", "user", (reader) => {
    const name = reader.name();
    reader.expect("@");
    const app = reader.name();
    return async (place) => (await findUser(place, name, app)) ?? missing(`REST user "${name}"`);
  }),
  "REST STATUS": () => async (place) =>
    table([await place.run("status")], {
      // The status is a single item, wrapped in a list so that table makes one row of it.
      configured: (status) => yes(status.service_configured),
      enabled: (status) => yes(status.service_enabled),
      services: (status) => String(status.service_count),
      metadata_version: (status) => status.current_metadata_version,
    }),
  "REST SERVICES": () => async (place) =>
    table(await place.run("list.services"), {
      request_path: (one) => one.full_service_path,
      name: (one) => one.name,
      access,
      published: (one) => yes(one.published),
      current: (one) => yes(one.is_current),
      url: (one) => address(one.host_ctx),
    }),
  "REST SCHEMAS": ofService(async (place, service) =>
    table(await place.schemas(service), {
      request_path: path,
      schema_name: (one) => one.name,
      access,
      requires_auth: login,
    }),
  ),
  "REST VIEWS": objects("TABLE", "VIEW"),
  "REST PROCEDURES": objects("PROCEDURE"),
  "REST FUNCTIONS": objects("FUNCTION"),
  "REST CONTENT SETS": ofService(async (place, servicePath) => {
    // The service itself is needed, not just its id, as its host_ctx begins the address of each
    // set.
    const service = await place.service(servicePath);
    return table(await place.run("list.content_sets", { service_id: service.id }), {
      request_path: path,
      access,
      requires_auth: login,
      url: (one) => address(service.host_ctx, one.request_path),
    });
  }),
  "REST AUTH APPS": ofService(async (place, servicePath) => {
    // Without a service the filter is empty, so the list is not limited to one. The content sets
    // above, in contrast, ask the place for a service even then.
    const where = servicePath ? { service_id: (await place.service(servicePath)).id } : {};
    return table(await place.run("list.authentication_apps", where), {
      name: (one) => one.name,
      vendor: (one) => one.auth_vendor,
      enabled: (one) => yes(one.enabled),
      comments: (one) => one.description,
    });
  }),
  "REST CONTENT FILES": (reader) => {
    const choice = readSetChoice(reader, ...from);
    return async (place) => {
      const set = await findSet(place, choice);
      // The set supplies the middle part of each address and the service its beginning, so both
      // are fetched before the files are listed.
      const { host_ctx } = await place.service(choice.service);
      return table(await place.run("list.content_files", { content_set_id: set.id }), {
        request_path: path,
        size: (one) => String(one.size),
        access,
        url: (one) => address(host_ctx, set.request_path, one.request_path),
      });
    };
  },
};
