/*
 * Takes a duality view through a running server and back. A design is put together with the row
 * actions, written as a statement, executed and queried; then the view is read from the server and
 * a second tree is built from it. That tree must draw the same and yield the same statement. One
 * connection serves the whole run, and the tables have to exist before a tree is started, because
 * their names are fetched at that point.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { DBType } from "../../base";
import type { ConnectionEntryImpl } from "../../main/connections/tree/connection-entry";
import { openConnection } from "../../main/workspaces/testing/open-connection";
import type { JdvViewInfo } from "../../messaging/shell/duality-views";
import { validateJdvObjectFields } from "./checks";
import { buildDataMappingViewSql } from "./definition-text";
import { MappingTree } from "./mapping-tree";
import {
  addTable,
  chooseLinkColumn,
  expand,
  rename,
  selectAll,
  toggleOperation,
} from "./row-actions";
import { drawTree, findRow } from "./testing/shop";

let connection: ConnectionEntryImpl;

beforeAll(async () => {
  connection = await openConnection(DBType.Ostra);
});
afterAll(() => connection.close());

const schema = "it's `odd` \\ 😀";
/**
 * Within backticks a backtick is doubled, so `odd` is written as ``odd`` here; the other special
 * characters stay as they are.
 */
const quoted = `\`${schema.replaceAll("`", "``")}\``;

/**
 * An empty id means a new design; with an id the view counts as stored.
 */
async function startTree(jdvViewInfo: JdvViewInfo) {
  const { backend } = connection;
  const tables = await backend.getSchemaObjectNames(schema, "Table");
  const value = {
    jdvSchema: jdvViewInfo.schema,
    defaultJdvName: jdvViewInfo.name,
    createView: !jdvViewInfo.id,
    jdvViewInfo,
    jdvObjects: [],
    currentTreeItems: [],
  };
  // Thrown on, so that a failed load doesn't pass unnoticed.
  const failed = (error: unknown) => {
    throw error;
  };
  const tree = new MappingTree(value, backend, { [schema]: tables }, { changed() {}, failed });
  await tree.start();
  return { tree, row: (path: string) => findRow(tree.value, path) };
}

it("finds a view again as it was designed, whatever its names are", async () => {
  const { backend } = connection;
  for (const sql of [
    `CREATE DATABASE ${quoted}`,
    `CREATE TABLE ${quoted}.people (id INT PRIMARY KEY, \`it's\` INT, \`a\`\`b\` INT, notes JSON)`,
    `CREATE TABLE ${quoted}.\`loans 2\` (id INT PRIMARY KEY, giver INT, taker INT,
      FOREIGN KEY (giver) REFERENCES people (id), FOREIGN KEY (taker) REFERENCES people (id))`,
    `CREATE TABLE ${quoted}.tags (id INT PRIMARY KEY, person INT)`,
    `INSERT INTO ${quoted}.people VALUES (1, 10, 11, NULL), (2, 20, 21, NULL)`,
    `INSERT INTO ${quoted}.\`loans 2\` VALUES (5, 1, 2), (6, 2, 2)`,
    `INSERT INTO ${quoted}.tags VALUES (7, 2)`,
  ]) {
    // One after the other: the foreign keys of `loans 2` need people to exist, and its rows need
    // the people they name.
    await backend.executeService(sql);
  }

  const name = 'view "1"';
  const root = { rootTableName: "people", rootTableSchema: schema };
  const { row, tree } = await startTree({ id: "", name, schema, ...root });
  const [start] = tree.value.currentTreeItems;
  // The column notes is missing from the result below, since selectAll passes over columns marked
  // as unsupported.
  selectAll(tree, start, true);
  rename(tree, row("it's"), "\\'\"");
  // Parents come first, and each load is awaited: until then a table holds only its placeholder,
  // and people_taker could not be found.
  for (const path of ["loans 2", "loans 2/people_taker", "loans 2_taker"]) {
    expand(tree, row(path));
    await tree.load(row(path));
  }
  await addTable(tree, start, { schema, table: "tags" });
  await tree.load(row("tags"));
  const [link] = row("tags").children!;
  // No foreign key joins tags to people, so both columns are chosen by hand. As person is not a
  // primary key, the kind becomes 1:n and the result an array.
  chooseLinkColumn(tree, link, "baseColumn", "id");
  chooseLinkColumn(tree, link, "referencedColumn", "person");
  toggleOperation(tree, row("loans 2/people_taker"), "UPDATE");
  expect(validateJdvObjectFields(tree.value)).toEqual([]);
  const statement = buildDataMappingViewSql(tree.value);
  await backend.executeService(statement);

  const result = await backend.executeService(`SELECT * FROM ${quoted}.\`${name}\``);
  const person = (id: number) => ({ id, "it's": id * 10, "a`b": id * 10 + 1 });
  const loan = { id: 6, people_taker: person(2) };
  // Person 2 gave loan 6 only but took 5 and 6, so the two links to the same table must give
  // different lists.
  expect(result!.rows!.map(([data]) => JSON.parse(String(data)))[1]).toEqual({
    _id: 2,
    "\\'\"": 20,
    "a`b": 21,
    "loans 2": [loan],
    "loans 2_taker": [{ id: 5 }, { id: 6 }],
    tags: [{ id: 7 }],
    _metadata: { etag: expect.any(String) },
  });

  const info = await backend.getJdvViewInfo(schema, name);
  const withoutFields = info.objects!.map((object) => ({ ...object, storedFields: undefined }));
  // With and without the stored fields, the outcome has to be the same.
  for (const objects of [info.objects, withoutFields]) {
    const { value } = (await startTree({ ...info, objects })).tree;
    expect(drawTree(value.currentTreeItems)).toBe(drawTree(tree.value.currentTreeItems));
    expect(buildDataMappingViewSql(value)).toBe(statement);
  }
});
