import { expect, it } from "vitest";
import type { ServiceStart } from "./lending";
import { WorkSessions } from "./work-sessions";

it("gives a change up whose sender has gone, also between two statements", async () => {
  const calls: string[] = [];
  const work = new WorkSessions({} as ServiceStart, ({ args, id, name }) => {
    calls.push(name === "call" ? args[1] : name);
    work.receive({ id, result: undefined });
  });
  const gone = new AbortController();
  await work.forChange(async (session) => {
    await session.call("startTransaction");
    gone.abort();
    const sent = session.execute("DELETE FROM orders", [], 1, async () => {});
    await sent.catch(() => session.call("rollback"));
  }, gone.signal);
  expect(calls).toEqual(["begin", "startTransaction", "stop", "rollback", "end"]);
});
