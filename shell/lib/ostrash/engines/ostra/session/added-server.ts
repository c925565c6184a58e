/**
 * Servers beside the first answer at addresses of their own, which never leave this machine. Answers
 * that address, or nothing for any other host.
 */
export function addedServer(host: unknown): string | undefined {
  const [, number = ""] = /^\s*127\.0\.0\.(\d{1,3})\s*$/.exec(String(host ?? "")) ?? [];
  return Number(number) > 1 && Number(number) < 255 ? `127.0.0.${Number(number)}` : undefined;
}

/** The addresses for them, in the order in which they are given out. */
export const addedServers = Array.from({ length: 253 }, (_, index) => `127.0.0.${index + 2}`);
