import { Worker } from "node:worker_threads";

/** Nothing passes here: it closes when the backend ends, however that comes. */
export const lifelineDescriptor = 4;

/**
 * A statement or a script keeps this thread busy, so another one watches for the end of the backend. It
 * leaves an idle session the time to close its files.
 */
export function endWithBackend(): void {
  new Worker(
    `const backend = new (require("node:net").Socket)({ fd: ${lifelineDescriptor} });
     const end = () => process.kill(process.pid, "SIGKILL");
     backend.on("close", () => setTimeout(end, 1000)).resume();`,
    // Its output would be tied to this one's, which could then no longer be written at once.
    { eval: true, stdout: true, stderr: true },
  );
}
