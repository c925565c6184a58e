import { beforeEach, expect, it } from "vitest";
import { DBType, MessageType, QueryType } from "../../../base";
import type { SqlExecutionResult } from "../../../messaging/shell/db";
import type { ResultOptions, ResultRecord, RowsRecord } from "../../editor/results/result-records";
import { shownRowLimit } from "../../results/result-set";
import { type StatementExecution, StatementResults } from "./statement-results";
import { TimedResults } from "./timed-results";

let shown: { record: ResultRecord; options: ResultOptions }[];
beforeEach(() => {
  shown = [];
});

const columns = [{ name: "id", type: "INTEGER", length: 0 }];
const statement: StatementExecution = {
  query: "SELECT id FROM t LIMIT 0, 3",
  params: [],
  queryType: QueryType.Select,
  origin: { sql: "SELECT id FROM t", options: {}, schema: "", repeatable: true },
  currentPage: 0,
};

function answer(
  changes: Partial<StatementExecution>,
  packets: SqlExecutionResult[],
  replacedId?: string,
): StatementResults {
  const block = {
    addResultData: (record: ResultRecord, options: ResultOptions) => {
      shown.push({ record, options });
    },
  };
  const execution = { ...statement, ...changes };
  const texts = new TimedResults();
  const results = new StatementResults(block, execution, DBType.Sqlite, texts, replacedId);
  for (const packet of packets) results.add(packet);
  return results;
}

/** For each packet: its rows, and the status that only the last one has. */
const rowsShown = () =>
  shown.map(({ record }) => {
    const { executionInfo, hasMoreRows, rows } = record as RowsRecord;
    return [rows.map((row) => row[0]), hasMoreRows, executionInfo?.text];
  });

it.each([
  ["among others", [[[1], [2], [3]]], [[[1, 2], true, "OK, 2 records retrieved in 1s"]]],
  [
    "alone in the last packet",
    [[[1], [2]], [[3]]],
    [
      [[1, 2], undefined, undefined],
      [[], true, "OK, 2 records retrieved in 1s"],
    ],
  ],
  ["not at all", [[[1], [2]]], [[[1, 2], false, "OK, 2 records retrieved in 1s"]]],
])(
  "never shows the row that only tells of another page, when it comes %s",
  (_, pieces, expected) => {
    const totalRowCount = pieces.flat().length;
    const packets = pieces.map(
      (rows, index): SqlExecutionResult => ({
        rows,
        ...(index === 0 && { columns }),
        ...(index === pieces.length - 1 && { totalRowCount, rowsAffected: 0, executionTime: 1 }),
      }),
    );
    answer({ pageSize: 2 }, packets);
    expect(rowsShown()).toEqual(expected);
  },
);

it("gives each result of a CALL an id and a number, and replaces the rows of one that is asked for again", () => {
  const end = { totalRowCount: 1, executionTime: 0 };
  const call = { queryType: QueryType.Call };
  answer(call, [
    { columns, rows: [[1]], ...end },
    { columns, rows: [[2]] },
    { rows: [], ...end },
  ]);
  const [first, second, rest] = shown.map(({ options }) => options);
  expect([first, second, rest].map(({ origin }) => origin?.subIndex)).toEqual([0, 1, 1]);
  expect(second.resultId).toBe(rest.resultId);
  expect(second.resultId).not.toBe(first.resultId);

  shown = [];
  answer(
    {},
    [
      { columns, rows: [[1]] },
      { rows: [[2]], ...end },
    ],
    "old",
  );
  expect(shown.map(({ options }) => [options.resultId, options.replaceData])).toEqual([
    ["old", true],
    ["old", false],
  ]);
});

it("marks a result as incomplete that breaks off, and leaves finished ones alone", () => {
  answer({}, [{ columns, rows: [[1], [2]] }]).breakOff();
  const executionInfo = { type: MessageType.Warning, text: "Incomplete: 2 records retrieved" };
  expect(shown.at(-1)?.record).toMatchObject({ updatable: false, executionInfo });
  shown = [];
  answer({}, [{ columns, rows: [], totalRowCount: 0 }]).breakOff();
  expect(shown).toHaveLength(1);
});

it("counts rows beyond the limit without showing them", () => {
  const rows = Array.from({ length: shownRowLimit - 1 }, (_, index) => [index]);
  const totalRowCount = shownRowLimit + 2;
  answer({}, [
    { columns, rows },
    { rows: [[1], [2], [3]], totalRowCount, executionTime: 1 },
  ]);
  expect(rowsShown().at(-1)).toEqual([
    [1],
    false,
    "OK, 100002 records retrieved in 1s, of which the first 100000 are shown",
  ]);
});

it("prints results as text below their statement", async () => {
  const end = { totalRowCount: 1, executionTime: 1 };
  const results = answer({ asText: true, pageSize: 1 }, [{ columns, rows: [[1]], ...end }, { totalRowCount: 0, rowsAffected: 3, executionTime: 1 }, { columns, rows: [[2], [3]], ...end, totalRowCount: 2 }]); // biome-ignore format: a row
  await results.settled();
  const texts = shown.map(({ record }) => record.type === "text" && record.text?.[0].content);
  expect(`\n${texts.join("")}`).toBe(`
sql> SELECT id FROM t LIMIT 0, 3;
+----+
| id |
+----+
|  1 |
+----+
OK, 1 record retrieved in 1s
sql> SELECT id FROM t LIMIT 0, 3;
OK, 3 rows affected in 1s
sql> SELECT id FROM t LIMIT 0, 3;
+----+
| id |
+----+
|  2 |
+----+
OK, 1 record retrieved in 1s
The result has more.
`);
});
