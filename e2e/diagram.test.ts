import { expect } from "vitest";
import { it } from "./client-test";
import { showPage } from "./user";

it("draws a schema in a tab of its own, as it was left when the tab comes back", async ({
  start,
}) => {
  const page = await start().page();
  const tabs = page.getByRole("tab", { name: "Sample Diagram" });
  const film = page.getByRole("group", { name: "Film" });
  const open = async () => {
    await page.getByText("shop", { exact: true }).click({ button: "right" });
    await page.getByRole("menu").getByText("New Schema Diagram").click();
    await film.waitFor();
  };
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await open();
  await film.getByText("Film", { exact: true }).click();
  const before = (await film.boundingBox())!;
  await page.keyboard.press("ArrowRight");
  const place = { ...before, x: before.x + 10 };
  await expect.poll(() => film.boundingBox()).toEqual(place);

  await showPage(page, "Sample Shop");
  await open();
  await expect.poll(() => tabs.count()).toBe(2);
  await expect.poll(() => film.boundingBox()).toEqual(before);
  await tabs.first().click();
  await expect.poll(() => film.boundingBox()).toEqual(place);
  for (const left of [1, 0]) {
    await tabs.first().locator(".closeButton").click();
    await expect.poll(() => tabs.count()).toBe(left);
  }
});
