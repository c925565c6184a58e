import { expect, test } from "vitest";
import { ExecutionWorkerPool } from "./execution-worker-pool";

interface Reply {
  ask?: string;
  result?: string;
  final?: boolean;
}

/** Asks the page for rows, and ends with what it gets. */
const script = `
  onmessage = ({ data: { taskId, data } }) => {
    if (data.code) postMessage({ taskId, data: { ask: data.code, final: true } });
    if (data.rows) postMessage({ taskId, data: { result: data.rows.join(), final: true } });
  };
`;

test("a script can ask the page for rows while it runs", async () => {
  const address = URL.createObjectURL(new Blob([script], { type: "text/javascript" }));
  const pool = new ExecutionWorkerPool<Reply>(address);
  const result = await new Promise((resolve) => {
    pool.runTask({ code: "rows" }).then((taskId, reply) => {
      if (reply.ask) {
        pool.retainTask(taskId);
        pool.continueTask(taskId, { rows: [1, 2] });
      } else {
        resolve(reply.result);
      }
    });
  });
  pool.dispose();

  expect(result).toBe("1,2");
});
