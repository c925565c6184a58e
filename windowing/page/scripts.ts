import { createDialogs } from "./dialogs";
import { createDraw, iconPaths } from "./draw";
import { createFileDialogs } from "./file-dialog";
import { createFileList } from "./file-list";
import { guardPage } from "./guards";
import { isPressed, runMenuKeys } from "./keys";
import { createMenus } from "./menus";
import { connectPort, type PortNames } from "./port";
import { createStage } from "./stage";
import { barHeight, pageStyles, styles } from "./styles";
import { createSurface, type SurfaceSettings } from "./surface";

/** Names that host and page agree on. */
export const names = {
  binding: "__shellPort",
  receiver: "__shellReceive",
  longPayloads: "/.shell/payload/",
  /** The shell's own scripts live in a world that the page's scripts cannot reach. */
  surfaceWorld: "shell",
  surfaceBinding: "tellShell",
  surface: "shellSurface",
} as const;

/** The script that gives the page its bridge, before any script of its own. */
export function bridgeScript(version: string, bridge: string): string {
  const { binding, receiver, longPayloads } = names;
  const settings: PortNames = { binding, receiver, longPayloads, pieceLength: 256 * 1024, version };
  return `(${connectPort})(${JSON.stringify(settings)}, (port) => {\n${bridge}\n})`;
}

/** The script of the shell's own world: menus, dialogs, keys and guards. */
export function surfaceScript(mac: boolean, open: boolean, background: string): string {
  const channels = background.match(/[0-9a-f]{2}/gi) ?? [];
  const light = channels.reduce((sum, channel) => sum + Number.parseInt(channel, 16), 0);
  const scheme = light > 382 ? "light" : "dark";
  const settings: SurfaceSettings = {
    mac,
    open,
    background,
    scheme,
    styles,
    pageStyles,
    barHeight,
    iconPaths,
  };
  const parts = {
    ...{ createDraw, createStage, createMenus, createDialogs, createFileDialogs },
    ...{ createFileList, guardPage, runMenuKeys, isPressed },
  };
  const texts = Object.entries(parts).map(([name, part]) => `${name}: ${part}`);
  // A new document is empty for a moment. Its own scripts cannot run before it has an element.
  return `if (self === top && location.protocol.startsWith("http")) {
    const start = () => {
      globalThis.${names.surface} = (${createSurface})(
        ${JSON.stringify(settings)},
        { ${texts.join(",\n")} },
        (message) => ${names.surfaceBinding}(JSON.stringify(message)),
      );
    };
    if (document.documentElement) start();
    else new MutationObserver((_, observer) => {
      if (!document.documentElement) return;
      observer.disconnect();
      start();
    }).observe(document, { childList: true });
  }`;
}

/** Gives the empty first page of a window the name and the icon of its own, which is to come. */
export function firstPageScript(title: string, icon: string): string {
  const introduce = (name: string, picture: string): void => {
    if (location.protocol.startsWith("http")) return;
    const start = (): void => {
      document.title = name;
      const link = Object.assign(document.createElement("link"), { rel: "icon", href: picture });
      document.head.append(link);
    };
    if (document.readyState === "loading") addEventListener("DOMContentLoaded", start);
    else start();
  };
  return `(${introduce})(...${JSON.stringify([title, icon])})`;
}
