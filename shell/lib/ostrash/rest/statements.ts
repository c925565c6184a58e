import { quoted } from "../../../../protocol/quoted-names";
import {
  jsonText,
  type PublishedObject,
  pathText,
  restObjectStatement,
  type StatementObject,
  text,
} from "../../../../protocol/rest-statement";
import { loginName } from "./login-name";
import type { MetadataRow, RestMetadata } from "./metadata/metadata";
import type { MetadataTable } from "./metadata/tables";
import { columnEntries } from "./relations";
import { vendors } from "./vendors";

type Values = Record<string, unknown>;

const word = (name: string, value: unknown) => (value ? `${name} ${text(value)}` : undefined);
const record = (name: string, value: unknown) => (value ? `${name} ${jsonText(value)}` : undefined);

function statement(head: string, clauses: Array<string | undefined>): string {
  const lines = clauses.flatMap((clause) => (clause ? [`    ${clause}`] : []));
  return `${[head, ...lines].join("\n")};`;
}

/** What a service offers: objects of the server, and files. */
export type Endpoints = "none" | "database" | "all";

/** The statement that makes a service again, with those of its contents when they are wanted. */
export async function serviceStatement(
  metadata: RestMetadata,
  id: string,
  endpoints: Endpoints,
): Promise<string> {
  const service = await metadata.get("service", id);
  const links = await metadata.list("service_auth_app", { service_id: id });
  const apps = await Promise.all(
    links.map(({ auth_app_id: app }) => metadata.find("auth_app", String(app))),
  );
  const authentication = [
    word("PATH", service.auth_path),
    word("REDIRECTION", service.auth_completed_url),
    word("VALIDATION", service.auth_completed_url_validation),
    word("PAGE CONTENT", service.auth_completed_page_content),
  ].filter((clause) => clause !== undefined);
  const named = Array.isArray(service.url_protocol) ? service.url_protocol : [];
  // Of a project from elsewhere, anything may stand there.
  const protocols = named.filter((protocol) => /^https?$/i.test(String(protocol)));
  const head = `CREATE OR REPLACE REST SERVICE ${pathText(servicePath(service))}`;
  const own = statement(head, [
    service.enabled ? undefined : "DISABLED",
    service.published ? "PUBLISHED" : undefined,
    ...protocols.map((protocol) => `PROTOCOL ${protocol}`),
    authentication.length > 0 ? `AUTHENTICATION ${authentication.join(" ")}` : undefined,
    word("COMMENT", service.comments),
    record("OPTIONS", service.options),
    record("METADATA", service.metadata),
    ...apps.map((app) => app && `ADD AUTH APP ${quoted(String(app.name))} IF EXISTS`),
  ]);
  if (endpoints === "none") return own;
  const schemas = await metadata.list("db_schema", { service_id: id });
  const contents = await Promise.all(
    schemas.map((schema) => schemaStatement(metadata, schema.id, true)),
  );
  const sets = endpoints === "all" ? await metadata.list("content_set", { service_id: id }) : [];
  for (const set of sets) {
    contents.push(await contentSetStatement(metadata, set.id));
    const files = await metadata.list("content_file", { content_set_id: set.id });
    for (const file of files) contents.push(await fileStatement(metadata, file));
  }
  return [own, ...contents].join("\n\n");
}

/** Without the files in it. */
export async function contentSetStatement(metadata: RestMetadata, id: string): Promise<string> {
  const set = await metadata.get("content_set", id);
  const service = await metadata.get("service", String(set.service_id));
  const place = `${pathText(String(set.request_path))} ON SERVICE ${pathText(servicePath(service))}`;
  return statement(`CREATE OR REPLACE REST CONTENT SET ${place}`, [
    access(set.enabled),
    login(set),
    word("COMMENT", set.comments),
    record("OPTIONS", set.options),
  ]);
}

export async function contentFileStatement(metadata: RestMetadata, id: string): Promise<string> {
  return fileStatement(metadata, await metadata.get("content_file", id));
}

