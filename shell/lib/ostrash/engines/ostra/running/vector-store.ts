import { randomUUID } from "node:crypto";
import { quotedName } from "../../../../../../protocol/quoted-names";
import { Buckets } from "../../../cloud/buckets";
import { EngineError } from "../../engine";
import { serverError } from "../errors";
import { quoteName } from "../pieces/translation";
import { parseStatement } from "../reading/statement";
import type { ServerSession } from "../session/server-session";
import { createTask } from "../system/tasks";
import type { TableDefinition } from "../types/definitions";
import { isObject, type Json } from "../types/json";
import { quotedText } from "../types/quoted-text";
import { documentFormats, largestPage, segmentsOf } from "./document-segments";
import { changeStructure, schemaForChange } from "./structure";
import { build } from "./tables/build";
import { newTable } from "./tables/table-definition";

interface Document {
  uri: string;
  size: number;
  /** Read when they are written, one after the other. */
  segments: Iterable<string>;
}

const refused = (message: string) => new EngineError(message, 1644);

/**
 * Fills a new table with documents from object storage, or loads tables with such documents again.
 * The rows are there at once. That the engine takes its time shows in the task that is answered.
 */
export function loadVectorStore(session: ServerSession, uri: string, options: Json): string {
  if (!isObject(options)) throw refused("The options must be a JSON object.");
  const given = Array.isArray(options.uris) ? options.uris : [];
  const uris = [...(uri ? [{ uri }] : []), ...given].map((one) => (isObject(one) ? one : {}));
  const named = (key: string) =>
    uris.flatMap((one) => (typeof one[key] === "string" ? [String(one[key])] : []));
  const [places, tables] = [named("uri"), named("table_name")];
  if (places.length + tables.length < Math.max(1, uris.length)) {
    throw refused("Each of the URIs must name a place in object storage or a table.");
  }
  if (places.length > 0 && tables.length > 0) {
    throw refused("Load tables again and new documents in two steps.");
  }
  const text = (key: string) => (typeof options[key] === "string" ? String(options[key]) : "");
  const schema = schemaForChange(session, { schema: text("schema_name") || undefined });
  const work = { schema, taskName: text("task_name"), description: text("description") };
  if (tables.length > 0) return reload(session, work, tables);
  const formats = Array.isArray(options.formats) ? options.formats.map(String) : [];
  return load(session, { ...work, table: text("table_name"), places, formats });
}

interface Loading {
  schema: string;
  taskName: string;
  description: string;
  /** How many files of other formats lie there. */
  leftOut?: number;
}

function load(
  session: ServerSession,
  loading: Loading & { table: string; places: string[]; formats: string[] },
): string {
  const { schema, places, formats, description } = loading;
  for (const needed of ["CREATE", "INSERT"]) {
    session.rights.meet({ any: [needed], schema, object: loading.table });
  }
  const file = session.connection.schemas.file(schema);
  const isTaken = (name: string) => file.object("table", name) ?? file.object("view", name);
  let table = loading.table;
  for (let number = 1; table === ""; number++) {
    const free = `tarnpool_data_${number}`;
    if (!isTaken(free)) table = free;
  }
  if (isTaken(table)) throw serverError("tableExists", table);
  const { documents, leftOut } = documentsAt(session, places, formats);
  const id = randomUUID();
  const definition = definitionOf(session, schema, table, description);
  const size = documents.reduce((sum, one) => sum + one.size, 0);
  definition.vectorStore = { uris: places, size, changedAt: Date.now(), loadedBy: id };
  changeStructure(session, schema, (t) => {
    build(session, t, schema, definition);
    session.connection.schemas.save(schema, "table", definition);
    insertDocuments(session, schema, definition.name, documents);
  });
  const items = places.map((uri) => ({ table_name: definition.name, uri }));
  const name = `Loading ${definition.name}`;
  return startTask(session, id, { ...loading, leftOut }, items, size, name);
}

