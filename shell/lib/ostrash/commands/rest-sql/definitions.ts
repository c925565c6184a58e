import { vendors } from "../../rest/vendors";
import { clausesOf, readClauses, withClauses } from "./clauses";
import { contentFile, findSet } from "./content-files";
import { type Definition, put, type Work } from "./definition";
import {
  camelName,
  className,
  type MappingLine,
  operationsOf,
  parametersObject,
  readMapping,
  readTags,
  resultObject,
  tableObject,
} from "./mappings";
import {
  type Found,
  findApp,
  findUser,
  isSame,
  missing,
  type Place,
  readSchemaChoice,
  readServiceChoice,
} from "./place";
import type { RestReader } from "./reader";
import { role } from "./roles";

const newPath = (reader: RestReader) =>
  reader.take("NEW REQUEST PATH") ? reader.path() : undefined;

const noTexts = { comments: "", options: null, metadata: null };

const service: Definition = {
  create: (reader, mode) => {
    const path = reader.path();
    const { links, values } = serviceClauses(reader);
    const usual = { enabled: 1, published: false, url_protocol: ["HTTPS"], ...noTexts };
    const login = { auth_path: "/authentication", auth_completed_url: "" };
    const rest = { auth_completed_url_validation: "", auth_completed_page_content: "" };
    const value = withClauses({ ...usual, ...login, ...rest }, values);
    return async (place) => {
      const held = await place.findService(path);
      await put(`REST service ${path}`, held, mode, {
        add: () =>
          place.run("add.service", { url_context_root: path, name: className(path), ...value }),
        update: async (one) => {
          await place.run("update.service", { service_id: one.id, value });
          const apps: Found[] = await place.run("list.authentication_apps", { service_id: one.id });
          for (const app of apps) {
            const link = { app_id: app.id, service_id: one.id };
            await place.run("delete.authentication_app_link", link);
          }
        },
      });
      const { id } = await place.service(path);
      if (!held || mode === "replace") await links(place, id);
      const services: Found[] = await place.run("list.services");
      // Scripts of the page use the current one.
      if (services.some((one) => one.is_current)) return;
      await place.run("set.current_service", { service_id: id });
    };
  },
  alter: (reader) => {
    const path = reader.path();
    const target = newPath(reader);
    const { links, values } = serviceClauses(reader);
    return async (place) => {
      const { id, options } = await place.service(path);
      const { options: changed, ...value } = withClauses({ options }, values);
      const root = target === undefined ? {} : { url_context_root: target };
      const all = { ...value, ...root, options: changed };
      await place.run("update.service", { service_id: id, value: all });
      await links(place, id);
    };
  },
  drop: (reader) => {
    const path = reader.path();
    return async (place) => {
      const found = await place.findService(path);
      return found && ["delete.service", { service_id: found.id }];
    };
  },
};

function serviceClauses(reader: RestReader) {
  const changes: Array<{ command: string; app: string; isOptional: boolean }> = [];
  const values = readClauses(reader, clausesOf.service, () => {
    const isAdded = reader.take("ADD AUTH APP");
    if (!isAdded && !reader.take("REMOVE AUTH APP")) return false;
    const command = `${isAdded ? "add" : "delete"}.authentication_app_link`;
    changes.push({ command, app: reader.name(), isOptional: reader.take("IF EXISTS") });
    return true;
  });
  const links = async (place: Place, id: string) => {
    for (const { app: name, command, isOptional } of changes) {
      const app = await findApp(place, name);
      if (app) await place.run(command, { app_id: app.id, service_id: id });
      else if (!isOptional) missing(`REST authentication app "${name}"`);
    }
  };
  return { values, links };
}

