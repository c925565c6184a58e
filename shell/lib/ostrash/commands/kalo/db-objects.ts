import { type CommandArguments, isRecord } from "../../arguments";
import { sameName } from "../../engines/ostra/types/names";
import {
  addedNames,
  fieldNames,
  type MappedTable,
  mappedTable,
  takesUserId,
} from "../../rest/http/mapping";
import type { MetadataRow, RestMetadata } from "../../rest/metadata/metadata";
import { checkRoutine, isRoutine, offeredType, storedRoutine } from "../../rest/offered";
import { columnEntries } from "../../rest/relations";
import type { WorkingSession } from "../../sessions/working-session";
import type { CommandContext, CommandFamily } from "../command";
import { publishing, reading, values } from "./metadata-command";
import { checkItemsPerPage, checkPath, moveGrants } from "./paths";
import { addSchema } from "./schemas";

const fields = `request_path enabled crud_operation_format requires_auth auto_detect_media_type options metadata
  items_per_page comments media_type auth_stored_procedure`;

/** Tables, views and routines that REST services offer. */
export const dbObjects = {
  "list.db_objects": reading(async (metadata, args, context) =>
    describeAll(
      metadata,
      context,
      await metadata.list("db_object", { db_schema_id: args.text("schema_id") }),
    ),
  ),
  "get.db_object": reading(async (metadata, args, context) => {
    const id = args.optionalText("db_object_id");
    if (id) {
      return (await describeAll(metadata, context, [await metadata.get("db_object", id)]))[0];
    }
    const path = args.optionalText("absolute_request_path");
    const all = await describeAll(metadata, context, await metadata.list("db_object"));
    return all.find(
      (one) => `${one.service_path}${one.schema_request_path}${one.request_path}` === path,
    );
  }),
  "add.db_object": publishing(async (metadata, args) => {
    const record = {
      ...values(args, fields),
      name: args.text("db_object_name"),
      object_type: args.text("db_object_type"),
    };
    const schemaId = args.optionalText("schema_id") ?? (await schemaFor(metadata, args));
    const objects = args.has("objects") ? args.list("objects") : [];
    return publish(metadata, { ...record, db_schema_id: schemaId }, objects);
  }),
  "update.db_object": publishing(async (metadata, args) => {
    const held = await metadata.get("db_object", args.text("db_object_id"));
    const { objects, ...value } = args.record("value");
    if (value.db_schema_id === undefined || value.db_schema_id === null) {
      throw new Error("The schema does not belong to the chosen REST service.");
    }
    const record = { ...held, ...value };
    await publish(metadata, record, Array.isArray(objects) ? objects : undefined);
    const schema = await metadata.get("db_schema", String(held.db_schema_id));
    const service = await metadata.get("service", String(schema.service_id));
    const place = {
      service_path: service.url_context_root,
      schema_path: schema.request_path,
      object_path: held.request_path,
    };
    await moveGrants(metadata, place, record.request_path);
  }),
  "delete.db_object": publishing(async (metadata, args) => {
    const { id } = await metadata.get("db_object", args.text("db_object_id"));
    await metadata.delete("db_object", id);
  }),

  "get.objects": reading(async (metadata, args) =>
    (await objectsOf(metadata, args.text("db_object_id"))).map((object) => ({
      ...object,
      fields: undefined,
    })),
  ),
  "get.object_fields_with_references": reading(async (metadata, args) => {
    const { definition } = await metadata.get("object", args.text("object_id"));
    return withLevels((definition as { fields?: Field[] }).fields ?? []);
  }),
  "get.table_columns_with_references": reading(async (metadata, args) => {
    const table = args.text("db_object_name");
    return columnEntries(metadata.session, { schema: args.text("schema_name"), table });
  }),
  "get.db_object_parameters": reading(async ({ session }, args) => {
    const [schema, name] = [args.text("db_schema_name"), args.text("db_object_name")];
    // What is missing must not seem to have no parameters.
    await checkRoutine(session, args.text("db_type"), schema, name);
    return (await storedRoutine(session, args.text("db_type"), schema, name)).parameters;
  }),
  "get.db_function_return_type": reading(async ({ session }, args) => {
    const [schema, name] = [args.text("db_schema_name"), args.text("db_object_name")];
    await checkRoutine(session, "FUNCTION", schema, name);
    return (await storedRoutine(session, "FUNCTION", schema, name)).returns;
  }),
} satisfies Partial<CommandFamily<"kalo">>;

interface Field {
  parent_reference_id?: string;
  represents_reference_id?: string;
  position?: number;
  lev?: number;
}

/** How deep each field lies, 1 for the top. */
function withLevels(all: Field[]): Field[] {
  const levelOf = ({ parent_reference_id: id }: Field, depth = 1): number => {
    const owner = id ? all.find((field) => field.represents_reference_id === id) : undefined;
    return owner && depth < 100 ? levelOf(owner, depth + 1) : depth;
  };
  return all.map((field) => ({ ...field, lev: levelOf(field) }));
}

export async function objectsOf(
  metadata: RestMetadata,
  dbObjectId: string,
): Promise<MetadataRow[]> {
  const rows = await metadata.list("object", { db_object_id: dbObjectId });
  return rows
    .toSorted((one, other) => Number(one.position) - Number(other.position))
    .map(({ definition, id }) => ({ ...(definition as Record<string, unknown>), id }));
}

/** Each name stands once in a document, as the HTTP service will read the mapping. */
function checkNames(table: MappedTable): void {
  const names = fieldNames(table);
  const twice = names.find((name, index) => names.indexOf(name) < index);
  if (twice !== undefined) throw new Error(`Two fields have the name "${twice}".`);
  for (const reference of table.references) {
    if (!reference.reducedTo) checkNames(reference.table);
  }
}

