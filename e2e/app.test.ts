import { rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { createAppFolder, HostApplication, removeAppFolder } from "./host-application";

let folder: string;
let application: HostApplication;

beforeEach(() => {
  folder = createAppFolder("");
  const build = join(folder, "frontend", "build");
  rmSync(build, { recursive: true });
  symlinkSync(join(import.meta.dirname, "..", "frontend", "build"), build);
});
afterEach(async () => {
  await application.end();
  removeAppFolder(folder);
});

/** Starts the application and opens its preferences at the setting. */
async function openSetting(id: string) {
  application = new HostApplication(folder, { environment: { OSTRA_TEST_BROWSER: "1" } });
  const page = await application.page();
  await page.locator(".applicationHost").waitFor();
  await page.keyboard.press("Control+,");
  const setting = page.locator(`[id="${id}"]`);
  await setting.scrollIntoViewIfNeeded();
  return { page, setting };
}

it("knows a setting again that was changed just before the window closed", async () => {
  const first = await openSetting("editor.showHidden");
  const checkbox = first.setting.getByRole("checkbox");
  expect(await checkbox.getAttribute("aria-checked")).toBe("false");
  await checkbox.click();
  await first.page.evaluate(() =>
    window.hostBridge!.postMessage({ source: "app", command: "closeInstance" }),
  );
  expect(await application.exited).toBe(0);

  const second = await openSetting("editor.showHidden");
  expect(await second.setting.getByRole("checkbox").getAttribute("aria-checked")).toBe("true");
});
