import { DesktopShell, type ShellOptions } from "./desktop-shell";
import type { Shell } from "./shell";

export { findChromium } from "./chromium";
export type { ShellOptions } from "./desktop-shell";
export type { BridgePort } from "./page/port";
export type * from "./shell";

/**
 * The desktop shell: real windows, made by the Chromium of this machine.
 *
 * ```ts
 * const shell = createShell({ name: "Notes", icon: "/opt/notes/icon.png" });
 * if (!(await shell.claimInstance(folder))) process.exit(0);
 * shell.handle("save", (sender, text) => writeFile(notes, text));
 * await shell.start({ userData: folder, hidden: false, serve: (url) => readPage(url.pathname) });
 * const window = await shell.openWindow({ title: "Notes", bridge: "globalThis.notes = port", ... });
 * await window.load("app://renderer/");
 * ```
 *
 * What the page gets as `port` is told by `BridgePort`. No port of the machine is open, except when
 * OSTRA_TEST_BROWSER is "1": then a test can connect to the browser at the port whose number is the
 * first line of `browser/DevToolsActivePort` in the user-data folder.
 */
export function createShell(options: ShellOptions): Shell {
  return new DesktopShell(options);
}
