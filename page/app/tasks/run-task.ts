import { errorText, ui } from "../../base";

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
