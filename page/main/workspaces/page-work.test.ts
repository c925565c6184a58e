import { expect, it, vi } from "vitest";
import { QueryType, ResponseError } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { PageWork } from "./page-work";

it("opens a new session after any work has met the loss of the old one", async () => {
  const reconnect = vi.fn(async () => {});
  const connection = { details: {}, backend: { hasSession: true, reconnect } };
  const work = new PageWork(connection as unknown as ConnectionEntryImpl);
  const lost = new ResponseError({
    requestState: { type: "ERROR", msg: "Lost connection", code: 2013 },
  } as never);

  for (const failure of [lost, new Error("Not taken back", { cause: lost })]) {
    reconnect.mockClear();
    await expect(work.inTurn(() => Promise.reject(failure))).rejects.toBe(failure);
    expect(work.isLost).toBe(true);
    expect(await work.inTurn(async () => reconnect.mock.calls.length)).toBe(1);
    expect(work.isLost).toBe(false);
  }
});

it("knows what a session would take back that commits nothing by itself", async () => {
  let autoCommit = false;
  const backend = { getAutoCommit: async () => autoCommit };
  const connection = { details: { dbType: "Ostra" }, backend };
  const work = new PageWork(connection as unknown as ConnectionEntryImpl);
  let told = false;
  work.subscribe(() => {
    told = work.isUncommitted;
  });
  const isUncommittedAfter = async (sql: string, queryType: QueryType) => {
    await work.statementRan(sql, queryType);
    expect(told).toBe(work.isUncommitted);
    return work.isUncommitted;
  };
  expect(await isUncommittedAfter("SET autocommit = 0", QueryType.SetAutoCommit)).toBe(false);
  expect(await isUncommittedAfter("SELECT 1", QueryType.Select)).toBe(false);
  expect(await isUncommittedAfter("UPDATE t SET a = 1", QueryType.Update)).toBe(true);
  expect(await isUncommittedAfter("SET autocommit = 0", QueryType.SetAutoCommit)).toBe(true);
  expect(await isUncommittedAfter("COMMIT", QueryType.Commit)).toBe(false);
  expect(await isUncommittedAfter("DELETE FROM t", QueryType.Delete)).toBe(true);
  expect(await isUncommittedAfter("LOCK TABLES t READ", QueryType.Lock)).toBe(false);
  autoCommit = true;
  expect(await isUncommittedAfter("SET autocommit = 1", QueryType.SetAutoCommit)).toBe(false);
  expect(await isUncommittedAfter("UPDATE t SET a = 1", QueryType.Update)).toBe(false);
});