const schema: Definition = {
  create: (reader, mode) => {
    const written = reader.is("path", "name") ? reader.path() : undefined;
    const servicePath = readServiceChoice(reader, "ON");
    reader.expect("FROM");
    const name = reader.name();
    const path = written ?? `/${camelName(name)}`;
    const usual = { enabled: 1, requires_auth: false, items_per_page: null, ...noTexts };
    const value = withClauses(usual, readClauses(reader, clausesOf.schema));
    return async (place) => {
      const { id } = await place.service(servicePath);
      const held = (await place.schemas(servicePath)).find((one) => one.request_path === path);
      const all = { ...value, schema_name: name, request_path: path, service_id: id };
      if (!held || mode === "replace") await checkSchema(place, name);
      await put(`REST schema ${path}`, held, mode, {
        add: () => place.run("add.schema", all),
        update: (one) => place.run("update.schema", { schema_id: one.id, value: all }),
      });
    };
  },
  alter: (reader) => {
    const path = reader.is("path", "name") ? reader.path() : undefined;
    const choice = { service: readServiceChoice(reader, "ON"), schema: path };
    const target = newPath(reader);
    const name = reader.take("FROM") ? reader.name() : undefined;
    const values = readClauses(reader, clausesOf.schema);
    return async (place) => {
      const held = await place.schema(choice);
      const value = withClauses(held, values);
      if (target !== undefined) value.request_path = target;
      if (name !== undefined) {
        await checkSchema(place, name);
        value.name = name;
      }
      await place.run("update.schema", { schema_id: held.id, value });
    };
  },
  drop: (reader) => {
    const path = reader.path();
    const servicePath = readServiceChoice(reader, "FROM");
    return async (place) => {
      const found = (await place.schemas(servicePath)).find((one) => one.request_path === path);
      return found && ["delete.schema", { schema_id: found.id }];
    };
  },
};

async function checkSchema(place: Place, name: string): Promise<void> {
  const sql = "SELECT 1 FROM information_schema.SCHEMATA WHERE SCHEMA_NAME = ?";
  if ((await place.query(sql, [name])).length === 0) missing(`schema ${name}`);
}

const newObject = {
  ...{ enabled: 1, requires_auth: true, items_per_page: null, crud_operation_format: "FEED" },
  ...{ media_type: "", auto_detect_media_type: false, auth_stored_procedure: "", ...noTexts },
};

type ReadObjects = (place: Place, what: Found) => Promise<Found[]>;

/** Tables, views and routines differ in how their mapping is written. */
function publishedObject(
  what: string,
  types: readonly string[],
  readObjects: (reader: RestReader, isNew: boolean) => ReadObjects | undefined,
): Definition {
  return {
    create: (reader, mode) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "ON");
      reader.expect("AS");
      const [name, schemaName] = reader.names().toReversed();
      const objectsOf = readObjects(reader, true)!;
      const value = withClauses(newObject, readClauses(reader, clausesOf.object));
      return async (place) => {
        const owner = await place.schema(choice, schemaName);
        if (schemaName !== undefined && !isSame(schemaName, owner.name)) {
          throw new Error(
            `The REST schema ${owner.request_path} offers ${owner.name}, not ${schemaName}.`,
          );
        }
        const all: Found[] = await place.run("list.db_objects", { schema_id: owner.id });
        const held = all.find((one) => one.request_path === path);
        if (held && mode === "keep") return;
        const type = types.length > 1 ? await tableType(place, owner.name, name) : types[0];
        if (types.length === 1) await checkRoutine(place, type, [owner.name, name]);
        await checkProcedure(place, value, owner.name);
        const record = { ...value, name, object_type: type, request_path: path };
        const objects = await objectsOf(place, {
          ...record,
          schema: owner.name,
          usualName: className(owner.host_ctx, owner.request_path, name),
        });
        await put(`REST ${what} ${path}`, held, mode, {
          add: () =>
            place.run("add.db_object", {
              ...{ ...record, schema_id: owner.id, objects },
              ...{ db_object_name: name, db_object_type: type },
            }),
          update: ({ id }) =>
            place.run("update.db_object", {
              db_object_id: id,
              value: { ...record, db_schema_id: owner.id, objects },
            }),
        });
      };
    },
    alter: (reader) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "ON");
      const target = newPath(reader);
      const objectsOf = readObjects(reader, false);
      const values = readClauses(reader, clausesOf.object);
      return async (place) => {
        const held = (await place.object(path, choice, types)) ?? missing(`REST ${what} ${path}`);
        const value = withClauses(held, values);
        if (target !== undefined) value.request_path = target;
        await checkProcedure(place, values, held.schema_name);
        if (objectsOf) {
          const all: Found[] = await place.run("get.objects", { db_object_id: held.id });
          for (const one of all) {
            one.fields = await place.run("get.object_fields_with_references", {
              object_id: one.id,
            });
          }
          const usualName = all[0]?.name.replace(/Params$/, "");
          const about = { ...held, schema: held.schema_name, usualName, objects: all };
          const objects = await objectsOf(place, about);
          // Parameters and results can be changed one without the other.
          const others = all.filter(({ kind }) => !objects.some((one) => one.kind === kind));
          value.objects = [...objects, ...others];
        }
        await place.run("update.db_object", { db_object_id: held.id, value });
      };
    },
    drop: (reader) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "FROM");
      return async (place) => {
        const found = await place.object(path, choice, types);
        return found && ["delete.db_object", { db_object_id: found.id }];
      };
    },
  };
}

