import { readFileSync, statSync } from "node:fs";
import type { CommandArguments } from "../../arguments";
import { contentFiles, scriptDefinitions } from "../../rest/content-folder";
import type { RestMetadata } from "../../rest/metadata/metadata";
import { tableName } from "../../rest/metadata/tables";
import { queryRows } from "../../sessions/query-rows";
import { sharedPath } from "../../user-path";
import type { CommandFamily } from "../command";
import { changing, reading, values } from "./metadata-command";
import { checkPath } from "./paths";

const fields = "service_id request_path requires_auth enabled comments options";
const fileFields = "request_path requires_auth enabled options content";

/** A file is kept whole in one row. */
const largestFile = 64 << 20;

/** Files that REST services offer as they are. */
export const content = {
  "get.content_set_count": reading(async (metadata, args) => {
    const id = args.optionalText("service_id");
    return (await metadata.list("content_set", id ? { service_id: id } : {})).length;
  }),
  "list.content_sets": reading(async (metadata, args) => {
    const path = args.optionalText("request_path");
    const all = await metadata.list("content_set", { service_id: args.text("service_id") });
    return all.filter(({ request_path }) => path === undefined || request_path === path);
  }),
  "add.content_set": changing(async (metadata, args, _, request) => {
    const files = args.has("content_dir")
      ? contentFiles(folderOf(args, "content_dir"), args.optionalText("ignore_list"))
      : [];
    const large = files.find(({ size }) => size > largestFile);
    if (large) throw new Error(`The file ${large.path} is larger than 64 MB.`);
    const record = values(args, fields);
    const where = { service_id: args.text("service_id") };
    await metadata.get("service", where.service_id);
    const sets = await metadata.list("content_set", where);
    const former = sets.find(({ request_path }) => request_path === record.request_path);
    if (former && args.any("replace_existing")) await metadata.delete("content_set", former.id);
    const others = sets.filter((set) => set !== former || !args.any("replace_existing"));
    checkPath(record, [...others, ...(await metadata.list("db_schema", where))]);
    const id = await metadata.insert("content_set", record);
    for (const [index, { file, path, size }] of files.entries()) {
      request.send({ info: `Uploading file ${index + 1} of ${files.length}: ${path}` });
      const content = readFileSync(file).toString("base64");
      const row = { content_set_id: id, request_path: path, size, enabled: 1, content };
      await metadata.insert("content_file", row);
    }
    request.send({ number_of_files_uploaded: files.length });
  }),
  "update.content_set": changing(async (metadata, args) => {
    const held = await metadata.get("content_set", args.text("content_set_id"));
    const where = { service_id: held.service_id };
    const value = args.record("value");
    checkPath({ ...held, ...value }, [
      ...(await metadata.list("content_set", where)),
      ...(await metadata.list("db_schema", where)),
    ]);
    await metadata.update("content_set", held.id, value);
  }),
  "delete.content_set": changing(async (metadata, args) => {
    const { id } = await metadata.get("content_set", args.text("content_set_id"));
    await metadata.delete("content_set", id);
  }),
  "list.content_files": reading((metadata, args) => filesOf(metadata, args.text("content_set_id"))),

  /** In place of one that stands at the same path. */
  "add.content_file": changing(async (metadata, args) => {
    const { id } = await metadata.get("content_set", args.text("content_set_id"));
    const row: Record<string, unknown> = { ...values(args, fileFields), content_set_id: id };
    const size = Buffer.byteLength(String(row.content), "base64");
    if (size > largestFile) throw new Error("The file is larger than 64 MB.");
    checkPath(row, []);
    const all = await filesOf(metadata, id);
    const former = all.find(({ request_path: path }) => path === row.request_path);
    if (former) await metadata.delete("content_file", String(former.id));
    await metadata.insert("content_file", { ...row, size });
  }),
  "delete.content_file": changing((metadata, args) =>
    metadata.delete("content_file", args.text("content_file_id")),
  ),

  "get.folder_kalo_script_language": (args) => {
    const definitions = scriptDefinitions(folderOf(args, "path"));
    return definitions && (definitions.language ?? "TypeScript");
  },
  "get.folder_kalo_script_definitions": (args, _, request) => {
    const folder = folderOf(args, "path");
    request.send({ info: `Reading the scripts of ${folder} ...` });
    request.send(scriptDefinitions(folder) ?? {});
  },
} satisfies Partial<CommandFamily<"kalo">>;

/** Without what they hold. */
function filesOf({ session }: RestMetadata, setId: string) {
  return queryRows(
    session,
    `SELECT id, request_path, size, enabled FROM ${tableName("content_file")}
     WHERE content_set_id = ? ORDER BY request_path`,
    [setId],
  );
}

function folderOf<Name extends string>(args: CommandArguments<Name>, name: Name): string {
  const folder = sharedPath(args.text(name));
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error(`There is no folder "${folder}".`);
  }
  return folder;
}