async function fileStatement(metadata: RestMetadata, file: MetadataRow): Promise<string> {
  const set = await metadata.get("content_set", String(file.content_set_id));
  const service = await metadata.get("service", String(set.service_id));
  const place = `ON SERVICE ${pathText(servicePath(service))} CONTENT SET ${pathText(String(set.request_path))}`;
  const bytes = Buffer.from(String(file.content ?? ""), "base64");
  const written = bytes.toString();
  const isText = !written.includes("\0") && Buffer.from(written).equals(bytes);
  return statement(
    `CREATE OR REPLACE REST CONTENT FILE ${pathText(String(file.request_path))} ${place}`,
    [
      isText ? `CONTENT ${text(written)}` : `BINARY CONTENT ${text(file.content)}`,
      access(file.enabled),
      file.requires_auth ? "AUTHENTICATION REQUIRED" : undefined,
      record("OPTIONS", file.options),
    ],
  );
}

/** Without the secret that the vendor knows. */
export async function authAppStatement(metadata: RestMetadata, id: string): Promise<string> {
  const app = await metadata.get("auth_app", id);
  const vendor = vendors.find((one) => one.id === app.auth_vendor_id)?.name ?? "";
  const role = await linked(metadata, "role", app.default_role_id);
  return statement(
    `CREATE OR REPLACE REST AUTH APP ${quoted(String(app.name))} VENDOR ${quoted(String(vendor))}`,
    [
      app.enabled ? undefined : "DISABLED",
      word("COMMENT", app.description),
      `${app.limit_to_registered_users ? "DO NOT " : ""}ALLOW NEW USERS TO REGISTER`,
      // An empty name gives new users none.
      `DEFAULT ROLE ${role ? quoted(String(role.caption)) : '""'}`,
      word("APP ID", app.app_id),
      word("URL", app.url),
    ],
  );
}

/** Without the password, which nobody knows. */
export async function userStatement(metadata: RestMetadata, id: string): Promise<string> {
  const user = await metadata.get("user", id);
  const app = await metadata.get("auth_app", String(user.auth_app_id));
  return statement(
    `CREATE OR REPLACE REST USER ${quoted(String(loginName(user)))}@${quoted(String(app.name))}`,
    [
      user.login_permitted ? undefined : "ACCOUNT LOCK",
      record("APP OPTIONS", user.app_options),
      record("OPTIONS", user.options),
    ],
  );
}

/** Behind a service, a role that is there already stays as it is, and knows no roles of other services. */
export async function roleStatement(
  metadata: RestMetadata,
  id: string,
  behindServiceId?: string,
): Promise<string> {
  const role = await metadata.get("role", id);
  const parent = await linked(metadata, "role", role.parent_id);
  const service = await linked(metadata, "service", role.service_id);
  const isKnown = !(behindServiceId && parent?.service_id) || parent.service_id === behindServiceId;
  const head = behindServiceId ? "CREATE REST ROLE IF NOT EXISTS" : "CREATE OR REPLACE REST ROLE";
  return statement(`${head} ${quoted(String(role.caption))}`, [
    parent && isKnown ? `EXTENDS ${quoted(String(parent.caption))}` : undefined,
    service ? `ON SERVICE ${pathText(servicePath(service))}` : undefined,
    word("COMMENT", role.description),
    record("OPTIONS", role.options),
  ]);
}

export async function schemaStatement(
  metadata: RestMetadata,
  id: string,
  withContents: boolean,
): Promise<string> {
  const schema = await metadata.get("db_schema", id);
  const service = await metadata.get("service", String(schema.service_id));
  const path = pathText(String(schema.request_path));
  const head = `CREATE OR REPLACE REST SCHEMA ${path} ON SERVICE ${pathText(servicePath(service))}`;
  const items = Number(schema.items_per_page);
  const own = statement(head, [
    `FROM ${quoted(String(schema.name))}`,
    access(schema.enabled),
    login(schema),
    items ? `ITEMS PER PAGE ${items}` : undefined,
    word("COMMENT", schema.comments),
    record("OPTIONS", schema.options),
    record("METADATA", schema.metadata),
  ]);
  if (!withContents) return own;
  const objects = await metadata.list("db_object", { db_schema_id: id });
  const contents = await Promise.all(objects.map((one) => dbObjectStatement(metadata, one.id)));
  return [own, ...contents].join("\n\n");
}

