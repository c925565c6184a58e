import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { vendors } from "../../rest/vendors";
import type { CommandContext, CommandFamily } from "../command";
import { changing, reading, values } from "./metadata-command";
import { describeAll } from "./services";

const fields = `auth_vendor_id description url url_direct_auth app_id limit_to_registered_users
  default_role_id options`;

export const authApps = {
  "get.authentication_vendors": () => vendors,
  "list.authentication_apps": reading(async (metadata, args, context) => {
    const serviceId = args.optionalText("service_id");
    const apps = await metadata.list("auth_app");
    if (!serviceId) return apps.map((app) => describe(app, context));
    const links = await metadata.list("service_auth_app", { service_id: serviceId });
    return apps
      .filter(({ id }) => links.some((link) => link.auth_app_id === id))
      .map((app) => ({ ...describe(app, context), service_id: serviceId }));
  }),
  "get.authentication_app": reading(async (metadata, args, context) =>
    describe(await metadata.get("auth_app", args.text("app_id")), context),
  ),
  "add.authentication_app": changing(async (metadata, args, context) => {
    const name = args.text("app_name");
    await checkName(metadata, name);
    const record = { ...values(args, fields), name, enabled: true };
    const id = await metadata.insert("auth_app", record);
    keepSecret(id, args.any("access_token"), context);
    const serviceId = args.optionalText("service_id");
    if (serviceId) await link(metadata, id, serviceId);
    return { auth_app_id: id };
  }),
  "update.authentication_app": changing(async (metadata, args, context) => {
    const { id } = await metadata.get("auth_app", args.text("app_id"));
    const value = args.record("value");
    if (value.name !== undefined) await checkName(metadata, value.name, id);
    await metadata.update("auth_app", id, value);
    keepSecret(id, value.access_token, context);
  }),
  "delete.authentication_app": changing(async (metadata, args, { credentials, userId }) => {
    const { id } = await metadata.get("auth_app", args.text("app_id"));
    await metadata.delete("auth_app", id);
    credentials.remove(userId, secretName(id));
  }),
  "add.authentication_app_link": changing((metadata, args) =>
    link(metadata, args.text("app_id"), args.text("service_id")),
  ),
  "delete.authentication_app_link": changing(async (metadata, args) => {
    const where = { auth_app_id: args.text("app_id"), service_id: args.text("service_id") };
    for (const { id } of await metadata.list("service_auth_app", where)) {
      await metadata.delete("service_auth_app", id);
    }
  }),
  "list.authentication_app_services": reading(async (metadata, args, context) => {
    const links = await metadata.list("service_auth_app", { auth_app_id: args.text("app_id") });
    const all = await metadata.list("service");
    const linked = all.filter(({ id }) => links.some((one) => one.service_id === id));
    return describeAll(metadata, context, linked);
  }),
} satisfies Partial<CommandFamily<"kalo">>;

function describe(app: MetadataRow, { credentials, userId }: CommandContext) {
  const vendor = vendors.find(({ id }) => id === app.auth_vendor_id);
  const secret = credentials.get(userId, secretName(app.id));
  return {
    ...app,
    enabled: Boolean(app.enabled),
    limit_to_registered_users: Boolean(app.limit_to_registered_users),
    auth_vendor: vendor?.name,
    access_token: secret ?? "",
  };
}

/** The secret with which an app shows itself to its vendor. */
const secretName = (appId: string) => `rest-app:${appId}`;

function keepSecret(id: string, secret: unknown, { credentials, userId }: CommandContext): void {
  if (typeof secret !== "string") return;
  if (secret) credentials.set(userId, secretName(id), secret);
  else credentials.remove(userId, secretName(id));
}

async function link(metadata: RestMetadata, appId: string, serviceId: string): Promise<void> {
  await metadata.get("auth_app", appId);
  await metadata.get("service", serviceId);
  const record = { auth_app_id: appId, service_id: serviceId };
  if ((await metadata.list("service_auth_app", record)).length > 0) return;
  await metadata.insert("service_auth_app", record);
}

async function checkName(metadata: RestMetadata, name: unknown, ownId?: string): Promise<void> {
  if (typeof name !== "string" || !name) throw new Error("The authentication app needs a name.");
  const apps = await metadata.list("auth_app");
  if (apps.some((app) => app.name === name && app.id !== ownId)) {
    throw new Error(`There is an authentication app "${name}" already.`);
  }
}
