/** Its keyboards have other keys for commands. */
export const isMac = globalThis.navigator?.userAgent.includes("Macintosh") ?? false;
