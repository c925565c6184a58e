import { expect, it } from "vitest";
import { reasonAgainstOffload } from "./engine-trace";

it("reads the reason from the trace, and leaves the session as it was even after a failure", async () => {
  const sent: string[] = [];
  const serve = (rows: unknown[][], fails = "") => {
    sent.length = 0;
    return async (sql: string) => {
      sent.push(sql.split(" ", 2).join(" "));
      if (fails && sql.startsWith(fails)) throw new Error("refused");
      return { rows };
    };
  };
  const trace = '[{"Reason": "Type: GEOMETRY is not supported"}]';
  const ask = (execute: ReturnType<typeof serve>) =>
    reasonAgainstOffload("SELECT 1", false, execute);

  expect(await ask(serve([["", null, trace]]))).toBe("Type: GEOMETRY is not supported");
  expect(sent).toEqual(["SET @old_optimizer_trace", "explain SELECT", "SELECT QUERY,", "SET @@optimizer_trace"]); // biome-ignore format: a row
  expect(await ask(serve([["", null, null]]))).toBeUndefined();
  await expect(ask(serve([], "explain"))).rejects.toThrow("refused");
  expect(sent.at(-1)).toBe("SET @@optimizer_trace");
});
