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
 * A late answer is known by its signal: drop it. `isRepeated` tells that nobody has asked for a reading.
 */
export function poll(
  seconds: number,
  read: (signal: AbortSignal, isRepeated: boolean) => Promise<void>,
): { now(): Promise<void>; end: End } {
  const ending = new AbortController();
  const { signal } = ending;
  let last: Promise<void> = Promise.resolve();
  let next: Promise<void> | undefined;
  const take = (isRepeated: boolean) => {
    // Who asks while one reading waits for its turn is served by that.
    next ??= last
      .catch(() => {})
      .then(() => {
        next = undefined;
        last = signal.aborted ? Promise.resolve() : read(signal, isRepeated);
        return last;
      });
    return next;
  };
  const repeat = async () => {
    for (let isRepeated = false; !signal.aborted; isRepeated = true) {
      await take(isRepeated).catch((error) => signal.aborted || console.error(error));
      if (seconds <= 0) return;
      await sleep(seconds * 1000);
    }
  };
  void repeat();
  return { now: () => take(false), end: () => ending.abort() };
}
