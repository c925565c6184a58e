import {
  countText,
  durationText,
  longDurationText,
  percentText,
  second,
  toNumber,
} from "../values";

/** How many statements took so long, in picoseconds. */
export interface LatencyBucket {
  label: string;
  low: number;
  /** The last bucket has none. */
  high?: number;
  count: number;
  /** In the last bucket: the longest time that the server tells apart. */
  highestSeen?: number;
}

const bounds: ReadonlyArray<[label: string, high?: number]> = [
  ["< 100 µs", 1e8],
  ["100–250 µs", 2.5e8],
  ["250–500 µs", 5e8],
  ["500 µs–1 ms", 1e9],
  ["1–2 ms", 2e9],
  ["2–5 ms", 5e9],
  ["5–10 ms", 1e10],
  ["10–20 ms", 2e10],
  ["20–50 ms", 5e10],
  ["50–100 ms", 1e11],
  ["100–250 ms", 2.5e11],
  ["250–500 ms", 5e11],
  ["500 ms–1 s", 1 * second],
  ["1–2 s", 2 * second],
  ["2–5 s", 5 * second],
  ["> 5 s"],
];

/** One of the server's own buckets, which are many and narrow. */
export interface ServerBucket {
  low: unknown;
  high: unknown;
  count: unknown;
}

export const bucketColumns =
  "bucket_timer_low as low, bucket_timer_high as high, count_bucket as `count`";

/** Sums up the server's buckets. Nothing when it has counted nothing. */
export function toBuckets(rows: readonly ServerBucket[]): LatencyBucket[] {
  const buckets = bounds.map(
    ([label, high], index): LatencyBucket => ({
      label,
      low: bounds[index - 1]?.[1] ?? 0,
      high,
      count: 0,
    }),
  );
  const last = buckets[buckets.length - 1];
  for (const row of rows) {
    const count = toNumber(row.count);
    if (count === 0) continue;
    const low = toNumber(row.low);
    const high = Math.max(low, toNumber(row.high));
    const middle = (low + high) / 2;
    const bucket = buckets.find((each) => each.high !== undefined && middle < each.high) ?? last;
    bucket.count += count;
    if (bucket === last) last.highestSeen = Math.max(last.highestSeen ?? 0, high);
  }
  if (last.highestSeen !== undefined) {
    last.label = `${durationText(last.low)} .. ${longDurationText(last.highestSeen)}`;
  }
  return buckets.some(({ count }) => count > 0) ? buckets : [];
}

const sum = (buckets: readonly LatencyBucket[]) =>
  buckets.reduce((total, { count }) => total + count, 0);

/** The time within which a share of all was done, as far as the buckets tell. */
export function percentile(buckets: readonly LatencyBucket[], share: number): string {
  const target = sum(buckets) * share;
  let before = 0;
  for (const { count, high, low } of buckets) {
    if (count > 0 && target <= before + count) {
      if (high === undefined) return `> ${durationText(low)}`;
      return durationText(low + ((high - low) * Math.max(0, target - before)) / count);
    }
    before += count;
  }
  return "-";
}

export function percentileTooltip(label: string, value: string): string {
  return value.startsWith("> ")
    ? `The ${label} estimate is above ${value.slice(2)}.`
    : `${label.slice(1)}% of statements in this instance executed in ${value} or less.`;
}

/** A bar tells how many took that long or less; the last one, how many took longer. */
export function bucketTooltip(
  buckets: readonly LatencyBucket[],
  index: number,
  isGlobal: boolean,
): string {
  const { count, high, highestSeen, low } = buckets[index];
  const shown = high === undefined ? count : sum(buckets.slice(0, index + 1));
  const share = `${countText(shown)} ${isGlobal ? "statements" : "executions"} (${percentText(
    (100 * shown) / (sum(buckets) || 1),
  )}%)`;
  const whose = isGlobal ? "in this instance executed" : "of this statement";
  if (high !== undefined) {
    return `${share} ${whose}${isGlobal ? "" : " completed"} in ${durationText(high)} or less.`;
  }
  const took = `${share} ${whose}${isGlobal ? "" : " took"}`;
  return highestSeen === undefined
    ? `${took} ${isGlobal ? "in " : ""}more than ${durationText(low)}.`
    : `${took} between ${durationText(low)} and ${longDurationText(highestSeen)}.`;
}
