import { existsSync } from "node:fs";
import { basename, dirname, extname } from "node:path";
import { readJson, writeJson } from "../../../../../protocol/exact-json";
import { CommandArguments, isRecord } from "../../arguments";
import { userFile, writeWhole } from "../../files";
import { isBelow } from "../../rest/http/address-path";
import { readCatalog } from "../../rest/http/catalog";
import { foreignPages } from "../../rest/http/origins";
import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { projectFile, readProject, writeProject } from "../../rest/project-files";
import { serviceRoleStatements } from "../../rest/role-statements";
import {
  authAppStatement,
  contentFileStatement,
  contentSetStatement,
  dbObjectStatement,
  type Endpoints,
  roleStatement,
  schemaStatement,
  serviceStatement,
  userStatement,
} from "../../rest/statements";
import { type Files, zip } from "../../rest/zip";
import { readNamed, userPath } from "../../user-path";
import type { CommandFamily, CommandFunction } from "../command";
import { sessionArgument } from "../connection-argument";
import { allowChange, allowPages } from "../script-files";
import { objectsOf, publish } from "./db-objects";
import { changing, loadingTogether, reading } from "./metadata-command";
import { addSchema } from "./schemas";
import { giveRoles, type RoleFile, roleFiles } from "./service-roles";
import { addService } from "./services";

type Values = Record<string, unknown>;

/** What a project says about a service. Ids are left out: each server gives its own. */
interface ServiceFile {
  service: Values;
  apps: string[];
  schemas: Array<{ schema: Values; objects: Array<{ object: Values; mappings: unknown[] }> }>;
  contentSets: Array<{ set: Values; files: Values[] }>;
  /** A project from elsewhere may tell none. */
  roles?: RoleFile[];
}

/** Services as text and as files, from which they can be made again. */
export const exports = {
  ...statementCommands("service", (metadata, id, withContents) =>
    serviceStatement(metadata, id, withContents ? "database" : "none"),
  ),
  ...statementCommands("schema", schemaStatement),
  ...statementCommands("db_object", dbObjectStatement),
  ...statementCommands("content_set", contentSetStatement),
  ...statementCommands("content_file", contentFileStatement),
  ...statementCommands("auth_app", authAppStatement),
  ...statementCommands("user", userStatement),
  ...statementCommands("role", (metadata, id) => roleStatement(metadata, id)),
  "dump.service_sql_script": reading(async (metadata, args) => {
    const path = newFile(args);
    const service = await serviceNamed(metadata, args.text("service"));
    const endpoints = (args.text("endpoints") || "none") as Endpoints;
    const statements = [await serviceStatement(metadata, service.id, endpoints)];
    // What is allowed on endpoints needs them.
    if (endpoints !== "none") statements.push(...(await serviceRoleStatements(metadata, service)));
    const text = `${statements.join("\n\n")}\n`;
    const isZip = Boolean(args.any("zip"));
    const name = `${basename(path, extname(path))}.sql`;
    writeWhole(path, isZip ? zip(new Map([[name, Buffer.from(text)]])) : text, userFile);
    return path;
  }),

  "dump.service_project": reading(async (metadata, args) => {
    const settings = args.record("settings");
    const files: Files = new Map();
    const names: string[] = [];
    for (const one of args.list("services")) {
      const wanted = new CommandArguments(one as Values);
      const service = await serviceNamed(metadata, wanted.text("name"));
      const file = await serviceFile(metadata, service);
      if (wanted.any("endpoints") === "database") file.contentSets = [];
      names.push(`service-${names.length + 1}.json`);
      files.set(names[names.length - 1], jsonFile(file));
    }
    const { icon_path: iconPath, ...about } = settings;
    const icon = iconPath ? readNamed(String(iconPath)).toString("base64") : undefined;
    files.set(projectFile, jsonFile({ ...about, icon, services: names }));
    writeProject(files, {
      path: userPath(args.text("destination")),
      isZip: Boolean(args.any("zip")),
      mayReplace: Boolean(args.any("overwrite")),
    });
  }),
  /** What belongs to it is copied, and works on the same tables. So it opens nothing. */
  "clone.service": changing(async (metadata, args) => {
    const file = await serviceFile(
      metadata,
      await metadata.get("service", args.text("service_id")),
    );
    const { name, url_context_root } = args.record("value");
    const service = { ...file.service, name, url_context_root };
    await loadService(metadata, { ...file, service });
  }),
  "load.service_project": async (args, context, request) => {
    // While a change is made, others wait: for a download or an answer that would be long.
    const files = await readProject(args.text("source"));
    const { services } = parsed(files, projectFile) as { services?: string[] };
    if (!Array.isArray(services)) throw new Error(`The file ${projectFile} names no services.`);
    const read = services.map((name) => parsed(files, String(name)) as ServiceFile);
    const session = sessionArgument(args, context);
    for (const page of read.flatMap(({ service }) => foreignPages(service ?? {}))) {
      await allowPages(page, session, request, "project");
    }
    const held = (await allServices(args, context, request)) as MetadataRow[];
    for (const { url_context_root: root, url_host_name: host } of held) {
      const isHidden = read.some(({ service }) =>
        isBelow(String(service?.url_context_root), String(root)),
      );
      if (isHidden) await allowChange(`${host ?? ""}${root}`, session, request, "project");
    }
    await loadingTogether("project", session, context, request, async ({ restChange }) => {
      const metadata = restChange as RestMetadata;
      const ids: string[] = [];
      try {
        for (const file of read) ids.push(await loadService(metadata, file));
        // One service that cannot be read would end all of them.
        await readCatalog(metadata);
      } catch (error) {
        const isDamaged = error instanceof TypeError || error instanceof RangeError;
        if (!isDamaged) throw error;
        throw new Error("The REST project is damaged: no service can be made of it.", {
          cause: error,
        });
      }
      // Scripts use the current one, and keep theirs when they have one.
      const { current_service_id: current } = await metadata.config();
      if (!current) await metadata.changeConfig({ current_service_id: ids[0] });
    });
  },
} satisfies Partial<CommandFamily<"kalo">>;

