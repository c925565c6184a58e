import { isRecord } from "../../arguments";
import { loginName } from "../../rest/login-name";
import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { storedPassword } from "../../rest/stored-password";
import { vendors } from "../../rest/vendors";
import type { CommandFamily } from "../command";
import { changing, reading, values } from "./metadata-command";

/** Stands for a password that nobody may see. */
const passwordMark = "[Stored Password]";

const fields = `auth_app_id name email vendor_user_id login_permitted mapped_user_id options app_options`;

export const restUsers = {
  "list.users": reading(async (metadata, args) => {
    const appId = args.optionalText("auth_app_id");
    const serviceId = args.optionalText("service_id");
    const links = serviceId
      ? await metadata.list("service_auth_app", { service_id: serviceId })
      : undefined;
    const users = await metadata.list("user", appId ? { auth_app_id: appId } : {});
    return users
      .filter((user) => !links || links.some((link) => link.auth_app_id === user.auth_app_id))
      .map(describe);
  }),
  "add.user": changing(async (metadata, args) => {
    const app = await metadata.get("auth_app", args.text("auth_app_id"));
    const record = values(args, fields);
    await checkName(metadata, record);
    const password = args.optionalText("auth_string");
    if (app.auth_vendor_id === vendors[0].id && !password) {
      throw new Error("The user needs a password.");
    }
    const key = password && (await storedPassword(password));
    const id = await metadata.insert("user", { ...record, ...(key || {}) });
    // Without a list the app decides; an empty one gives none.
    const usual = app.default_role_id ? [{ role_id: app.default_role_id }] : [];
    await giveRoles(metadata, id, args.has("user_roles") ? args.list("user_roles") : usual);
  }),
  "update.user": changing(async (metadata, args) => {
    const { id, ...held } = await metadata.get("user", args.text("user_id"));
    const value = args.record("value");
    await checkName(metadata, { ...held, ...value, id });
    const password = value.auth_string;
    const isNew = typeof password === "string" && password !== "" && password !== passwordMark;
    await metadata.update("user", id, {
      ...value,
      ...(isNew && (await storedPassword(password))),
    });
    if (!args.has("user_roles")) return;
    for (const role of await metadata.list("user_role", { user_id: id })) {
      await metadata.delete("user_role", role.id);
    }
    await giveRoles(metadata, id, args.list("user_roles"));
  }),
  "delete.user": changing(async (metadata, args) => {
    const { id } = await metadata.get("user", args.text("user_id"));
    await metadata.delete("user", id);
  }),
  "list.user_roles": reading((metadata, args) =>
    metadata.list("user_role", { user_id: args.text("user_id") }),
  ),
} satisfies Partial<CommandFamily<"kalo">>;

function describe({ iterations, salt, stored_key: key, ...user }: MetadataRow) {
  const login_permitted = Boolean(user.login_permitted);
  return { ...user, login_permitted, auth_string: key ? passwordMark : "" };
}

async function checkName(metadata: RestMetadata, record: Record<string, unknown>): Promise<void> {
  const name = loginName(record);
  if (!name) throw new Error("The user needs a name or an email address.");
  const users = await metadata.list("user", { auth_app_id: record.auth_app_id });
  if (users.some((user) => loginName(user) === name && user.id !== record.id)) {
    throw new Error(`There is a user "${name}" already.`);
  }
}

async function giveRoles(metadata: RestMetadata, userId: string, roles: unknown[]): Promise<void> {
  for (const role of roles.filter(isRecord)) {
    const { id } = await metadata.get("role", String(role.role_id));
    await metadata.insert("user_role", { user_id: userId, role_id: id, comments: role.comments });
  }
}
