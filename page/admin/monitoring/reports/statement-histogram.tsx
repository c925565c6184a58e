import type { ReactNode } from "react";
import { countText } from "../values";
import { bucketTooltip, type LatencyBucket } from "./latency-buckets";

/** A bar for each bucket; the longest fills its track. */
export function StatementHistogram(properties: {
  buckets: readonly LatencyBucket[];
  /** Of all statements of the server, not of one. */
  isGlobal?: boolean;
}): ReactNode {
  const { buckets, isGlobal = false } = properties;
  const highest = Math.max(1, ...buckets.map(({ count }) => count));
  return (
    <div className="histogram">
      {buckets.map(({ count, label }, index) => (
        <div key={label} data-tooltip={bucketTooltip(buckets, index, isGlobal)}>
          <span>{label}</span>
          <span className="track" data-tooltip="inherit">
            {count > 0 && <span style={{ width: `${(100 * count) / highest}%` }} />}
          </span>
          <span data-tooltip="inherit">{countText(count)}</span>
        </div>
      ))}
    </div>
  );
}
