import { withModule } from "./shared/with-module.mjs";

/** The builder of JSON duality views on a server with many schemas, and for a view of many tables. */
export function run() {
  return withModule("/e2e/host-application.ts", measure);
}

const nestedTables = Array.from({ length: 30 }, (_, index) => `part_${index}`);

async function measure({ HostApplication, createAppFolder, removeAppFolder }) {
  const folder = createAppFolder();
  const application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  try {
    const page = await application.page();
    page.setDefaultTimeout(30_000);
    await page.getByRole("button", { name: "Sample Shop" }).waitFor();
    await page.evaluate(runStatements, [
      ...Array.from({ length: 200 }, (_, index) => `CREATE DATABASE schema_${index}`),
      "CREATE TABLE shop.whole (id INT PRIMARY KEY)",
      ...nestedTables.map(
        (table) =>
          `CREATE TABLE shop.${table} (id INT PRIMARY KEY, whole_id INT, note TEXT, FOREIGN KEY (whole_id) REFERENCES whole (id))`,
      ),
      viewStatement(),
    ]);

    await page.getByRole("button", { name: "Sample Shop" }).click();
    const tree = page.locator(".modelTree");
    const expand = async (name) => {
      await tree.getByText(name, { exact: true }).first().click();
      await page.waitForTimeout(500);
      await page.keyboard.press("ArrowRight");
    };
    const open = async (entry, command, field) => {
      await tree.getByText(entry, { exact: true }).first().click({ button: "right" });
      const item = page.getByRole("menu").getByText(command, { exact: true });
      await item.waitFor();
      await page.evaluate(() => {
        window.asked.clear();
        window.startedAt = performance.now();
      });
      await item.click();
      await page.locator(`#jdvObjectDialog [aria-label="${field}"]`).waitFor();
      await page.waitForFunction(() => performance.now() - window.answeredAt > 300);
      await page.locator("#jdvObjectDialog #cancel").last().click();
      await page.locator("#jdvObjectDialog").waitFor({ state: "detached" });
      return page.evaluate(() => ({
        time: window.answeredAt - window.startedAt,
        requests: window.asked.size,
      }));
    };
    await page.evaluate(countRequests);
    await expand("shop");
    await expand("Views");
    const edit = () => open("whole_view", "Edit JSON Duality View ...", nestedTables[0]);
    // The first time brings the code along.
    await edit();
    const edited = await edit();
    await expand("Tables");
    const created = await open("customers", "Create a JSON Duality View...", "created_at");
    return [
      { name: "new duality view, 200 schemas", value: created.time, unit: "ms" },
      { name: "stored view of 31 tables, 200 schemas", value: edited.time, unit: "ms" },
      { name: "requests for its tables", value: edited.requests - created.requests, unit: "" },
    ];
  } finally {
    await application.end();
    removeAppFolder(folder);
  }
}

function viewStatement() {
  const members = nestedTables.map(
    (table) =>
      `'${table}': (SELECT JSON_ARRAYAGG(JSON_DUALITY_OBJECT('id': id, 'note': note) ABSENT ON NULL)
       FROM shop.${table} WHERE shop.whole.id = shop.${table}.whole_id)`,
  );
  return `CREATE JSON RELATIONAL DUALITY VIEW shop.whole_view AS
    SELECT JSON_DUALITY_OBJECT('_id': id, ${members.join(", ")}) FROM shop.whole`;
}

// What follows runs in the page.

async function runStatements(statements) {
  const ask = (command, args) =>
    new Promise((resolve, reject) => {
      const request_id = crypto.randomUUID();
      let result;
      const stop = window.backendBridge.onMessage((line) => {
        const reply = JSON.parse(line);
        if (reply.request_id !== request_id) return;
        result ??= reply.result;
        if (reply.request_state?.type === "ERROR") reject(new Error(line));
        if (!reply.done) return;
        stop();
        resolve(result);
      });
      const request = { request_id, request: "execute", command, args };
      window.backendBridge.send(JSON.stringify(request));
    });
  const { module_session_id } = await ask("gui.db.start_session", { connection: 1 });
  for (const sql of statements)
    await ask("gui.db.execute", { module_session_id, sql, options: {} });
  await ask("gui.db.close_session", { module_session_id });
}

function countRequests() {
  window.asked = new Set();
  window.backendBridge.onMessage((line) => {
    window.asked.add(JSON.parse(line).request_id);
    window.answeredAt = performance.now();
  });
}
