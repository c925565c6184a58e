import { runTask } from "../../../app/tasks/tasks";
import type { ShellInterfaceSqlEditor } from "../../../messaging";

/** Has the server end what it does for the work when the signal comes. */
export async function stoppable<Result>(
  backend: Pick<ShellInterfaceSqlEditor, "killQuery">,
  signal: AbortSignal,
  work: () => Promise<Result>,
): Promise<Result> {
  let stopping: Promise<void> | undefined;
  const stop = () => {
    stopping ??= runTask("The statement could not be stopped", () => backend.killQuery()).then(
      () => {
        stopping = undefined;
      },
    );
  };
  signal.throwIfAborted();
  signal.addEventListener("abort", stop);
  try {
    return await work();
  } finally {
    signal.removeEventListener("abort", stop);
    // What is sent next must not meet the stop.
    await stopping;
  }
}

/** Ends a run. One that has gone on since the last time is asked once more. */
export function signalStop(stopping: AbortController): void {
  if (stopping.signal.aborted) stopping.signal.dispatchEvent(new Event("abort"));
  else stopping.abort();
}
