import { vi } from "vitest";

/** Waits until the check passes, also on a machine that is busy with other things. */
export function eventually(check: () => void) {
  return vi.waitFor(check, { timeout: 120_000, interval: 5 });
}
