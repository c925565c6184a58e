import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { checkSchema, offeredType } from "../../rest/offered";
import type { CommandFamily } from "../command";
import { changing, publishing, reading, values } from "./metadata-command";
import { checkItemsPerPage, checkPath, moveGrants } from "./paths";

const fields = `service_id request_path requires_auth enabled items_per_page comments options metadata`;

export const schemas = {
  "list.schemas": reading(async (metadata, args) => {
    const id = args.optionalText("service_id");
    return describeSchemas(
      metadata,
      await metadata.list("db_schema", id ? { service_id: id } : {}),
    );
  }),
  "get.schema": reading(async (metadata, args) => {
    const id = args.optionalText("schema_id");
    if (id) return (await describeSchemas(metadata, [await metadata.get("db_schema", id)]))[0];
    const wanted = Object.entries({
      service_id: args.optionalText("service_id"),
      request_path: args.optionalText("request_path"),
      name: args.optionalText("schema_name"),
    }).filter(([, value]) => value !== undefined);
    const found = (await metadata.list("db_schema")).filter((schema) =>
      wanted.every(([name, value]) => schema[name] === value),
    );
    const isMeant = found.length > 0 && (wanted.length > 0 || found.length === 1);
    return isMeant ? (await describeSchemas(metadata, found))[0] : undefined;
  }),
  "add.schema": changing(async (metadata, args) => {
    const record = { ...values(args, fields), name: args.text("schema_name") };
    return addSchema(metadata, record);
  }),
  "update.schema": publishing(async (metadata, args) => {
    const held = await metadata.get("db_schema", args.text("schema_id"));
    const { schema_name: name, ...value } = args.record("value");
    const record = { ...held, ...value, ...(name !== undefined && { name }) };
    await check(metadata, record, held.name);
    if (record.name !== held.name) await checkMove(metadata, held, String(record.name));
    await metadata.update("db_schema", held.id, record);
    const { url_context_root } = await metadata.get("service", String(held.service_id));
    const place = { service_path: url_context_root, schema_path: held.request_path };
    await moveGrants(metadata, place, value.request_path);
  }),
  "delete.schema": publishing(async (metadata, args) => {
    const { id } = await metadata.get("db_schema", args.text("schema_id"));
    await metadata.delete("db_schema", id);
  }),
} satisfies Partial<CommandFamily<"kalo">>;

export async function addSchema(
  metadata: RestMetadata,
  record: Record<string, unknown>,
): Promise<string> {
  await check(metadata, record);
  return metadata.insert("db_schema", record);
}

async function check(
  metadata: RestMetadata,
  record: Record<string, unknown>,
  formerName?: unknown,
): Promise<void> {
  if (record.name !== formerName) await checkSchema(metadata.session, String(record.name));
  const where = { service_id: (await metadata.get("service", String(record.service_id))).id };
  checkItemsPerPage(record);
  checkPath(record, [
    ...(await metadata.list("db_schema", where)),
    ...(await metadata.list("content_set", where)),
  ]);
}

/** What is served from one schema has to be in the other, too. */
async function checkMove(
  metadata: RestMetadata,
  { id, name: from }: MetadataRow,
  to: string,
): Promise<void> {
  for (const one of await metadata.list("db_object", { db_schema_id: id })) {
    const objects = await metadata.list("object", { db_object_id: one.id });
    const definitions = objects.map(({ definition }) => definition);
    const find = (schema: string) => offeredType(metadata.session, one, schema, definitions);
    await find(to).catch(async (error) => {
      const isServed = await find(String(from)).catch(() => false);
      if (isServed) throw error;
    });
  }
}

/** The tree compares a schema's place with the caption of its service, so the address stays away. */
async function describeSchemas(metadata: RestMetadata, found: MetadataRow[]) {
  const services = await metadata.list("service");
  return found.map((schema) => {
    const service = services.find(({ id }) => id === schema.service_id);
    const host_ctx = `${service?.url_host_name ?? ""}${service?.url_context_root ?? ""}`;
    return { ...schema, host_ctx };
  });
}
