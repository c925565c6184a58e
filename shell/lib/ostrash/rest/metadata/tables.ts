/** The schema that holds the REST services of a server. By its name a connection shows them. */
export const metadataSchema = "ostra_rest_service_metadata";

/** The version of the tables below. */
export const metadataVersion = "1.1.0";

const columnTypes = {
  // Ids differ in upper and lower case alone.
  id: "VARCHAR(24) COLLATE utf8mb4_bin",
  name: "VARCHAR(255) COLLATE utf8mb4_bin",
  text: "LONGTEXT",
  number: "INT",
  flag: "TINYINT",
  /** Records of the user: their keys and order stay as they came. */
  json: "LONGTEXT",
  bytes: "LONGBLOB",
};

export type ColumnKind = keyof typeof columnTypes;

/** Each table has an id, too. The columns are the fields of the records that pages see. */
const metadataTables = {
  service: {
    name: "name",
    url_context_root: "name",
    url_host_name: "name",
    url_protocol: "json",
    enabled: "number",
    published: "flag",
    comments: "text",
    options: "json",
    metadata: "json",
    auth_path: "name",
    auth_completed_url: "text",
    auth_completed_url_validation: "text",
    auth_completed_page_content: "text",
    in_development: "json",
  },
  db_schema: {
    service_id: "id",
    name: "name",
    request_path: "name",
    requires_auth: "flag",
    enabled: "number",
    items_per_page: "number",
    comments: "text",
    options: "json",
    metadata: "json",
  },
  db_object: {
    db_schema_id: "id",
    name: "name",
    request_path: "name",
    enabled: "number",
    object_type: "name",
    crud_operation_format: "name",
    requires_auth: "flag",
    items_per_page: "number",
    comments: "text",
    media_type: "name",
    auto_detect_media_type: "flag",
    auth_stored_procedure: "name",
    options: "json",
    metadata: "json",
  },
  object: { db_object_id: "id", position: "number", definition: "json" },
  auth_app: {
    name: "name",
    auth_vendor_id: "id",
    description: "text",
    url: "text",
    url_direct_auth: "text",
    app_id: "text",
    enabled: "flag",
    limit_to_registered_users: "flag",
    default_role_id: "id",
    options: "json",
  },
  service_auth_app: { service_id: "id", auth_app_id: "id" },
  user: {
    auth_app_id: "id",
    name: "name",
    email: "text",
    vendor_user_id: "text",
    login_permitted: "flag",
    mapped_user_id: "text",
    options: "json",
    app_options: "json",
    salt: "name",
    iterations: "number",
    stored_key: "name",
  },
  role: {
    caption: "name",
    description: "text",
    options: "json",
    /** Has all privileges of this one, too. */
    parent_id: "id",
    /** The only service that it holds for. */
    service_id: "id",
  },
  /** Paths can hold wildcards. Without one, all that lies below is meant. */
  role_privilege: {
    role_id: "id",
    operation: "name",
    service_path: "name",
    schema_path: "name",
    object_path: "name",
  },
  user_role: { user_id: "id", role_id: "id", comments: "text" },
  content_set: {
    service_id: "id",
    request_path: "name",
    enabled: "number",
    requires_auth: "flag",
    comments: "text",
    options: "json",
  },
  content_file: {
    content_set_id: "id",
    request_path: "text",
    size: "number",
    enabled: "number",
    requires_auth: "flag",
    options: "json",
    content: "bytes",
  },
  config: {
    version: "name",
    enabled: "flag",
    options: "json",
    current_service_id: "id",
    /** Grows with every change. */
    metadata_version: "number",
    port: "number",
    /** What the account of the HTTP service has been granted. */
    grants: "json",
  },
} as const satisfies Record<string, Record<string, ColumnKind>>;

export type MetadataTable = keyof typeof metadataTables;

/** What goes when something is deleted: the tables that name it, and by which column. */
export const belongings: ReadonlyArray<[MetadataTable, column: string, owner: MetadataTable]> = [
  ["db_schema", "service_id", "service"],
  ["content_set", "service_id", "service"],
  ["service_auth_app", "service_id", "service"],
  ["service_auth_app", "auth_app_id", "auth_app"],
  ["db_object", "db_schema_id", "db_schema"],
  ["object", "db_object_id", "db_object"],
  ["user", "auth_app_id", "auth_app"],
  ["user_role", "user_id", "user"],
  ["user_role", "role_id", "role"],
  ["role_privilege", "role_id", "role"],
  ["role", "service_id", "service"],
  ["content_file", "content_set_id", "content_set"],
];

export function kindOf(table: MetadataTable, column: string): ColumnKind | undefined {
  if (column === "id") return "id";
  const columns: Record<string, ColumnKind> = metadataTables[table];
  return Object.hasOwn(columns, column) ? columns[column] : undefined;
}

/** Ids are random, so this tells what was made first. */
export const orderColumn = "creation_order";

const columnDefinition = ([name, kind]: [string, ColumnKind]) => `\`${name}\` ${columnTypes[kind]}`;

/** The statements that make all tables. */
export function createStatements(): string[] {
  return Object.entries(metadataTables).map(([table, columns]) => {
    const definitions = Object.entries(columns).map(columnDefinition);
    const id = `id ${columnTypes.id} NOT NULL PRIMARY KEY`;
    const all = [id, ...definitions, `${orderColumn} INT NOT NULL AUTO_INCREMENT UNIQUE`];
    return `CREATE TABLE IF NOT EXISTS ${tableName(table)} (${all.join(", ")})`;
  });
}

export const tableName = (table: string) => `\`${metadataSchema}\`.\`${table}\``;
