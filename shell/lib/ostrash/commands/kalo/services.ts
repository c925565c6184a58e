import type { CommandArguments } from "../../arguments";
import { checkHeaders } from "../../rest/http/origins";
import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import type { CommandContext, CommandFamily } from "../command";
import { changing, publishing, reading, values } from "./metadata-command";
import { checkParts, moveGrants } from "./paths";

const fields = `name url_context_root url_host_name url_protocol enabled published comments options metadata
  auth_path auth_completed_url auth_completed_url_validation auth_completed_page_content`;

export const services = {
  "list.services": reading(async (metadata, _, context) =>
    describeAll(metadata, context, await metadata.list("service")),
  ),
  "get.service": reading(async (metadata, args, context) => {
    const found = await findService(metadata, args);
    return found && (await describeAll(metadata, context, [found]))[0];
  }),
  "add.service": changing(async (metadata, args, context) => {
    const id = await addService(metadata, values(args, fields));
    return (await describeAll(metadata, context, [await metadata.get("service", id)]))[0];
  }),
  "update.service": changing(async (metadata, args) => {
    const id = args.text("service_id");
    const held = await metadata.get("service", id);
    const value = args.record("value");
    await checkAddress(metadata, { ...held, ...value });
    checkHeaders(value.options);
    await metadata.update("service", id, value);
    await moveGrants(metadata, { service_path: held.url_context_root }, value.url_context_root);
  }),
  "delete.service": publishing(async (metadata, args) => {
    const { id } = await metadata.get("service", args.text("service_id"));
    for (const role of await metadata.list("role", { service_id: id })) {
      // These outlive the roles that hold for this service alone.
      for (const heir of await metadata.list("role", { parent_id: role.id })) {
        await metadata.update("role", heir.id, { parent_id: null });
      }
      for (const app of await metadata.list("auth_app", { default_role_id: role.id })) {
        await metadata.update("auth_app", app.id, { default_role_id: null });
      }
    }
    await metadata.delete("service", id);
    if ((await metadata.config()).current_service_id === id) {
      await metadata.changeConfig({ current_service_id: null });
    }
  }),
  "set.current_service": changing(async (metadata, args) => {
    const { id } = await metadata.get("service", args.text("service_id"));
    await metadata.changeConfig({ current_service_id: id });
  }),
  /** Each page asks, whatever it is connected to. */
  "get.current_service_metadata": reading(async (metadata, _, context) => {
    if (!(await metadata.isConfigured())) return {};
    const config = await metadata.config();
    const id = config.current_service_id as string | null;
    const service = id === null ? undefined : await metadata.find("service", id);
    const version = { metadata_version: String(config.metadata_version) };
    // Scripts get the code that manages services then.
    if (!service) return version;
    const [{ host_ctx }] = await describeAll(metadata, context, [service]);
    return { id, host_ctx, ...version };
  }),
  "get.service_request_path_availability": reading(async (metadata, args) => {
    const where = { service_id: args.text("service_id") };
    const path = args.text("request_path");
    const taken = [
      ...(await metadata.list("db_schema", where)),
      ...(await metadata.list("content_set", where)),
    ];
    return !taken.some(({ request_path }) => request_path === path);
  }),
} satisfies Partial<CommandFamily<"kalo">>;

export async function addService(
  metadata: RestMetadata,
  values: Record<string, unknown>,
): Promise<string> {
  const record = { ...values, url_host_name: values.url_host_name ?? "" };
  await checkAddress(metadata, record);
  checkHeaders(values.options);
  return metadata.insert("service", record);
}

/** With what follows from elsewhere. */
export async function describeAll(
  metadata: RestMetadata,
  { rest }: CommandContext,
  found: MetadataRow[],
) {
  if (found.length === 0) return [];
  const address = await rest.httpOf(metadata.session).address(metadata);
  const { current_service_id: current } = await metadata.config();
  return found.map((service) => ({
    ...service,
    is_current: Number(service.id === current),
    full_service_path: `${service.url_host_name ?? ""}${service.url_context_root}`,
    host_ctx: `${address}${service.url_context_root}`,
  }));
}

async function findService(
  metadata: RestMetadata,
  args: CommandArguments<
    "service_id" | "url_context_root" | "url_host_name" | "get_default" | "auto_select_single"
  >,
): Promise<MetadataRow | undefined> {
  const id = args.optionalText("service_id");
  if (id) return metadata.get("service", id);
  const all = await metadata.list("service");
  const root = args.optionalText("url_context_root");
  if (root) {
    const host = args.optionalText("url_host_name") ?? "";
    return all.find((one) => one.url_context_root === root && (one.url_host_name ?? "") === host);
  }
  if (args.any("get_default")) {
    const { current_service_id: current } = await metadata.config();
    return all.find((one) => one.id === current);
  }
  return args.any("auto_select_single") && all.length === 1 ? all[0] : undefined;
}

async function checkAddress(
  metadata: RestMetadata,
  { id, url_context_root: root, url_host_name: host }: Record<string, unknown>,
): Promise<void> {
  if (typeof root !== "string" || !/^\/[^/]/.test(root)) {
    throw new Error('The path of a REST service must begin with "/" and have a name.');
  }
  checkParts(root);
  if (root.toLowerCase() === "/kalo") {
    throw new Error(`The request path \`${root}\` is reserved and cannot be used.`);
  }
  const others = (await metadata.list("service")).filter((one) => one.id !== id);
  // Texts of the server ignore upper and lower case, addresses don't.
  if (
    others.some(
      (one) => one.url_context_root === root && (one.url_host_name ?? "") === (host ?? ""),
    )
  ) {
    throw new Error(`There is a REST service with the path ${root} already.`);
  }
}