/** Without a field that takes the ids of users, nobody gets any rows. Forms send the types that were stored. */
async function checkOwner(
  session: WorkingSession,
  type: string,
  { owner, references, schema, table }: MappedTable,
): Promise<void> {
  for (const one of references) await checkOwner(session, type, one.table);
  if (!owner) return;
  if (owner.column === "") {
    throw new Error("The row ownership field is gone. Choose another one.");
  }
  const all = isRoutine({ object_type: type })
    ? (await storedRoutine(session, type, schema, table)).parameters
    : (await columnEntries(session, { schema, table })).map((one) => ({ ...one.db_column }));
  const now: Record<string, unknown> =
    all.find((one) => sameName(`${one.name}`, owner.column)) ?? {};
  const datatype = String(now.datatype ?? "").toLowerCase();
  if (now.mode === "OUT" || !takesUserId({ datatype })) {
    throw new Error(
      `The row ownership field ${owner.column} cannot take the id of a user. Choose one that takes BINARY(16).`,
    );
  }
}

/** Stores an object with all that it is made of. Without `designed` its mappings stay as they are. */
export async function publish(
  metadata: RestMetadata,
  record: Record<string, unknown>,
  designed?: unknown[],
): Promise<string> {
  checkItemsPerPage(record);
  const schema = await metadata.get("db_schema", String(record.db_schema_id));
  const place = { schema: String(schema.name), table: String(record.name) };
  for (const object of designed?.filter(isRecord) ?? []) {
    const table = mappedTable(object, place);
    checkNames(table);
    if (table.owner && isRoutine(record) && object.kind === "RESULT") {
      throw new Error("Of a routine, only a parameter can be the row ownership field.");
    }
    await checkOwner(metadata.session, String(record.object_type), table);
    // A client that sends back what it has read would write it into the column.
    const added = fieldNames(table).find((name) => addedNames.includes(name));
    if (added && !isRoutine(record)) {
      throw new Error(`The service itself adds "${added}". Give the field another name.`);
    }
  }
  checkPath(record, await metadata.list("db_object", { db_schema_id: schema.id }));
  const known = record.id as string | undefined;
  const held = known ? await metadata.get("db_object", known) : undefined;
  const isSame = ["db_schema_id", "object_type", "name", "auth_stored_procedure"].every(
    (name) => held && (held[name] ?? "") === (record[name] ?? ""),
  );
  const objects = designed ?? (known ? await objectsOf(metadata, known) : []);
  // What is gone since can still be closed.
  const object_type = isSame
    ? record.object_type
    : await offeredType(metadata.session, record, String(schema.name), objects);
  const row = { ...record, object_type };
  if (known) await metadata.update("db_object", known, row);
  const id = known ?? (await metadata.insert("db_object", row));
  if (!designed) return id;
  for (const old of await metadata.list("object", { db_object_id: id })) {
    await metadata.delete("object", old.id);
  }
  for (const object of designed.filter(isRecord)) {
    const definition = { ...object, db_object_id: id };
    const { id: objectId, position = 0 } = object;
    await metadata.insert("object", { id: objectId, db_object_id: id, position, definition });
  }
  return id;
}

/** The REST schema that offers a schema of the server, made when it is missing. */
async function schemaFor(
  metadata: RestMetadata,
  args: CommandArguments<"schema_name" | "auto_add_schema">,
): Promise<string> {
  const name = args.text("schema_name");
  const { current_service_id: serviceId } = await metadata.config();
  if (!serviceId) throw new Error("Please create a REST Service first.");
  const where = { service_id: serviceId };
  const found = (await metadata.list("db_schema", where)).find((schema) => schema.name === name);
  if (found) return found.id;
  if (!args.flag("auto_add_schema")) throw new Error(`The schema ${name} is not offered yet.`);
  const record = { ...where, name, request_path: `/${name}`, enabled: 1 };
  return addSchema(metadata, record);
}

async function describeAll(
  metadata: RestMetadata,
  { rest }: CommandContext,
  found: MetadataRow[],
): Promise<MetadataRow[]> {
  if (found.length === 0) return [];
  const address = await rest.httpOf(metadata.session).address(metadata);
  const schemas = await metadata.list("db_schema");
  const services = await metadata.list("service");
  // One question for all: each would go through the whole table.
  const where = found.length === 1 ? { db_object_id: found[0].id } : {};
  const objects = await metadata.list("object", where);
  return found.map((one) => {
    const schema = schemas.find(({ id }) => id === one.db_schema_id);
    const service = services.find(({ id }) => id === schema?.service_id);
    const service_path = service?.url_context_root ?? "";
    const own = objects.filter(({ db_object_id: id }) => id === one.id);
    return {
      ...one,
      schema_name: schema?.name,
      schema_request_path: schema?.request_path,
      service_id: service?.id,
      service_path,
      host_ctx: `${address}${service_path}`,
      crud_operations: crudOperations(
        one,
        own.map(({ definition }) => definition as Record<string, unknown>),
      ),
    };
  });
}

/** What clients may do with an object, as its mapping says. */
function crudOperations(
  { object_type: type }: MetadataRow,
  objects: Array<Record<string, unknown>>,
): string[] {
  if (type === "PROCEDURE" || type === "FUNCTION") return ["UPDATE"];
  const options = objects.map((object) => (isRecord(object.options) ? object.options : {}));
  const allows = (name: string) => options.some((one) => one[`dataMappingView${name}`]);
  const writes = ["Insert", "Update", "Delete"].filter(allows);
  return ["READ", ...writes.map((name) => name.toUpperCase())];
}
