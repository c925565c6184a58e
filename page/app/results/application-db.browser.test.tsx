import { afterAll, beforeAll, expect, it } from "vitest";
import { cdp } from "vitest/browser";
import { ApplicationDB, ResultStoreName } from "./application-db";
import { ResultDatabase } from "./result-database";

const { Document, Shell } = ResultStoreName;
const column = (name: string) => ({ name, inPK: false, nullable: true });

async function store(tabId: string, resultId: string, rows: object[], where = Document) {
  const columns = [column("id"), column("name")];
  await (await ApplicationDB.db).add(where, { tabId, resultId, rows, columns });
}

beforeAll(async () => {
  // Of a page that did not end well.
  (await ResultDatabase.open("vyr:left over", 1, () => {})).close();
  await ApplicationDB.loaded;
});
afterAll(() => ApplicationDB.cleanUp());

it("clears up after pages that did not end well", async () => {
  const own = (name: string) => name.startsWith("vyr:");
  await expect
    .poll(async () => (await ResultDatabase.names()).filter(own))
    .toEqual([ApplicationDB.dbName]);
});

it("keeps the packets of a result in order and edits the first", async () => {
  await store("tab1", "r1", [{ 0: 1n }]);
  await store("tab1", "r1", [{ 0: 2n }]);
  await ApplicationDB.updateRowsForResultId(Document, "r1", [{ 0: 3n }]);
  expect(await ApplicationDB.getRowsForResultId(Document, "r1")).toEqual([{ 0: 3n }]);
  expect(await ApplicationDB.getRowsForResultId(Document, "nowhere")).toEqual([]);

  const columns = [{ inPK: true }, { inPK: false }];
  const update = (flags: object[]) =>
    ApplicationDB.updateColumnsForResultId(Document, { resultId: "r1", columns: flags });
  expect([await update(columns.slice(1)), await update(columns)]).toEqual([false, true]);

  const db = await ApplicationDB.db;
  expect(await db.getAllFromIndex(Document, "resultIndex", "r1")).toMatchObject([
    { rows: [{ 0: 3n }], columns: [{ name: "id", inPK: true }, { name: "name" }] },
    { rows: [{ 0: 2n }], columns: [{ name: "id", inPK: false }, { name: "name" }] },
  ]);
});

it("drops the results of a tab, or single ones", async () => {
  await store("tab2", "r2", [{}]);
  await store("tab2", "r3", [{}]);
  await store("tab3", "r4", [{}]);
  await store("tab2", "r2", [{}], Shell);
  await ApplicationDB.removeDataByTabId(Document, "tab2");
  await ApplicationDB.removeDataByResultIds(Document, ["", "r5"]);
  const left = (id: string, where = Document) => ApplicationDB.getRowsForResultId(where, id);
  expect(await Promise.all([left("r2"), left("r3"), left("r4"), left("r2", Shell)])).toEqual([
    [],
    [],
    [{}],
    [{}],
  ]);
});

it("keeps its results while another window asks to delete them", async () => {
  await store("tab4", "r6", [{ 0: 1 }]);
  ResultDatabase.delete(ApplicationDB.dbName);
  await store("tab4", "r7", [{ 0: 2 }]);
  expect(await ApplicationDB.getRowsForResultId(Document, "r6")).toEqual([{ 0: 1 }]);
});

it("goes on after the browser has closed it, also in the middle of writing", async () => {
  const place = { origin: location.origin, storageTypes: "indexeddb" };
  const isStored = () =>
    store("tab5", "r8", [{ 0: 1 }]).then(
      () => true,
      () => false,
    );
  for (let time = 0; time < 10; time++) {
    let isClosed = false;
    const closing = cdp()
      .send("Storage.clearDataForOrigin", place)
      .then(() => {
        isClosed = true;
      });
    while (!isClosed) await isStored();
    await closing;
  }
  await expect.poll(isStored).toBe(true);
  expect(await ApplicationDB.getRowsForResultId(Document, "r8")).toEqual([{ 0: 1 }]);
});
