import { readFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium } from "playwright";

/** In milliseconds, as long as the tests themselves wait for anything. */
export const patience = 120_000;

/** Drives the pages of a shell with this folder, as a user would. Needs OSTRA_TEST_BROWSER=1 there. */
export async function connectDriver(userData: string): Promise<Browser> {
  const file = join(userData, "browser", "DevToolsActivePort");
  const [port] = readFileSync(file, "utf8").split("\n");
  const driver = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: patience });
  for (const context of driver.contexts()) {
    // Questions of the pages are the host's to answer; without a listener the driver does it.
    context.on("dialog", () => {});
    context.setDefaultTimeout(patience);
  }
  return driver;
}
