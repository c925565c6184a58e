import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect } from "vitest";
import { it } from "./client-test";

it("writes what the grid shows, whatever is done while rows are on their way", async ({
  folder,
  start,
}) => {
  let seed = Number(process.env.SEED ?? 1);
  const pick = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % count;
  };
  const application = start();
  const page = await application.page();
  const { keyboard } = page;
  const errors: unknown[] = [];
  page.on("pageerror", (error) => errors.push(error));
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await page.getByRole("tab", { name: "Untitled.sql" }).waitFor();
  await keyboard.insertText(
    "create table t(id int primary key, name varchar(9), n int);" +
      "insert into t values (1,'d',1),(2,'h',2),(3,'l',3),(4,'p',4),(5,'t',5),(6,'x',6);" +
      // Slow enough for somebody who goes on at once, and in another order after most changes.
      "select * from t where sleep(0.05) = 0 order by name;",
  );
  await keyboard.press("Control+Enter");
  const rows = page.locator(".resultGrid .tabulator-row");
  await rows.first().waitFor();

  // Past the client and its server.
  const server = join(folder, "user-data", "ostrash", "engines", "ostra");
  const file = readdirSync(server).find((name) => /^shop.*\.db$/.test(name))!;
  const database = new Database(join(server, file), { readonly: true });
  const stored = () => database.prepare("select id, name, n from t").raw().all().map(String).sort();
  const shown = () =>
    page.evaluate(async () => {
      // A user sees what is drawn, which follows the last click.
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
      return [...document.querySelectorAll(".resultGrid .tabulator-row:not(.deleted)")]
        .map((row) => [...row.querySelectorAll(".tabulator-cell")].map((cell) => cell.textContent))
        .map(String)
        .sort();
    });
  const isEditing = () => page.locator(".resultStatus.editing").count();

  const steps: string[] = [];
  const actions: Record<string, () => Promise<unknown>> = {
    edit: async () => {
      const column = 1 + pick(2);
      const value = column === 1 ? String.fromCharCode(97 + pick(26)) : String(pick(1000));
      const row = pick(await rows.count());
      steps.push(`${row}.${column} = ${value}`);
      const cell = rows.nth(row).locator(".tabulator-cell").nth(column);
      // Rows that are read again can be fewer by then.
      const isThere = await cell.dblclick({ timeout: 2000 }).then(
        () => true,
        () => false,
      );
      if (isThere) await keyboard.type(value);
      await keyboard.press(isThere ? "Enter" : "Escape");
    },
    mark: async () => {
      if ((await rows.count()) < 4) return;
      const row = pick(await rows.count());
      steps.push(`mark ${row}`);
      const cell = rows.nth(row).locator(".tabulator-cell").first();
      await cell.click({ button: "right", timeout: 2000 }).catch(() => {});
      const entry = page.getByRole("menu").getByText("Delete Row (Mark/Unmark)");
      await entry.click({ timeout: 2000 }).catch(() => {});
      await keyboard.press("Escape");
    },
    refresh: async () => {
      await page
        .locator("#refreshButton")
        .click({ timeout: 200 })
        .catch(() => {});
      const cancel = page.getByRole("dialog").getByText("Cancel", { exact: true });
      if (await cancel.isVisible()) await cancel.click();
    },
    wait: () => page.waitForTimeout(pick(500)),
    apply: async () => {
      if (!(await isEditing())) return;
      // While rows are on their way, what was done is drawn a few times a second.
      await page.waitForTimeout(300);
      const expected = await shown();
      // Edit mode ends by itself a moment later when nothing was changed after all.
      const apply = page.locator("#applyButton").click({ timeout: 2000 });
      await apply.catch(() => {});
      await expect.poll(isEditing).toBe(0);
      expect(stored(), steps.slice(-9).join("; ")).toEqual(expected);
    },
  };
  const names = ["edit", "edit", "edit", "mark", "refresh", "wait", "apply", "apply"];
  for (let count = Number(process.env.STEPS ?? 60); count > 0; count--) {
    const name = names[pick(names.length)];
    steps.push(name);
    await actions[name]();
  }
  expect(errors).toEqual([]);
});
