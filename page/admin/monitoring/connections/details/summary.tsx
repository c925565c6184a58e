import { queryRecords } from "../../../../messaging/shell/query-records";
import type { DetailsTab } from "./details-tab";
import { type AnswerColumn, AnswerGrid, Facts, factsOf, Notice, Section } from "./parts";
import { type Answer, threadQueries } from "./queries";

const eventColumns: readonly AnswerColumn[] = [
  { key: "eventName", title: "Event", minWidth: 180 },
  { key: "count", title: "Count", minWidth: 90 },
  { key: "totalLatency", title: "Total Latency", minWidth: 90 },
  { key: "avgLatency", title: "Avg Latency", minWidth: 90 },
  { key: "maxLatency", title: "Max Latency", minWidth: 90 },
];
const errorColumns: readonly AnswerColumn[] = [
  { key: "eventName", title: "Error", minWidth: 180 },
  { key: "count", title: "Raised", minWidth: 90 },
  { key: "handled", title: "Handled", minWidth: 90 },
  { key: "sqlState", title: "SQL State", minWidth: 90 },
];

type SummaryPart = Exclude<keyof typeof threadQueries, "info" | "transaction">;
type Summary = Readonly<Record<SummaryPart, readonly Answer[]>>;

const summaryFacts: ReadonlyArray<[SummaryPart, string, Record<string, string>]> = [
  [
    "memory",
    "Memory",
    {
      currentAllocated: "Current Allocated",
      currentCountUsed: "Current Used Count",
      currentAverageAllocation: "Average Allocation",
      currentMaximumAllocation: "Maximum Allocation",
      totalAllocated: "Total Allocated",
    },
  ],
  [
    "io",
    "I/O",
    {
      total: "Total Events",
      totalLatency: "Total Latency",
      minLatency: "Minimum Latency",
      avgLatency: "Average Latency",
      maxLatency: "Maximum Latency",
    },
  ],
];
const summaryLists: ReadonlyArray<[SummaryPart, string]> = [
  ["errors", "Top 5 Errors"],
  ["stages", "Top 5 Stages"],
  ["statements", "Top 5 Statements"],
  ["transactions", "Top 5 Transactions"],
  ["waits", "Top 5 Waits"],
];

export const summaryTab: DetailsTab<Summary> = {
  id: "summaryTab",
  caption: "Summary",
  load: async (backend, { thread }) => {
    const parts = [...summaryFacts, ...summaryLists].map(async ([part]) => {
      // Servers differ in what they measure; the rest is still worth showing.
      const rows = queryRecords<Answer>(backend, threadQueries[part](thread)).catch(
        (): Answer[] => [],
      );
      return [part, await rows] as const;
    });
    return Object.fromEntries(await Promise.all(parts)) as unknown as Summary;
  },
  render: (_row, results) => {
    const nothing = results ? "No events." : "Loading...";
    return (
      <>
        {summaryFacts.map(([part, title, captions]) => (
          <Section key={part} title={title}>
            {results?.[part][0] ? (
              <Facts facts={factsOf(results[part][0], captions)} />
            ) : (
              <Notice text={nothing} />
            )}
          </Section>
        ))}
        {summaryLists.map(([part, title]) => (
          <Section key={part} title={title}>
            <AnswerGrid
              rows={results?.[part]}
              columns={part === "errors" ? errorColumns : eventColumns}
              empty={nothing}
            />
          </Section>
        ))}
      </>
    );
  },
};