/** The one that decides about requests. */
async function checkProcedure(
  place: Place,
  { auth_stored_procedure: written }: Found,
  schemaName: string,
): Promise<void> {
  if (!written) return;
  const [name, schema = schemaName] = written.split(".").toReversed();
  await checkRoutine(place, "PROCEDURE", [schema, name]);
}

async function checkRoutine(
  place: Place,
  type: string,
  [schemaName, name]: [string, string],
): Promise<void> {
  const found = await place.query(
    "SELECT 1 FROM information_schema.ROUTINES WHERE ROUTINE_TYPE = ? AND ROUTINE_SCHEMA = ? AND ROUTINE_NAME = ?",
    [type, schemaName, name],
  );
  if (found.length === 0) missing(`${type.toLowerCase()} ${schemaName}.${name}`);
}

async function tableType(place: Place, schemaName: string, name: string): Promise<string> {
  const found = await place.query(
    "SELECT TABLE_TYPE AS type FROM information_schema.TABLES WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?",
    [schemaName, name],
  );
  if (found.length === 0) missing(`table ${schemaName}.${name}`);
  return /view/i.test(String(found[0].type)) ? "VIEW" : "TABLE";
}

const view = publishedObject("view", ["TABLE", "VIEW"], (reader, isNew) => {
  const hasClass = reader.take("CLASS");
  if (!hasClass && !isNew) return undefined;
  const name = hasClass ? reader.name() : undefined;
  const tags = readTags(reader);
  const lines = readMapping(reader);
  return async (place, { name: table, objects, schema: schemaName, usualName }) => {
    const held: Found | undefined = objects?.[0];
    // What is not written stays as it is.
    const options = held && tags.size === 0 ? held.options : operationsOf(tags);
    if (held && !lines) return [{ ...held, name, options }];
    const columnsOf = (db_schema: string, db_object_name: string) =>
      place.run("get.table_columns_with_references", { schema_name: db_schema, db_object_name });
    const mapped = { name: name ?? usualName, options, lines };
    const object = await tableObject(mapped, [schemaName, table], columnsOf);
    return [{ ...object, sdk_options: held?.sdk_options }];
  };
});

/** `PARAMETERS name { … }`, then `RESULT name { … }` for each result. */
function readRoutine(reader: RestReader, isNew: boolean): ReadObjects | undefined {
  reader.take("FORCE");
  const block = (): { name?: string; lines: MappingLine[] } => {
    const name = reader.is("name", "word") ? reader.name() : undefined;
    return { name, lines: readMapping(reader) ?? reader.fail() };
  };
  const parameters = reader.take("PARAMETERS") ? block() : undefined;
  const results: Array<ReturnType<typeof block>> = [];
  while (reader.take("RESULT")) results.push(block());
  if (!isNew && !parameters && results.length === 0) return undefined;
  return async (place, { name, object_type: type, schema: schemaName, usualName }) => {
    const routine = { db_object_name: name, db_schema_name: schemaName, db_object_type: type };
    if (isNew && type === "FUNCTION" && results.length === 0) {
      const datatype = await place.run("get.db_function_return_type", routine);
      const result = { name: "result", source: ["result"], tags: new Set<string>(), datatype };
      results.push({ lines: [result] });
    }
    const hasParameters = isNew || parameters !== undefined;
    const found = hasParameters ? await place.run("get.db_object_parameters", routine) : [];
    const own = { name: parameters?.name ?? `${usualName}Params`, lines: parameters?.lines };
    return [
      ...(hasParameters ? [parametersObject(own, found)] : []),
      ...results.map(({ lines, name: resultName }, index) =>
        resultObject(resultName ?? `${usualName}Result${index || ""}`, index + 1, lines),
      ),
    ];
  };
}

/** Without IGNORE, as the page proposes: packages and hidden files are for nobody else. */
const usuallyIgnored = "*node_modules/*, */.*";

