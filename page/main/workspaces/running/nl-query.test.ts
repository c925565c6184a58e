import { expect, it } from "vitest";
import { laidOut, runNlQuery } from "./nl-query";

it("lays generated SQL out by its clauses, but for what stands in quotes and small letters", () => {
  const sql = "SELECT a FROM t INNER JOIN u WHERE b = 'x AND y' AND c and d ORDER BY a";
  expect(laidOut(sql)).toBe(`SELECT a 
FROM t 
    INNER JOIN u 
WHERE b = 'x AND y' 
    AND c and d 
ORDER BY a`);
});

it("hands question and schema to the server as values, whatever stands in them", async () => {
  const sent: unknown[][] = [];
  const execute = async (...[sql, params]: unknown[]) => void sent.push([sql, params]);
  const currentSchema = `we"i'r\\d`;
  const connection = { backend: { execute }, currentSchema };
  const work = { inTurn: (call: () => unknown) => call() };
  const block = { clearResult: async () => {}, addText: () => {} };
  const host = { page: { connection, work }, executor: {}, insertScript: () => {} };
  const [asked, on] = [block, host] as unknown as [
    Parameters<typeof runNlQuery>[0],
    Parameters<typeof runNlQuery>[2],
  ];
  await runNlQuery(asked, `who's "there\\"`, on, new AbortController().signal);
  const options = JSON.stringify({ schemas: [currentSchema], execute: false });
  expect(sent[0]).toEqual(["CALL sys.NL_SQL(?, @nl_out, ?)", [`who's "there\\"`, options]]);
});
