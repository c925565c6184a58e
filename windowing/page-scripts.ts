import { pageScript } from "./generated/page-script";
import type * as page from "./page";

/** The script that gives the page its bridge, before any script of its own. */
export const bridgeScript = (version: string, bridge: string): string =>
  call("connectPort", JSON.stringify(version), `(port) => {\n${bridge}\n}`);

/** The script of the shell's own world: menus, dialogs, keys and guards. */
export const surfaceScript = (settings: Parameters<typeof page.openSurface>[0]): string =>
  call("openSurface", JSON.stringify(settings));

/** Names the empty page that a window begins with. */
export const firstPageScript = (title: string, icon: string): string =>
  call("introducePage", JSON.stringify(title), JSON.stringify(icon));

/** Calls a function of the page's folder there, and leaves nothing behind that the page could find. */
const call = (name: keyof typeof page, ...values: string[]): string =>
  `(() => {\n${pageScript}\nshellPage.${name}(${values.join(", ")});\n})()`;
