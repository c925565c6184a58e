import { isRecord } from "../../arguments";
import type { MetadataRow, RestMetadata } from "../metadata/metadata";
import { addressPath } from "./address-path";
import { type MappedColumn, type MappedTable, mappedColumn, mappedTable } from "./mapping";

/** All that the HTTP service needs to know of what is published, read at once. */
export interface Catalog {
  version: unknown;
  isEnabled: boolean;
  /** Of all services. */
  options: Record<string, unknown>;
  services: ServedService[];
  users: MetadataRow[];
  userRoles: MetadataRow[];
  roles: MetadataRow[];
  privileges: MetadataRow[];
}

export interface ServedService {
  row: MetadataRow;
  /** Below the address of the machine. */
  path: string;
  authPath: string;
  options: Record<string, unknown>;
  apps: MetadataRow[];
  objects: ServedObject[];
  contentSets: Array<{ row: MetadataRow; path: string }>;
  schemas: MetadataRow[];
}

export interface ServedObject {
  row: MetadataRow;
  schema: MetadataRow;
  /** Below the service. */
  path: string;
  requiresAuth: boolean;
  itemsPerPage: number;
  /** In code for clients. A language in small letters can have one of its own. */
  classNames: { usual: string; [language: string]: string };
  table?: MappedTable;
  routine?: ServedRoutine;
}

export interface ServedRoutine {
  schema: string;
  name: string;
  isFunction: boolean;
  isTask: boolean;
  /** Those that clients know. */
  parameters: MappedColumn[];
  /** Parameters that clients are not to know. */
  leftOut: string[];
  /** The parameter that takes the id of the user who calls. */
  owner?: MappedTable["owner"];
  /** What each result set is called, and the names of its columns. */
  results: Array<{ name: string; columns: MappedColumn[] }>;
}

const usualItemsPerPage = 25;

export async function readCatalog(metadata: RestMetadata): Promise<Catalog> {
  const config = await metadata.config();
  const [schemas, dbObjects, definitions, apps, links, contentSets] = [
    await metadata.list("db_schema"),
    await metadata.list("db_object"),
    await metadata.list("object"),
    await metadata.list("auth_app"),
    await metadata.list("service_auth_app"),
    await metadata.list("content_set"),
  ];
  const services = (await metadata.list("service")).map((row) => {
    const own = schemas.filter(({ enabled, service_id: id }) => id === row.id && enabled === 1);
    return {
      row,
      path: addressPath(String(row.url_context_root)),
      authPath: String(row.auth_path || "/authentication"),
      options: (row.options ?? {}) as Record<string, unknown>,
      apps: apps.filter(({ enabled, id }) =>
        links.some((link) => link.service_id === row.id && link.auth_app_id === id && enabled),
      ),
      contentSets: contentSets
        .filter((set) => set.service_id === row.id && set.enabled === 1)
        .map((set) => ({ row: set, path: addressPath(String(set.request_path)) })),
      schemas: own,
      objects: own.flatMap((schema) =>
        dbObjects
          .filter((one) => one.db_schema_id === schema.id && one.enabled === 1)
          // Scripts are not run here, and whatever their mappings say, they have no table.
          .filter((one) => one.object_type !== "SCRIPT")
          .map((one) => servedObject(one, schema, definitions)),
      ),
    };
  });
  return {
    version: config.metadata_version,
    isEnabled: Boolean(config.enabled),
    options: (config.options ?? {}) as Record<string, unknown>,
    services: services.filter(({ row }) => row.enabled === 1),
    users: await metadata.list("user"),
    userRoles: await metadata.list("user_role"),
    roles: await metadata.list("role"),
    privileges: await metadata.list("role_privilege"),
  };
}

function servedObject(
  row: MetadataRow,
  schema: MetadataRow,
  definitions: MetadataRow[],
): ServedObject {
  const place = { schema: String(schema.name), table: String(row.name) };
  const objects = definitions
    .filter(({ db_object_id: id }) => id === row.id)
    .toSorted((one, other) => Number(one.position) - Number(other.position))
    .map(({ definition }) => definition as Record<string, unknown>);
  const isRoutine = row.object_type === "PROCEDURE" || row.object_type === "FUNCTION";
  return {
    row,
    schema,
    path: addressPath(`${schema.request_path}${row.request_path}`),
    requiresAuth: Boolean(row.requires_auth || schema.requires_auth),
    itemsPerPage: Number(row.items_per_page ?? schema.items_per_page ?? usualItemsPerPage),
    classNames: classNames(objects[0] ?? {}, place.table),
    ...(isRoutine
      ? { routine: servedRoutine(row, place.schema, objects) }
      : { table: mappedTable(objects[0] ?? {}, place) }),
  };
}

function classNames(
  { kind, name, sdk_options: options }: Record<string, unknown>,
  table: string,
): ServedObject["classNames"] {
  const { languageOptions = [] } = (options ?? {}) as {
    languageOptions?: Array<{ language: string; className?: string }>;
  };
  const own = languageOptions.flatMap(({ className, language }) =>
    className ? [[language.toLowerCase(), String(className)]] : [],
  );
  const usual = String(name || table);
  return {
    ...Object.fromEntries(own),
    usual: kind === "PARAMETERS" ? usual.replace(/Params$/, "") : usual,
  };
}

function servedRoutine(
  row: MetadataRow,
  schema: string,
  objects: Array<Record<string, unknown>>,
): ServedRoutine {
  const name = String(row.name);
  const mapped = (object: Record<string, unknown>) => mappedTable(object, { schema, table: name });
  const fieldsOf = ({ fields }: Record<string, unknown>) =>
    Array.isArray(fields) ? fields.filter(isRecord) : [];
  const parameters = objects.find(({ kind }) => kind === "PARAMETERS") ?? {};
  // A result's field could be marked once. Without a parameter of its name, nobody gets anything.
  const owner = objects.map((one) => mapped(one).owner).find((one) => one);
  const options = (row.options ?? {}) as Record<string, unknown>;
  return {
    schema,
    name,
    isFunction: row.object_type === "FUNCTION",
    isTask: options.task === true,
    parameters: mapped(parameters).columns.filter(({ column }) => column !== owner?.column),
    leftOut: fieldsOf(parameters)
      .filter(({ enabled }) => !enabled)
      .map((field) => mappedColumn(field).column),
    owner,
    results: objects
      .filter(({ kind }) => kind === "RESULT")
      .map((object) => ({ name: String(object.name), columns: mapped(object).columns })),
  };
}
