import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright";
import { expect } from "vitest";
import { DesktopShell } from "./desktop-shell";
import type { ShellWindow, WindowOptions } from "./shell";
import { connectDriver } from "./test-driver";

/** A hidden shell that serves the given files, with a test driver at its pages. */
export async function startTestShell(files: Record<string, string>) {
  process.env.OSTRA_TEST_BROWSER = "1";
  const folder = mkdtempSync(join(tmpdir(), "shell-test-"));
  const shell = new DesktopShell({ name: "Test" });
  /** What the host heard, in its order. */
  const heard: unknown[] = [];
  shell.handle("tell", (_, payload) => void heard.push(payload));
  await shell.start({
    userData: folder,
    hidden: true,
    async serve({ pathname }) {
      const text = files[pathname];
      const headers = {
        "content-type": pathname.endsWith(".js") ? "text/javascript" : "text/html",
      };
      return { status: text === undefined ? 404 : 200, headers, body: Buffer.from(text ?? "") };
    },
  });
  let driver: Browser | undefined;
  let window: ShellWindow | undefined;
  let formerPages: Page[] = [];
  const pages = () => driver?.contexts()[0]?.pages() ?? [];

  return {
    shell,
    heard,
    folder,
    /** Opens a window on "/", whose page has the port as `host`, in place of the last one. */
    async open(options: Partial<WindowOptions> = {}): Promise<ShellWindow> {
      const last = window;
      formerPages = pages();
      window = await shell.openWindow({
        title: "Test",
        ...{ width: 800, height: 600, minWidth: 300, minHeight: 200 },
        background: "#ffffff",
        bridge: 'globalThis.host = port; port.on("ping", () => port.post("tell", "here"))',
        onNewWindow: (url) => heard.push(`new window: ${url}`),
        allowNavigation: (url) => url.startsWith("app:"),
        ...options,
      });
      await window.load("app://renderer/");
      // Only now, since the browser ends with its last window.
      last?.destroy();
      heard.length = 0;
      return window;
    },
    /** The page as a user has it: with real keys and clicks. */
    async page(): Promise<Page> {
      if (!driver?.isConnected()) driver = await connectDriver(folder);
      // The last window takes a moment to go, and the new one to get from nowhere to its page.
      const addresses = () =>
        pages().map((page) => (formerPages.includes(page) ? "former" : page.url()));
      await expect.poll(addresses).toEqual(["https://renderer.localhost/"]);
      return pages()[0];
    },
    async end(): Promise<void> {
      await driver?.close();
      await shell.end();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