const allServices = reading((metadata) => metadata.list("service"));

type StatementOf = (metadata: RestMetadata, id: string, withContents: boolean) => Promise<string>;

/** The statement that makes something again, as a text and as a file. */
function statementCommands<Kind extends string>(kind: Kind, statementOf: StatementOf) {
  const answer = (metadata: RestMetadata, args: CommandArguments) =>
    statementOf(metadata, args.text(`${kind}_id`), Boolean(args.any("include_database_endpoints")));
  return {
    [`get.${kind}_create_statement`]: reading(answer),
    [`dump.${kind}_create_statement`]: reading<string>(async (metadata, args) => {
      const path = newFile(args);
      writeWhole(path, `${await answer(metadata, args)}\n`, userFile);
      return path;
    }),
  } as Record<`${"get" | "dump"}.${Kind}_create_statement`, CommandFunction<never>>;
}

/** Where a dump is to be written. */
function newFile(args: CommandArguments<"file_path" | "overwrite">): string {
  const path = userPath(args.text("file_path"));
  if (existsSync(path) && !args.any("overwrite")) throw new Error(`"${path}" exists already.`);
  if (!existsSync(dirname(path))) throw new Error(`There is no folder "${dirname(path)}".`);
  return path;
}

const jsonFile = (value: unknown) => Buffer.from(`${writeJson(value, { indent: "  " })}\n`);

function parsed(files: Files, name: string): unknown {
  const content = files.get(name);
  if (!content) throw new Error(`The REST project has no file ${name}.`);
  try {
    return readJson(content.toString());
  } catch {
    throw new Error(`The file ${name} of the REST project cannot be read.`);
  }
}

/** Services are known by the captions that the tree shows: their paths. */
async function serviceNamed(metadata: RestMetadata, name: string): Promise<MetadataRow> {
  const all = await metadata.list("service");
  const found = all.find(
    ({ id, url_context_root: root, url_host_name: host }) =>
      id === name || `${host ?? ""}${root}` === name,
  );
  if (!found) throw new Error(`There is no REST service ${name}.`);
  return found;
}

async function serviceFile(metadata: RestMetadata, service: MetadataRow): Promise<ServiceFile> {
  const where = { service_id: service.id };
  const links = await metadata.list("service_auth_app", where);
  const apps = (await metadata.list("auth_app")).filter(({ id }) =>
    links.some(({ auth_app_id: app }) => app === id),
  );
  const file: ServiceFile = {
    service: own(service),
    apps: apps.map(({ name }) => String(name)),
    schemas: [],
    contentSets: [],
    roles: await roleFiles(metadata, service),
  };
  for (const schema of await metadata.list("db_schema", where)) {
    const rows = await metadata.list("db_object", { db_schema_id: schema.id });
    const objects = [];
    for (const object of rows) {
      const mappings = (await objectsOf(metadata, object.id)).map(own);
      objects.push({ object: own(object), mappings });
    }
    file.schemas.push({ schema: own(schema), objects });
  }
  for (const set of await metadata.list("content_set", where)) {
    const rows = await metadata.list("content_file", { content_set_id: set.id });
    file.contentSets.push({ set: own(set), files: rows.map(own) });
  }
  return file;
}

/** Without what belongs to the server that it comes from. */
function own(row: Values): Values {
  const {
    id: _,
    service_id: _service,
    db_schema_id: _schema,
    db_object_id: _object,
    content_set_id: _set,
    in_development: _development,
    ...rest
  } = row;
  return rest;
}

/** Answers its id. Whatever ids a file names, all get new ones: others are known by them, also in code. */
async function loadService(
  metadata: RestMetadata,
  { apps, contentSets, roles = [], schemas, service }: ServiceFile,
): Promise<string> {
  const id = await addService(metadata, own(service));
  for (const { objects, schema } of schemas) {
    const schemaId = await addSchema(metadata, { ...own(schema), service_id: id });
    for (const { mappings, object } of objects) {
      const record = { ...own(object), db_schema_id: schemaId };
      await publish(metadata, record, mappings.filter(isRecord).map(own));
    }
  }
  for (const app of await metadata.list("auth_app")) {
    if (!apps.includes(String(app.name))) continue;
    await metadata.insert("service_auth_app", { service_id: id, auth_app_id: app.id });
  }
  for (const { files, set } of contentSets) {
    const setId = await metadata.insert("content_set", { ...own(set), service_id: id });
    for (const file of files) {
      await metadata.insert("content_file", { ...own(file), content_set_id: setId });
    }
  }
  await giveRoles(metadata, await metadata.get("service", id), roles);
  return id;
}
