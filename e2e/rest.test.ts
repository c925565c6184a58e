import { execFile } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { rolldown } from "rolldown";
import { expect } from "vitest";
import { it } from "./client-test";
import { addNotebook, listen, openShop } from "./user";

/** What somebody writes who knows nothing of the database but its service. */
const program = `
  import { ShopApiService } from "./ShopApi";
  // It waits only seconds, which the first session can take on a busy machine.
  AbortSignal.timeout = () => new AbortController().signal;
  const { shop } = new ShopApiService();
  const notSignedIn = await shop.orders.find().catch(({ message }) => message);
  await shop.service.authenticate({ app: "KALO", username: "eve", password: "Long-enough-7" });
  const customer = await shop.customers.create({
    data: { firstName: "Zoë", lastName: "O'Neil", email: "zoe@example.org", city: "Bonn", country: "DE" },
  });
  const order = await shop.orders.create({ data: { customerId: customer.id } });
  order.status = "paid";
  await order.update();
  const found = await shop.orders.find({ where: { customerId: customer.id }, select: ["status"] });
  const deleted = [await order.delete(), await customer.delete()];
  console.log(JSON.stringify({ notSignedIn, found, deleted }));
`;

it("makes a service of two tables that a program and a notebook can use", async ({
  folder,
  start,
}) => {
  const page = await start().page();
  const run = async (text: string) => {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Control+Enter");
  };
  await openShop(page);
  await run(`CONFIGURE REST METADATA;
    CREATE REST AUTH APP "KALO" VENDOR KALO;
    CREATE REST USER "eve"@"KALO" IDENTIFIED BY "Long-enough-7";
    CREATE REST SERVICE /shopApi ADD AUTH APP "KALO";
    CREATE REST SCHEMA /shop FROM shop;
    CREATE REST VIEW /customers AS shop.customers CLASS Customers @INSERT @DELETE;
    CREATE REST VIEW /orders AS shop.orders CLASS Orders @INSERT @UPDATE @DELETE;
    SHOW REST SERVICES;`);
  await page.getByText(/^http:\/\/localhost:\d+\/shopApi$/).waitFor();

  await addNotebook(page);
  await run("\\ts");
  await run("shopApi.exportSdk()");
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("textbox").first().fill(folder);
  const told = await listen(page);
  await page.keyboard.press("Enter");
  await told("KALO SDK Files exported successfully.");
  writeFileSync(join(folder, "program.ts"), program);
  const bundle = await rolldown({ input: join(folder, "program.ts") });
  const file = join(folder, "program.mjs");
  await bundle.write({ file });
  const { stderr, stdout } = await promisify(execFile)(process.execPath, [file]);
  expect(stderr).toBe("");
  expect(JSON.parse(stdout)).toEqual({
    notSignedIn: expect.stringContaining("Not authenticated."),
    found: [{ status: "paid" }],
    deleted: [true, true],
  });

  await page.keyboard.press("Control+End");
  await run("shopApi.authenticate({ username: 'eve' })");
  await dialog.getByText("Ostra REST Service Authentication").waitFor();
  await page.keyboard.type("Long-enough-7");
  await page.keyboard.press("Enter");
  await page.getByText("User 'eve' logged in successfully.").waitFor();
  await run("shopApi.shop.orders.findFirst({ select: ['id'] })");
  await page.getByText("10001").waitFor();
});
