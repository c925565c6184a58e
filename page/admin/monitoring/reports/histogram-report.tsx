import { createRef, type ReactNode } from "react";
import { Figure, FigureGroup } from "../../../app/admin-pages/page-frame";
import { ComponentPlacement } from "../../../base";
import { queryRecords } from "../../../messaging/shell/query-records";
import { FirstTour } from "./first-tour";
import {
  bucketColumns,
  type LatencyBucket,
  percentile,
  percentileTooltip,
  type ServerBucket,
  toBuckets,
} from "./latency-buckets";
import { Reading, ReportNotice, type ReportProperties } from "./reading";
import { StatementHistogram } from "./statement-histogram";

const query =
  `select ${bucketColumns} from performance_schema.events_statements_histogram_global ` +
  "order by bucket_timer_low";

const percentiles = { p50: 0.5, p90: 0.9, p95: 0.95, p99: 0.99, "p99.9": 0.999 };

/** How long the server's statements take. */
export function StatementHistogramReport(properties: ReportProperties): ReactNode {
  const { backend, capabilities, refreshes } = properties;
  const isMissing =
    capabilities && !(capabilities.performanceSchema && capabilities.statementHistogram);
  return (
    <Reading
      read={async () => toBuckets(await queryRecords<ServerBucket>(backend, query))}
      of={[backend, refreshes]}
      problem={
        isMissing
          ? "Statement Histogram requires the Performance Schema histogram tables."
          : undefined
      }
    >
      {(buckets) =>
        buckets.length === 0 ? (
          <ReportNotice text="No statement histogram buckets found." />
        ) : (
          <Distribution buckets={buckets} />
        )
      }
    </Reading>
  );
}

const strip = createRef<HTMLDivElement>();
const bars = createRef<HTMLDivElement>();

const tour = [
  {
    id: "statement-percentiles",
    target: strip,
    title: "Percentiles",
    content:
      "Each percentile shows the estimated time within which that percentage of statements " +
      "completed. For example, p95 means 95% completed within that time.",
    placement: ComponentPlacement.BottomLeft,
  },
  {
    id: "statement-distribution",
    target: bars,
    title: "Execution-time distribution",
    content: "The bars show how many statements fall within each execution-time range.",
    placement: ComponentPlacement.TopLeft,
  },
];

function Distribution({ buckets }: { buckets: readonly LatencyBucket[] }): ReactNode {
  return (
    <div className="report">
      <div ref={strip}>
        <FigureGroup caption="Percentiles">
          {Object.entries(percentiles).map(([label, share]) => {
            const value = percentile(buckets, share);
            const tooltip = percentileTooltip(label, value);
            return <Figure key={label} label={label} value={value} tooltip={tooltip} />;
          })}
        </FigureGroup>
      </div>
      <div ref={bars}>
        <StatementHistogram buckets={buckets} isGlobal />
      </div>
      <FirstTour name="statementHistogram" steps={tour} />
    </div>
  );
}