export async function dbObjectStatement(metadata: RestMetadata, id: string): Promise<string> {
  const row = await metadata.get("db_object", id);
  const schema = await metadata.get("db_schema", String(row.db_schema_id));
  const service = await metadata.get("service", String(schema.service_id));
  const published = {
    servicePath: servicePath(service),
    schemaPath: String(schema.request_path),
    schemaName: String(schema.name),
    ...camelNames(row),
  } as unknown as PublishedObject;
  const objects = (await metadata.list("object", { db_object_id: id }))
    .toSorted((one, other) => Number(one.position) - Number(other.position))
    .map(({ definition }) => statementObject(definition as Definition));
  await markShared(metadata, published, objects);
  const found = restObjectStatement(published, objects);
  if (!found) throw new Error(`The object ${row.request_path} has no mapping.`);
  const detects = row.auto_detect_media_type && !row.media_type;
  // The usual number is left out, unless the schema has another one.
  const isOwnNumber = schema.items_per_page && Number(row.items_per_page) === 25;
  const more = [
    isOwnNumber ? "ITEMS PER PAGE 25" : undefined,
    detects ? "MEDIA TYPE AUTODETECT" : undefined,
    record("OPTIONS", row.options),
  ];
  return statement(found.slice(0, -1), more);
}

/** Finds out where a table's name is not enough to tell a relation. */
async function markShared(
  { session }: RestMetadata,
  { name, schemaName }: PublishedObject,
  objects: StatementObject[],
): Promise<void> {
  const all = objects.flatMap(({ fields = [] }) => fields);
  for (const { objectReference: reference, parentReferenceId } of all) {
    if (!reference) continue;
    const parent = all.find((one) => one.representsReferenceId === (parentReferenceId ?? ""));
    const { referencedSchema: schema = schemaName, referencedTable: table = name } =
      parent?.objectReference?.referenceMapping ?? {};
    // Tables may have gone since.
    const entries = await columnEntries(session, { schema, table }).catch(() => []);
    const { referencedSchema, referencedTable } = reference.referenceMapping;
    const same = entries.filter(
      ({ reference_mapping: one }) =>
        one?.referenced_schema === referencedSchema && one.referenced_table === referencedTable,
    );
    reference.isShared = same.length > 1;
  }
}

const linked = async (metadata: RestMetadata, table: MetadataTable, id: unknown) =>
  id ? metadata.find(table, String(id)) : undefined;

const servicePath = (service: MetadataRow) => String(service.url_context_root);

const login = ({ requires_auth: isNeeded }: MetadataRow) =>
  `AUTHENTICATION ${isNeeded ? "" : "NOT "}REQUIRED`;

const access = (enabled: unknown) => (enabled === 2 ? "PRIVATE" : enabled ? undefined : "DISABLED");

interface Definition extends Values {
  fields?: Array<
    Values & { db_column?: Values; object_reference?: Values & { reference_mapping: Values } }
  >;
}

function statementObject({ fields, ...object }: Definition): StatementObject {
  const converted = fields?.map((field) => {
    const { db_column: column, object_reference: reference } = field;
    return {
      // What older definitions leave out is allowed.
      allowFiltering: true,
      ...camelNames(field),
      dbColumn: column && camelNames(column),
      objectReference: reference && {
        ...camelNames(reference),
        referenceMapping: camelNames(reference.reference_mapping),
      },
    };
  });
  return { ...camelNames(object), fields: converted } as unknown as StatementObject;
}

/** The names of one record, not of those in it: those of users stay as they are. */
function camelNames(value: Values): Values {
  const camel = (name: string) => name.replaceAll(/_(\w)/g, (_, letter) => letter.toUpperCase());
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [camel(name), one]));
}
