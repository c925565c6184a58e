import { expect, it } from "vitest";
import { bucketTooltip, percentile, percentileTooltip, toBuckets } from "./latency-buckets";

const ms = 1e9;
const row = (low: number, high: number, count: unknown) => ({ low, high, count });

it("puts the server's buckets where their middle lies, whatever type its numbers have", () => {
  const buckets = toBuckets([
    row(4 * ms, 6 * ms, 3n),
    row(4000 * ms, 8000 * ms, "2"),
    // Nobody was there.
    row(8000 * ms, 1e18, 0),
  ]);
  expect(buckets.filter(({ count }) => count).map(({ count, label }) => [label, count])).toEqual([
    ["5–10 ms", 3],
    ["5 s .. 8 s", 2],
  ]);
  expect(percentile(buckets, 0.95)).toBe("> 5 s");
  expect(percentileTooltip("p95", "> 5 s")).toBe("The p95 estimate is above 5 s.");
  expect(bucketTooltip(buckets, 15, false)).toBe(
    "2 executions (40%) of this statement took between 5 s and 8 s.",
  );
  expect(toBuckets([row(0, ms, 0)])).toEqual([]);
});

it("estimates percentiles within a bucket", () => {
  const buckets = toBuckets([row(0, 0.05 * ms, 50), row(0.1 * ms, 0.2 * ms, 50)]);
  expect([0.5, 0.9].map((share) => percentile(buckets, share))).toEqual(["100 µs", "220 µs"]);
  expect(bucketTooltip(buckets, 1, true)).toBe(
    "100 statements (100%) in this instance executed in 250 µs or less.",
  );
});
