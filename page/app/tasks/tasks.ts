import { type End, errorText, sleep, ui } from "../../base";

/** Shows a failure once. Resolves with nothing after a failure, and silently when cancelled. */
export async function runTask<Result>(
  what: string,
  work: (signal: AbortSignal) => Promise<Result>,
  { signal } = new AbortController(),
): Promise<Result | undefined> {
  try {
    return await work(signal);
  } catch (error) {
    if (!signal.aborted) void ui.showErrorMessage(`${what}: ${errorText(error)}`);
    return undefined;
  }
}

/**
 * Reads at once and then every so many seconds, never twice at a time; after the first time only when
 * asked if that is 0. `now` reads once more, behind the reading under way, and rejects when it fails.
 * A late answer is known by its signal: drop it.
 */
export function poll(
  seconds: number,
  read: (signal: AbortSignal) => Promise<void>,
): { now(): Promise<void>; end: End } {
  const ending = new AbortController();
  const { signal } = ending;
  let last: Promise<void> = Promise.resolve();
  let next: Promise<void> | undefined;
  const now = () => {
    // Who asks while one reading waits for its turn is served by that.
    next ??= last
      .catch(() => {})
      .then(() => {
        next = undefined;
        last = signal.aborted ? Promise.resolve() : read(signal);
        return last;
      });
    return next;
  };
  const repeat = async () => {
    while (!signal.aborted) {
      await now().catch((error) => signal.aborted || console.error(error));
      if (seconds <= 0) return;
      await sleep(seconds * 1000);
    }
  };
  void repeat();
  return { now, end: () => ending.abort() };
}
