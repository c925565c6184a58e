import { expect, it } from "vitest";
import type { StorageItem } from "../storage/storage-items";
import { loadStatement } from "./load-statement";
import { defaultDescription, emptyTask, withToggled } from "./task";

const item = (path: string): StorageItem => {
  const [bucketName, ...rest] = path.split("/");
  const name = rest.join("/");
  return { thing: path, kind: "object", bucketName, name, namespace: "ns" } as StorageItem;
};

const taskOf = (...paths: string[]) => paths.map(item).reduce(withToggled, emptyTask);

it.each([
  [["docs/"], "docs"],
  [["docs/notes/"], "notes"],
  [["docs/notes/prices.2026.txt"], "prices"],
  [["docs/notes/one.txt", "docs/notes/two.txt"], "notes"],
  [["docs/report-1.txt", "docs/report-2.txt"], "report-"],
  [["docs/a.txt", "backups/b.txt"], ""],
])("names the table of %j %j", (paths, name) => {
  expect(taskOf(...paths).tableName).toBe(name);
});

it("keeps the name that the user has given until it is taken back", () => {
  const named = { ...taskOf("docs/a.txt"), tableName: "mine", isNamedByUser: true };
  expect(withToggled(named, item("docs/b.txt")).tableName).toBe("mine");
  expect(withToggled({ ...named, tableName: "" }, item("docs/a.txt"))).toEqual(emptyTask);
  expect(withToggled({ ...named, tableName: "" }, item("docs/a/b.txt")).tableName).toBe("a");
});

it("describes the data by the bucket of the first item", () => {
  expect(defaultDescription(emptyTask)).toBe("Data from Object Storage");
  expect(defaultDescription(taskOf("docs/notes/a.txt"))).toBe("Data from Bucket docs");
});

it("sends the options that are used, each with its parameter", () => {
  const task = taskOf("docs/a.txt");
  expect(loadStatement("shop", task)).toEqual({
    sql: "CALL sys.vector_store_load(NULL, JSON_OBJECT('schema_name', ?, 'description', ?, 'task_name', ?, 'table_name', ?, 'uris', JSON_ARRAY(JSON_OBJECT('uri', ?))))",
    parameters: ["shop", "Data from Bucket docs", "Loading a", "a", "nimbra://docs@ns/a.txt"],
  });
  const two = { ...taskOf("docs/", "backups/b"), description: "All", format: "pdf" };
  const { parameters, sql } = loadStatement("shop", two, true);
  expect(sql.match(/'\w+'/g)).toEqual(
    ["schema_name", "description", "language", "formats", "uris", "uri", "uri"].map(
      (name) => `'${name}'`,
    ),
  );
  expect(parameters).toEqual([
    "shop",
    "All",
    "en",
    "pdf",
    "nimbra://docs@ns/",
    "nimbra://backups@ns/b",
  ]);
});

it.each([
  ["nimbra://docs@other/a.txt", "nimbra://docs@other/a.txt"],
  ["nimbra://docs", "nimbra://docs@ns"],
  ["nimbra://docs/a@b.txt", "nimbra://docs@ns/a@b.txt"],
])("completes the typed address %s", (uri, sent) => {
  const task = taskOf("docs/a.txt");
  const typed = { ...task, items: [{ ...task.items[0], uri }] };
  expect(loadStatement("shop", typed).parameters.at(-1)).toBe(sent);
});
