/** Names that host and page agree on. */
export const names = {
  /** The function by which the page speaks; it is taken away before the page's scripts run. */
  binding: "__shellPort",
  /** The function by which the page is spoken to. */
  receiver: "__shellReceive",
  /** Where long payloads are fetched, by their number, and where those of the page go, by their name. */
  longPayloads: "/.shell/payload/",
  /** The shell's own scripts live in a world that the page's scripts cannot reach. */
  surfaceWorld: "shell",
  surfaceBinding: "tellShell",
  surface: "shellSurface",
} as const;
