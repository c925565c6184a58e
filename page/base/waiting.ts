/** Waiting for a time, for a condition, or for an operation that may take too long. */

export { nextTask } from "../../protocol/next-task";

export function sleep(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Looks at a condition every 100 ms and tells at the end whether it held. */
export async function waitFor(timeout: number, condition: () => boolean): Promise<boolean> {
  for (let left = timeout; !condition(); left -= 100) {
    if (left <= 0) return false;
    await sleep(Math.min(left, 100));
  }
  return true;
}

/** Resolves when no key has been pressed for a while: what comes by itself would take those of somebody who types on. */
export async function keysAtRest(): Promise<void> {
  const key = () =>
    new Promise((resolve) => addEventListener("keydown", resolve, { capture: true, once: true }));
  while (await Promise.race([key(), sleep(700)]));
}

/** Fails with the error when the operation is not done in time; the operation itself goes on. */
export function withTimeout<T>(
  operation: Promise<T>,
  milliseconds: number,
  error = new Error("Promised timed out"),
): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(error), milliseconds);
    operation.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
