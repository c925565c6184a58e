/*
 * Creates, alters, drops and clones REST services, and links them to authentication apps. Clauses
 * that set values are kept apart from those that add or remove apps: the values go into the
 * service's own command, while the links need the service's id and therefore follow it. Creating
 * also makes the service the current one if there is none yet.
 */
import { pascal } from "../../rest/sdk-types";
import { clausesOf, noTexts, readClauses, withClauses } from "./clauses";
import { type Definition, put, type Work } from "./definition";
import { type Found, findApp, missing, type Place, readNewPath } from "./place";
import type { RestReader } from "./reader";

export const service: Definition = {
  create: (reader, mode) => {
    const path = reader.path();
    const { links, values } = serviceClauses(reader);
    const usual = { enabled: 1, published: false, url_protocol: ["HTTPS"], ...noTexts };
    const login = { auth_path: "/authentication", auth_completed_url: "" };
    const rest = { auth_completed_url_validation: "", auth_completed_page_content: "" };
    const value = withClauses({ ...usual, ...login, ...rest }, values);
    return async (place) => {
      // Looked up before put, because afterwards the service exists in either case and the test
      // below could not tell an old one from a new one.
      const held = await place.findService(path);
      await put(`REST service ${path}`, held, mode, {
        add: () =>
          place.run("add.service", { url_context_root: path, name: pascal(path), ...value }),
        update: async (one) => {
          await place.run("update.service", { service_id: one.id, value });
          // Replacing starts with no linked apps: the old links are removed here, and those in the
          // statement are added after put.
          const apps: Found[] = await place.run("list.authentication_apps", { service_id: one.id });
          for (const app of apps) {
            const link = { app_id: app.id, service_id: one.id };
            await place.run("delete.authentication_app_link", link);
          }
        },
      });
      // Read again, since a service just added has an id that is not known here yet.
      const { id } = await place.service(path);
      // An existing service that is not being replaced keeps its links untouched.
      if (!held || mode === "replace") await links(place, id);
      const services: Found[] = await place.run("list.services");
      // Scripts of the page use the current one.
      if (services.some((one) => one.is_current)) return;
      await place.run("set.current_service", { service_id: id });
    };
  },
  alter: (reader) => {
    const path = reader.path();
    const target = readNewPath(reader);
    const { links, values } = serviceClauses(reader);
    return async (place) => {
      const { id, options } = await place.service(path);
      // Just the held options serve as the starting value here, not the whole service. They are
      // taken out and put back last under their own name.
      const { options: changed, ...value } = withClauses({ options }, values);
      const root = target === undefined ? {} : { url_context_root: target };
      const all = { ...value, ...root, options: changed };
      await place.run("update.service", { service_id: id, value: all });
      // The links go by id, which still fits when the update has just changed the path.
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
  // The callback is offered the clauses about apps: true means it has taken one, false leaves the
  // words to others. The changes are merely collected, as nothing may run while reading.
  const values = readClauses(reader, clausesOf.service, () => {
    const isAdded = reader.take("ADD AUTH APP");
    if (!isAdded && !reader.take("REMOVE AUTH APP")) return false;
    const command = `${isAdded ? "add" : "delete"}.authentication_app_link`;
    changes.push({ command, app: reader.name(), isOptional: reader.take("IF EXISTS") });
    return true;
  });
  // Runs the changes in the order written. An unknown app is passed over with IF EXISTS; otherwise
  // it ends the work, with the earlier changes already made.
  const links = async (place: Place, id: string) => {
    for (const { app: name, command, isOptional } of changes) {
      const app = await findApp(place, name);
      if (app) await place.run(command, { app_id: app.id, service_id: id });
      else if (!isOptional) missing(`REST authentication app "${name}"`);
    }
  };
  return { values, links };
}

/** `CLONE REST SERVICE /service NEW REQUEST PATH /copy` */
export function cloneService(reader: RestReader): Work {
  const path = reader.path();
  // The new path is required here, unlike in ALTER, because the copy needs a path and a name of
  // its own, and the name is derived from that path.
  const target = readNewPath(reader) ?? reader.fail();
  return async (place) => {
    const { id } = await place.service(path);
    const value = { url_context_root: target, name: pascal(target) };
    await place.run("clone.service", { service_id: id, value });
  };
}