function reload(session: ServerSession, loading: Loading, names: string[]): string {
  const { schema } = loading;
  const id = randomUUID();
  const file = session.connection.schemas.file(schema);
  const tables = names.map((name) => {
    session.rights.meet({ any: ["ALTER"], schema, object: name });
    const table = file.object("table", name);
    if (!table) throw serverError("unknownTableName", schema, name);
    if (!table.vectorStore) throw refused(`The table ${name} holds no documents.`);
    return { ...table, vectorStore: { ...table.vectorStore, loadedBy: id } };
  });
  changeStructure(session, schema, () => {
    for (const table of tables) session.connection.schemas.save(schema, "table", table);
  });
  const items = tables.flatMap(({ name, vectorStore }) =>
    vectorStore.uris.map((uri) => ({ table_name: name, uri })),
  );
  const size = tables.reduce((sum, { vectorStore }) => sum + vectorStore.size, 0);
  return startTask(session, id, loading, items, size, `Loading ${names.join(", ")}`);
}

function startTask(
  session: ServerSession,
  id: string,
  { schema, taskName, description, leftOut }: Loading,
  items: object[],
  size: number,
  name: string,
): string {
  const seconds = Math.min(60, 8 + size / 2 ** 20);
  const data = JSON.stringify({ schema_name: schema, description, items, left_out: leftOut });
  return createTask(session, { id, name: taskName || name, type: "Cogna_Load", data, seconds });
}

function definitionOf(
  session: ServerSession,
  schema: string,
  table: string,
  comment: string,
): TableDefinition {
  const statement = parseStatement(
    `CREATE TABLE ${quotedName(table)} (
      document_id INT UNSIGNED NOT NULL,
      document_name VARCHAR(1024) NOT NULL,
      segment_number INT UNSIGNED NOT NULL,
      segment TEXT NOT NULL,
      PRIMARY KEY (document_id, segment_number)
    ) SECONDARY_ENGINE=VANTOR COMMENT=${quotedText(comment)}`,
    session.settings.readingMode(""),
  );
  if (statement.kind !== "create table") throw serverError("tableExists", table);
  return newTable(statement, session.connection.schemas.find(schema)!);
}

function insertDocuments(
  session: ServerSession,
  schema: string,
  table: string,
  documents: Document[],
): void {
  const insert = session.connection.database.prepare(
    `INSERT INTO ${session.connection.schemas.attach(schema)}.${quoteName(table)}
      (document_id, document_name, segment_number, segment) VALUES (?, ?, ?, ?)`,
  );
  for (const [document, { uri, segments }] of documents.entries()) {
    let number = 0n;
    for (const segment of segments) insert.run(BigInt(document + 1), uri, ++number, segment);
  }
}

/** Reads what stands at the places, each document once. */
function documentsAt(session: ServerSession, places: string[], formats: string[]) {
  const unknown = formats.find((format) => !Object.hasOwn(documentFormats, format));
  if (unknown !== undefined) throw refused(`Documents in the format ${unknown} cannot be loaded.`);
  const endings = Object.entries(documentFormats).flatMap(([format, ending]) =>
    formats.length === 0 || formats.includes(format) ? [ending] : [],
  );
  const buckets = new Buckets(session.parts.host.dataFolder);
  const documents = new Map<string, Document>();
  const others = new Set<string>();
  for (const place of places) {
    const [, bucketName, namespace, path] =
      /^nimbra:\/\/([^/@]+)@([^/]+)\/?(.*)$/s.exec(place) ?? [];
    if (!bucketName) throw refused(`"${place}" is no place in object storage.`);
    const bucket = buckets.find(namespace, bucketName);
    const isFolder = path === "" || path.endsWith("/");
    const objects = bucket.objects(path).filter(({ name }) => isFolder || name === path);
    if (objects.length === 0) throw refused(`There is nothing at ${place}.`);
    for (const { name, size } of objects) {
      const uri = `nimbra://${bucketName}@${namespace}/${name}`;
      if (documents.has(uri)) continue;
      if (!endings.some((ending) => ending.test(name))) {
        others.add(uri);
        continue;
      }
      if (documentFormats.html.test(name) && size > largestPage) {
        throw refused(`${name} is too large for a page: save its text as a .txt file.`);
      }
      documents.set(uri, { uri, size, segments: segmentsOf(name, () => bucket.read(name)) });
    }
  }
  if (documents.size === 0) throw refused("None of the files has a format that can be loaded.");
  return { documents: [...documents.values()], leftOut: others.size };
}
