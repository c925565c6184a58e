import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { fullAccess, operations } from "../../rest/privileges";
import type { CommandFamily } from "../command";
import { changing, reading, values } from "./metadata-command";

const fields = "caption description options parent_id service_id";
const privilegeFields = "role_id service_path schema_path object_path";

/** What users may do where a login is needed. */
export const roles = {
  "list.roles": reading(async (metadata, args) => {
    const serviceId = args.optionalText("service_id");
    const all = await metadata.list("role");
    return all.filter(({ service_id: id }) => !serviceId || !id || id === serviceId);
  }),
  "get.role": reading((metadata, args) => metadata.get("role", args.text("role_id"))),
  "add.role": changing((metadata, args) => addRole(metadata, values(args, fields))),
  "update.role": changing(async (metadata, args) => {
    const held = await changeable(metadata, args.text("role_id"));
    const value = args.record("value");
    await check(metadata, { ...held, ...value });
    await metadata.update("role", held.id, value);
  }),
  "delete.role": changing(async (metadata, args) => {
    const { caption, id } = await changeable(metadata, args.text("role_id"));
    const [app] = await metadata.list("auth_app", { default_role_id: id });
    if (app) throw new Error(`New users of "${app.name}" get the role "${caption}".`);
    const [heir] = await metadata.list("role", { parent_id: id });
    if (heir) throw new Error(`The role "${heir.caption}" extends "${caption}".`);
    await metadata.delete("role", id);
  }),
  "list.role_privileges": reading((metadata, args) =>
    metadata.list("role_privilege", { role_id: args.text("role_id") }),
  ),
  "add.role_privilege": changing(async (metadata, args) => {
    await changeable(metadata, args.text("role_id"));
    await addPrivileges(metadata, values(args, privilegeFields), args.list("operations"));
  }),
  "delete.role_privilege": changing(async (metadata, args) => {
    const { caption, id } = await changeable(metadata, args.text("role_id"));
    const held = await privilegesAt(metadata, id, values(args, privilegeFields));
    const meant = held.filter(({ operation }) => args.list("operations").includes(operation));
    if (meant.length === 0) throw new Error(`The role "${caption}" has no such privilege.`);
    for (const one of meant) await metadata.delete("role_privilege", one.id);
  }),
  "add.user_role": changing(async (metadata, args) => {
    const user = await metadata.get("user", args.text("user_id"));
    const role = await metadata.get("role", args.text("role_id"));
    const link = { user_id: user.id, role_id: role.id };
    if ((await metadata.list("user_role", link)).length > 0) return;
    await metadata.insert("user_role", { ...link, comments: args.any("comments") });
  }),
  "delete.user_roles": changing(async (metadata, args) => {
    const role = await metadata.get("role", args.text("role_id"));
    const link = { user_id: args.text("user_id"), role_id: role.id };
    const held = await metadata.list("user_role", link);
    if (held.length === 0) throw new Error(`The user does not have the role "${role.caption}".`);
    for (const one of held) await metadata.delete("user_role", one.id);
  }),
} satisfies Partial<CommandFamily<"kalo">>;

export async function addRole(
  metadata: RestMetadata,
  record: Record<string, unknown>,
): Promise<string> {
  await check(metadata, record);
  return metadata.insert("role", record);
}

/** The place names the role, too. */
export async function addPrivileges(
  metadata: RestMetadata,
  place: Record<string, unknown>,
  wanted: unknown[],
): Promise<void> {
  const held = await privilegesAt(metadata, String(place.role_id), place);
  for (const operation of operations) {
    if (!wanted.includes(operation)) continue;
    if (held.some((one) => one.operation === operation)) continue;
    await metadata.insert("role_privilege", { ...place, operation });
  }
}

async function changeable(metadata: RestMetadata, id: string): Promise<MetadataRow> {
  const role = await metadata.get("role", id);
  if (id === fullAccess) throw new Error(`The role "${role.caption}" cannot be changed.`);
  return role;
}

async function check(
  metadata: RestMetadata,
  { caption, id, parent_id: parentId }: Record<string, unknown>,
): Promise<void> {
  if (typeof caption !== "string" || !caption) throw new Error("The role needs a name.");
  const all = await metadata.list("role");
  if (all.some((one) => one.caption === caption && one.id !== id)) {
    throw new Error(`There is a role "${caption}" already.`);
  }
  const extended = new Set([parentId]);
  // What is added on the way has its turn, too.
  for (const one of extended) extended.add(all.find((other) => other.id === one)?.parent_id);
  if (id !== undefined && extended.has(id)) {
    throw new Error(`The role "${caption}" would extend itself.`);
  }
}

/** Granted at this very place, not at one around it. */
async function privilegesAt(
  metadata: RestMetadata,
  role_id: string,
  place: Record<string, unknown>,
): Promise<MetadataRow[]> {
  const all = await metadata.list("role_privilege", { role_id });
  const parts = ["service_path", "schema_path", "object_path"];
  return all.filter((one) => parts.every((part) => (one[part] ?? null) === (place[part] ?? null)));
}
