import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { BackendClient, TestConnection } from "../testing";
import { Random } from "./testing/random";
import {
  allMappings,
  asStated,
  formObject,
  randomMapping,
  statementText,
} from "./testing/random-mapping";
import { RandomTables } from "./testing/random-tables";
import { startShopService } from "./testing/shop-service";

let backend: BackendClient;
let root: TestConnection;
let serviceId: string;
let schemaId: string;
const folder = mkdtempSync(join(tmpdir(), "rest-code-"));

beforeAll(async () => {
  ({ backend, root, schemaId, serviceId } = await startShopService());
});
afterAll(async () => {
  await backend.close();
  rmSync(folder, { recursive: true });
});

/** Each name has a number of its own. */
const numbers = (text: string) => new Set(text.match(/\d{9}/g));

it("knows nothing of the columns and tables that are left out of a mapping", async () => {
  const random = new Random();
  const tables = new RandomTables(root, random, [Buffer.alloc(16).toString("base64")]);
  const shown = new Set<string>();
  await tables.make();
  const entriesOf = (table: string) =>
    root.run("kalo.get.table_columns_with_references", {
      ...{ schema_name: "shop", db_object_name: table.replace("shop.", "") },
    });
  for (let count = 0; count < 12; count++) {
    const mapping = randomMapping(tables, random, random.pick(tables.all));
    // A class is called as its table where nobody names it.
    shown.add(mapping.table.name);
    const isStated = random.once(2);
    if (isStated) {
      const place = `/view${count} ON SERVICE /api SCHEMA /shop`;
      await root.execute(`CREATE REST VIEW ${place} AS ${statementText(mapping)}`);
    } else {
      const name = mapping.table.name.replace("shop.", "");
      await root.run("kalo.add.db_object", {
        ...{ schema_id: schemaId, db_object_name: name, db_object_type: "TABLE" },
        ...{ request_path: `/view${count}`, enabled: 1 },
        objects: [await formObject(mapping, entriesOf)],
      });
    }
    for (const { fields, references } of allMappings(isStated ? asStated(mapping) : mapping)) {
      for (const { name } of [...fields, ...references]) shown.add(name);
    }
  }
  for (let count = 0; count < 4; count++) await tables.alter();
  const known = numbers([...shown].join());
  for (const sdk_language of ["TypeScript", "Python", "Swift"]) {
    const options = { service_id: serviceId, sdk_language };
    const args = { directory: folder, options };
    const { files } = await root.run("kalo.dump.sdk_service_files", args);
    const code = readFileSync(join(folder, files[0]), "utf8");
    const told = [...numbers(code)].filter((one) => !known.has(one));
    const lines = code.split("\n").filter((line) => told.some((one) => line.includes(one)));
    expect(lines).toEqual([]);
  }
}, 600_000);
