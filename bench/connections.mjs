import { join } from "node:path";
import Database from "better-sqlite3";
import { withModule } from "./shared/with-module.mjs";

/** The home screen with many connections, a schema with many tables, and many open documents. */
export function run() {
  return withModule("/e2e/host-application.ts", measure);
}

async function measure({ HostApplication, createAppFolder, removeAppFolder }) {
  const folder = createAppFolder();
  const application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  try {
    const page = await application.page();
    await page.addInitScript(preparePage);
    const single = await bestOf(5, () => timeToTiles(page));
    await page.evaluate(fillCatalogue, { folders: 50, connections: 500 });
    const many = await bestOf(5, () => timeToTiles(page));
    const editor = await bestOf(5, () => page.evaluate(timeToEditor));

    const file = join(folder, "many.sqlite3");
    createTables(file, 0, 10_000);
    await page.evaluate(addFile, file);
    await timeToTiles(page);
    await page.getByRole("button", { name: /^Many tables/ }).click();
    await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
    const key = await workForKey(page);
    for (let tabs = 1; tabs < 20; tabs++) {
      await page.keyboard.press("Control+N");
      await page.getByRole("tab", { name: `Untitled-${tabs}.sql` }).waitFor();
    }
    const keyAmongTabs = await workForKey(page);
    const tree = page.locator(".schemasSectionTree, .modelTree").last();
    for (const name of ["table_0", "Columns"]) {
      await tree.getByText(name, { exact: true }).first().click();
    }
    await tree.getByText("id", { exact: true }).first().waitFor();
    let count = 10_000;
    const reload = await bestOf(5, () => {
      createTables(file, count++, 1);
      return page.evaluate(timeToReload, String(count));
    });
    return [
      { name: "page load to tiles, 1 connection", value: single, unit: "ms" },
      {
        name: "page load to tiles, 500 connections in 50 folders",
        value: many,
        unit: "ms",
        ratio: many / single,
      },
      { name: "click to connection editor, 50 folders", value: editor, unit: "ms" },
      { name: "reload 10,000 tables and a new one, with what was open", value: reload, unit: "ms" },
      {
        name: "a key in a script beside 10,000 tables, with 20 tabs (1 tab = 1)",
        value: keyAmongTabs,
        unit: "ms",
        ratio: keyAmongTabs / key,
      },
      {
        name: "the same against a frame",
        value: keyAmongTabs,
        unit: "ms",
        ratio: keyAmongTabs / (1000 / 60),
      },
    ];
  } finally {
    await application.end();
    removeAppFolder(folder);
  }
}

/** What the page itself works for a key, without the time that it waits. */
async function workForKey(page) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    return 1000 * metrics.find(({ name }) => name === "TaskDuration").value;
  };
  const text = "SELECT 12345 ";
  const best = await bestOf(5, async () => {
    const before = await worked();
    await page.keyboard.type(text, { delay: 40 });
    return (await worked()) - before;
  });
  await devTools.detach();
  return best / text.length;
}

async function bestOf(rounds, measure) {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < rounds; round++) best = Math.min(best, await measure());
  return best;
}

async function timeToTiles(page) {
  await page.reload();
  await page.locator(".connectionTile").first().waitFor();
  return page.evaluate(() => window.firstTileAt);
}

function createTables(file, first, count) {
  const database = new Database(file);
  database.exec("begin");
  for (let i = first; i < first + count; i++) {
    database.exec(`create table table_${i} (id integer, name text)`);
  }
  database.exec("commit");
  database.close();
}

// What follows runs in the page.

function preparePage() {
  // The time counts from the start of the page load.
  const look = () => {
    if (document.querySelector(".connectionTile")) window.firstTileAt = performance.now();
    else requestAnimationFrame(look);
  };
  look();

  window.ask = (command, args) =>
    new Promise((resolve) => {
      const request_id = crypto.randomUUID();
      const stop = window.backendBridge.onMessage((line) => {
        const reply = JSON.parse(line);
        if (reply.request_id !== request_id || reply.result === undefined) return;
        stop();
        resolve(reply.result);
      });
      const request = { request_id, request: "execute", command, args };
      window.backendBridge.send(JSON.stringify(request));
    });
}

async function fillCatalogue({ connections, folders }) {
  for (let i = 0; i < folders; i++) {
    const place = { profile_id: 1, parent_folder_id: 1, caption: `Folder ${i}` };
    const { id } = await window.ask("gui.dbConnections.add_folder_path", place);
    for (let j = 0; j < connections / folders; j++) {
      const options = { host: "db.example.com", port: 3306, user: "ann" };
      const connection = {
        db_type: "Ostra",
        caption: `Server ${i}.${j}`,
        description: "",
        options,
      };
      await window.ask("gui.dbConnections.add_db_connection", {
        profile_id: 1,
        connection: { ...connection, settings: {}, tags: null },
        folder_path_id: id,
      });
    }
  }
}

function addFile(db_file) {
  const connection = { db_type: "Sqlite", caption: "Many tables", description: "" };
  return window.ask("gui.dbConnections.add_db_connection", {
    profile_id: 1,
    connection: { ...connection, options: { db_file }, settings: {}, tags: null },
    folder_path_id: 1,
  });
}

async function timeToEditor() {
  const frame = () => new Promise(requestAnimationFrame);
  const start = performance.now();
  document.getElementById("newConnectionButton").click();
  while (!document.querySelector("[role=dialog] #caption")) await frame();
  const time = performance.now() - start;
  document.getElementById("cancel").click();
  while (document.querySelector("[role=dialog]")) await frame();
  return time;
}

/** Done when the new number of tables is shown, and the columns of the open table are back. */
async function timeToReload(count) {
  const has = (text) =>
    [...document.querySelectorAll(".modelTree .tabulator-row")].some(
      (row) => row.textContent === text,
    );
  const start = performance.now();
  document.querySelector("[aria-label='Refresh Schemas']").click();
  while (!has(`Tables${count}`) || !has("id")) await new Promise(requestAnimationFrame);
  return performance.now() - start;
}
