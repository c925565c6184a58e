import { vendors } from "../../rest/vendors";
import { clausesOf, readClauses } from "./clauses";
import { type Definition, put } from "./definition";
import { type Found, findApp, missing, type Place } from "./place";

export const authApp: Definition = {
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