const contentSet: Definition = {
  create: (reader, mode) => {
    const path = reader.path();
    const servicePath = readServiceChoice(reader, "ON");
    const folder = reader.take("FROM") ? reader.text() : undefined;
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
    const target = newPath(reader);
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

const authApp: Definition = {
  create: (reader, mode) => {
    const name = reader.name();
    reader.expect("VENDOR");
    const written = reader.name();
    const vendorName = /^ostra$/i.test(written) ? "Ostra Internal" : written;
    const usual = { enabled: 1, limit_to_registered_users: true, default_role: "Full Access" };
    // A secret that is held stays: no statement shows it.
    const texts = { comments: "", url: "", app_id: "" };
    const values = { ...usual, ...texts, ...readClauses(reader, clausesOf.app) };
    return async (place) => {
      const vendor = vendors.find((one) => one.name.toLowerCase() === vendorName.toLowerCase());
      if (!vendor) missing(`vendor "${written}" of REST authentication apps`);
      const value = { ...(await appRecord(place, values)), auth_vendor_id: vendor.id };
      await put(`REST authentication app "${name}"`, await findApp(place, name), mode, {
        add: async () => {
          const { auth_app_id: id } = await place.run("add.authentication_app", {
            ...value,
            app_name: name,
          });
          await place.run("update.authentication_app", { app_id: id, value });
        },
        update: ({ id }) => place.run("update.authentication_app", { app_id: id, value }),
      });
    };
  },
  alter: (reader) => {
    const name = reader.name();
    const target = reader.take("NEW NAME") ? reader.name() : name;
    const values = readClauses(reader, clausesOf.app);
    return async (place) => {
      const { id } = (await findApp(place, name)) ?? missing(`REST authentication app "${name}"`);
      const value = { ...(await appRecord(place, values)), name: target };
      await place.run("update.authentication_app", { app_id: id, value });
    };
  },
  drop: (reader) => {
    const name = reader.name();
    return async (place) => {
      const found = await findApp(place, name);
      return found && ["delete.authentication_app", { app_id: found.id }];
    };
  },
};

async function appRecord(
  place: Place,
  { comments, default_role: role, ...values }: Found,
): Promise<Found> {
  const all: Found[] = role === undefined ? [] : await place.run("list.roles");
  const found = role === "" ? { id: null } : all.find(({ caption }) => caption === role);
  if (role !== undefined && !found) missing(`REST role "${role}"`);
  return {
    ...values,
    ...(comments !== undefined && { description: comments }),
    ...(found && { default_role_id: found.id }),
  };
}

const user: Definition = {
  create: (reader, mode) => {
    const { app, name, values } = readUser(reader);
    return async (place) => {
      const held = await findUser(place, name, app);
      await put(`REST user "${name}"`, held, mode, {
        add: async () => {
          const { id } = (await findApp(place, app)) ?? missing(`REST authentication app "${app}"`);
          const usual = { login_permitted: true, auth_app_id: id, name };
          await place.run("add.user", withClauses(usual, values));
        },
        update: ({ id }) => {
          const usual = { login_permitted: true, options: null, app_options: null };
          return place.run("update.user", { user_id: id, value: withClauses(usual, values) });
        },
      });
    };
  },
  alter: (reader) => {
    const { app, name, values } = readUser(reader);
    return async (place) => {
      const held = (await findUser(place, name, app)) ?? missing(`REST user "${name}"`);
      const value = withClauses({ options: held.options }, values);
      await place.run("update.user", { user_id: held.id, value });
    };
  },
  drop: (reader) => {
    const name = reader.name();
    reader.expect("@");
    const app = reader.name();
    return async (place) => {
      const found = await findUser(place, name, app);
      return found && ["delete.user", { user_id: found.id }];
    };
  },
};

function readUser(reader: RestReader) {
  const name = reader.name();
  reader.expect("@");
  const app = reader.name();
  const password = reader.take("IDENTIFIED BY") ? { auth_string: reader.text() } : {};
  if (password.auth_string === "") throw new Error("A password cannot be empty.");
  return { name, app, values: { ...password, ...readClauses(reader, clausesOf.user) } };
}

/** `CLONE REST SERVICE /service NEW REQUEST PATH /copy` */
export function cloneService(reader: RestReader): Work {
  const path = reader.path();
  const target = newPath(reader) ?? reader.fail();
  return async (place) => {
    const { id } = await place.service(path);
    const value = { url_context_root: target, name: className(target) };
    await place.run("clone.service", { service_id: id, value });
  };
}

export const definitions: Readonly<Record<string, Definition>> = {
  SERVICE: service,
  SCHEMA: schema,
  VIEW: view,
  PROCEDURE: publishedObject("procedure", ["PROCEDURE"], readRoutine),
  FUNCTION: publishedObject("function", ["FUNCTION"], readRoutine),
  "CONTENT SET": contentSet,
  "CONTENT FILE": contentFile,
  "AUTH APP": authApp,
  USER: user,
  ROLE: role,
};
