import { clausesOf, readClauses, withClauses } from "./clauses";
import { type Definition, put } from "./definition";
import { findApp, findUser, missing } from "./place";
import type { RestReader } from "./reader";

export const user: Definition = {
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
