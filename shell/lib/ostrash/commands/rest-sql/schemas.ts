/*
 * Creates, alters and drops the REST schemas of a service. Each handler reads its clauses first
 * and returns the work, which finds the service or schema and sends one command. Creating starts
 * from default values, altering from the values held, so a clause left out means something
 * different in each.
 */
import { clausesOf, noTexts, readClauses, withClauses } from "./clauses";
import { type Definition, put } from "./definition";
import { camelName } from "./mappings";
import { readNewPath, readServiceChoice } from "./place";

export const schema: Definition = {
  create: (reader, mode) => {
    const written = reader.optionalPath();
    const servicePath = readServiceChoice(reader, "ON");
    reader.expect("FROM");
    const name = reader.name();
    // The request path is optional; without it, the path is a slash and the camel-case form of the
    // database schema's name.
    const path = written ?? `/${camelName(name)}`;
    const usual = { enabled: 1, requires_auth: false, items_per_page: null, ...noTexts };
    const value = withClauses(usual, readClauses(reader, clausesOf.schema));
    return async (place) => {
      const { id } = await place.service(servicePath);
      // A schema counts as existing by its request path within this service, not by the name of
      // the database schema.
      const held = (await place.schemas(servicePath)).find((one) => one.request_path === path);
      const all = { ...value, schema_name: name, request_path: path, service_id: id };
      await put(`REST schema ${path}`, held, mode, {
        add: () => place.run("add.schema", all),
        // The full value is sent, defaults included, so replacing a schema resets what the
        // statement does not mention.
        update: (one) => place.run("update.schema", { schema_id: one.id, value: all }),
      });
    };
  },
  alter: (reader) => {
    const path = reader.optionalPath();
    const choice = { service: readServiceChoice(reader, "ON"), schema: path };
    const target = readNewPath(reader);
    const name = reader.take("FROM") ? reader.name() : undefined;
    const values = readClauses(reader, clausesOf.schema);
    return async (place) => {
      const held = await place.schema(choice);
      // The held values come first, so settings without a clause stay as they are.
      const value = withClauses(held, values);
      if (target !== undefined) value.request_path = target;
      if (name !== undefined) value.name = name;
      await place.run("update.schema", { schema_id: held.id, value });
    };
  },
  drop: (reader) => {
    const path = reader.path();
    const servicePath = readServiceChoice(reader, "FROM");
    return async (place) => {
      // Searching the list gives undefined for an absent schema, which leaves it to the caller to
      // deal with that.
      const found = (await place.schemas(servicePath)).find((one) => one.request_path === path);
      return found && ["delete.schema", { schema_id: found.id }];
    };
  },
};
