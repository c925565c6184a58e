import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect } from "vitest";
import { Clerk, largest } from "./clerk";
import { it } from "./client-test";
import { addFile, notifications, openShop, untilTyping } from "./user";

const columns = `tag varchar(9), name varchar(40), n int check (n <= ${largest})`;
const rows =
  "insert into t (tag, name, n) values " +
  "('A','d',1),('B','h',2),('C','l',3),('D','p',4),('E','t',5),('F','x',6),('G','y',7),('H','z',8);";
const tables = {
  "a server": `create table t(id int auto_increment primary key, ${columns});`,
  "a server whose trigger makes the keys":
    `create table t(id varchar(20) primary key, ${columns});` +
    "create trigger k before insert on t for each row set new.id = concat('k', new.tag);",
  "a file whose trigger makes the keys":
    `create table t(id text primary key, ${columns});` +
    "create trigger k after insert on t begin " +
    "update t set id = 'k' || new.rowid where rowid = new.rowid; end;",
};

// SEED chooses other edits, and STEPS more of them. Most of the time goes to a human's pace.
it.concurrent.for(Object.entries(tables))(
  "leaves what is typed in its row, stored, marked, refused with a word or given up: %s",
  async ([place, table], { folder, onTestFailed, start }) => {
    let seed = Number(process.env.SEED ?? 1);
    const pick = (count: number) => {
      seed = (seed * 48_271) % 2_147_483_647;
      return seed % count;
    };
    const isFile = place.startsWith("a file");
    let file = join(folder, "live.sqlite3");
    if (isFile) new Database(file).exec(table + rows).close();
    const page = await start({ environment: { OSTRASH_LATE: "50-300" } }).page();
    const { keyboard } = page;
    const errors: unknown[] = [];
    page.on("pageerror", (error) => errors.push(error));
    const run = async (sql: string) => {
      await page.locator(".monaco-editor").first().click();
      await keyboard.press("Control+A");
      await keyboard.insertText(sql);
      await keyboard.press("Control+Enter");
    };
    if (isFile) {
      await addFile(page, "Live", file);
      await page.getByRole("button", { name: "Live" }).click();
      await untilTyping(page);
    } else {
      await openShop(page);
      await run(table + rows);
      await page.getByText("statements executed").waitFor();
      // Past the client and its server.
      const server = join(folder, "user-data", "ostrash", "engines", "ostra");
      file = join(server, readdirSync(server).find((each) => /^shop.*\.db$/.test(each))!);
    }
    await keyboard.press("Control+Comma");
    await page.getByPlaceholder("Search settings").fill("page size");
    await page.getByLabel("Result Set Page Size").fill("6");
    await keyboard.press("Tab");
    await keyboard.press("Escape");
    await page.getByRole("dialog").waitFor({ state: "detached" });

    // Keeps the session busy whenever it runs.
    await keyboard.press("Control+N");
    await page.getByRole("tab", { name: "Untitled-1.sql" }).waitFor();
    const long =
      "with recursive c(x) as (select 1 union all select x + 1 from c where x < 4000000)";
    await run(isFile ? `${long} select count(*) from c;` : "do sleep(2);");
    await page.getByRole("tab", { name: "Untitled.sql" }).click();
    // Slow enough for somebody who goes on at once, and in another order after most changes.
    await run(`select * from t ${isFile ? "" : "where sleep(0.1) = 0 "}order by name;`);
    await page.locator(".resultGrid .tabulator-row").first().waitFor();

    const database = new Database(file, { readonly: true });
    const all = database.prepare<[], unknown[]>("select id, tag, name, n from t").raw();
    const stored = () => all.all().map((row) => row.map((value) => String(value ?? "")));
    const clerk = new Clerk(page, stored, await notifications(page), pick);
    onTestFailed(() => console.log(clerk.log));
    for (let count = Number(process.env.STEPS ?? 8); count > 0; count--) await clerk.act();
    await clerk.rest();
    expect(errors).toEqual([]);
  },
);
