import { randomUUID } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient } from "../testing";

let backend: BackendClient;
let place: { config_profile: string; compartment_id: string; bucket_name: string };
let folder: string;

beforeAll(async () => {
  backend = await BackendClient.start();
  const compartment_id = await backend.run("vesk.get.current_compartment_id");
  place = { config_profile: "DEFAULT", compartment_id, bucket_name: "backups" };
  folder = join(backend.folder, "engines", "ostra-buckets", "harbour", "backups");
  await list();
});
afterAll(() => backend.close());

const run = (command: string, args = {}) => backend.run(`vesk.${command}`, { ...place, ...args });
const remove = (name: string) => run("delete.bucket_object", { name });

/** The names under a prefix. */
async function list(prefix?: string, delimiter: string | undefined = "/"): Promise<string[]> {
  const { prefixes, objects } = await run("list.bucket_objects", { prefix, delimiter });
  return [...prefixes, ...objects.map(({ name }: { name: string }) => name)];
}

function put(...names: string[]): void {
  for (const name of names) {
    mkdirSync(join(folder, name, ".."), { recursive: true });
    writeFileSync(join(folder, name), name);
  }
}

it("lists one level, or everything below a prefix", async () => {
  put("a/1.txt", "a/b/2.txt", "a/b/3.txt", "ab.txt");
  mkdirSync(join(folder, "a/empty"));
  expect(await list()).toEqual(["a/", "ab.txt"]);
  expect(await list("a/")).toEqual(["a/b/", "a/empty/", "a/1.txt"]);
  expect(await list("a", "")).toEqual(["a/1.txt", "a/b/2.txt", "a/b/3.txt", "a/empty/", "ab.txt"]);
  expect(await list("a/b/2", "")).toEqual(["a/b/2.txt"]);
});

it("deletes an object, or all that begin with a text, and folders with their last object", async () => {
  put("old/1.txt", "old/2.txt", "older.txt");
  await remove("old/1.txt");
  expect(await list("old")).toEqual(["old/", "older.txt"]);
  await remove("old/*");
  expect(await list("old")).toEqual(["older.txt"]);
  await expect(remove("old/")).rejects.toThrow("'status': 404");
});

it("uploads files with their progress, and tells which ones failed", async () => {
  const files = {
    large: join(backend.folder, "Large File.PDF"),
    empty: join(backend.folder, "empty.txt"),
    missing: join(backend.folder, "missing.txt"),
    twin: join(backend.folder, "other", "empty.txt"),
  };
  const bytes = Buffer.alloc(1_000_000, "x");
  mkdirSync(join(backend.folder, "other"));
  writeFileSync(files.large, bytes);
  for (const file of [files.empty, files.twin]) writeFileSync(file, "");
  // Of a backend that was killed yesterday.
  const unfinished = `${folder}.${randomUUID()}.part`;
  writeFileSync(unfinished, "half");
  utimesSync(unfinished, 0, Date.now() / 1000 - 86_400);
  const replies: { data: Record<string, unknown> }[] = [];
  await backend.run(
    "vesk.create.bucket_objects",
    { ...place, prefix: "new/", fix_extension: true, file_paths: Object.values(files) },
    { onData: (result) => replies.push(result as (typeof replies)[number]) },
  );
  const of = (path: string) =>
    replies.map(({ data }) => data).filter((one) => one.file_path === path);
  const progress = of(files.large);
  expect(progress.length).toBeGreaterThan(3);
  expect(progress.reduce((sum, one) => sum + Number(one.bytes_uploaded), 0)).toBe(bytes.length);
  expect(of(files.empty)).toEqual([
    { file_path: files.empty, total_file_size: 0, bytes_uploaded: 0 },
  ]);
  expect(of(files.missing)).toMatchObject([{ error: expect.stringContaining("There is no file") }]);
  expect(of(files.twin)).toMatchObject([{ error: expect.stringContaining("new/empty.txt") }]);
  expect(await list("new/")).toEqual(["new/Large File.pdf", "new/empty.txt"]);
  expect(readFileSync(join(folder, "new/Large File.pdf")).equals(bytes)).toBe(true);
  expect(existsSync(unfinished)).toBe(false);

  replies.length = 0;
  await backend.run(
    "vesk.create.bucket_objects",
    { ...place, prefix: "new/empty.txt/", file_paths: [files.large] },
    { onData: (result) => replies.push(result as (typeof replies)[number]) },
  );
  const error = '"new/empty.txt" is an object in this bucket, and no folder.';
  expect(of(files.large)).toEqual([{ file_path: files.large, error }]);
});

it.each(["../documents/returns.txt", "a/../../x", "/etc/passwd", "a//b"])(
  "never leaves the bucket for %s",
  async (name) => {
    await run("list.bucket_objects", { bucket_name: "documents" });
    await expect(remove(name)).rejects.toThrow("InvalidObjectName");
    await expect(list(`${name}/`)).rejects.toThrow("InvalidObjectName");
    expect(existsSync(join(folder, "../documents/returns.txt"))).toBe(true);
  },
);

it("keeps its files when a server's folder is emptied, also those of an earlier version", async () => {
  put("former.txt");
  await backend.kill();
  const engines = join(backend.folder, "engines");
  renameSync(join(engines, "ostra-buckets"), join(engines, "ostra", "buckets"));
  backend = await BackendClient.start({ folder: backend.folder });
  rmSync(join(engines, "ostra"), { recursive: true });
  expect(await list("former")).toEqual(["former.txt"]);
});
