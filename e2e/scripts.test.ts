import { expect } from "vitest";
import { it } from "./client-test";
import { addNotebook, openShop } from "./user";

it("keeps the notebook when a script brings its process down, and runs the next one", async ({
  start,
}) => {
  const application = start();
  const page = await application.page();
  const run = async (text: string) => {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Control+Enter");
  };
  await openShop(page);
  await addNotebook(page);
  await run("\\js");
  await run("print('begun'); for (;;) {}");
  await page.getByText("begun", { exact: true }).waitFor();

  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { targetInfos } = await browser.send("Target.getTargets");
  const frame = targetInfos.find(({ type, url }) => type === "iframe" && /script-frame/.test(url))!;
  const { targetId } = frame;
  const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: false });
  const message = JSON.stringify({ id: 1, method: "Page.crash" });
  await browser.send("Target.sendMessageToTarget", { sessionId, message });

  // The driver takes the loss of any frame for that of the page. Another one sees it go on, once the
  // page has noticed and opened a new frame.
  const isRenewed = async () =>
    (await browser.send("Target.getTargets")).targetInfos.some(
      (each) => each.targetId !== targetId && each.type === "iframe",
    );
  await expect.poll(isRenewed).toBe(true);
  const survivor = await application.page();
  await survivor.getByText("perhaps for want of memory").first().waitFor();
  await survivor.keyboard.insertText("40 + 2");
  await survivor.keyboard.press("Control+Enter");
  await survivor.getByText("42", { exact: true }).waitFor();
  expect(await survivor.getByText("begun", { exact: true }).count()).toBe(1);
});

it("leaves behind all that a stopped loop has printed, before the next script runs", async ({
  start,
}) => {
  const page = await start().page();
  await openShop(page);
  await addNotebook(page);
  const run = async (text: string) => {
    await page.keyboard.insertText(text);
    await page.keyboard.press("Control+Enter");
  };
  await run("\\js");
  await run("for (;;) print('again')");
  await page.getByText("More output is left out").waitFor();
  const frame = await page.locator("iframe[src*=workers]").elementHandle();
  await page.getByRole("button", { name: "Stop", exact: true }).first().click();
  await page.getByText("Stopped").waitFor();
  expect(await frame!.evaluate((element) => element.isConnected)).toBe(false);
  await run("40 + 2");
  await page.getByText("42", { exact: true }).waitFor();
});
