import { vi } from "vitest";

const timeout = process.env.CI ? 100_000 : 10_000;

/** Waits until the check passes; longer where all tests share a machine. */
export function eventually(check: () => void) {
  return vi.waitFor(check, { timeout, interval: 5 });
}
