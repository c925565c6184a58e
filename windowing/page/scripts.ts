import { guardPage } from "./guards";
import { connectPort, type PortNames } from "./port";

/** Names that host and page agree on. */
export const names = {
  binding: "__shellPort",
  receiver: "__shellReceive",
  longPayloads: "/.shell/payload/",
  /** The shell's own scripts live in a world that the page's scripts cannot reach. */
  surfaceWorld: "shell",
  surfaceBinding: "tellShell",
} as const;

/** The script that gives the page its bridge, before any script of its own. */
export function bridgeScript(version: string, bridge: string): string {
  const { binding, receiver, longPayloads } = names;
  const settings: PortNames = { binding, receiver, longPayloads, version };
  return `(${connectPort})(${JSON.stringify(settings)}, (port) => {\n${bridge}\n})`;
}

/** The script of the shell's own world. */
export function surfaceScript(): string {
  return `(() => {
    if (self !== top || !location.protocol.startsWith("http")) return;
    const tell = (type, details) => ${names.surfaceBinding}(JSON.stringify({ type, ...details }));
    (${guardPage})((url) => tell("openOutside", { url }));
    const dark = matchMedia("(prefers-color-scheme: dark)");
    dark.addEventListener("change", () => tell("appearance", { dark: dark.matches }));
    tell("ready", { dark: dark.matches });
  })()`;
}
