import { Component, createRef, type ReactNode } from "react";
import { Figure } from "../../../app/admin-pages/page-frame";
import { ComponentPlacement } from "../../../base";
import { type ExplainerStep, IconButton, IconGlyph, Tabview } from "../../../controls";
import { queryRecords } from "../../../messaging/shell/query-records";
import { cellText } from "../values";
import { FirstTour } from "./first-tour";
import { bucketColumns, type LatencyBucket, type ServerBucket, toBuckets } from "./latency-buckets";
import { type Backend, Reading, ReportNotice } from "./reading";
import type { SlowQuery } from "./slow-query-list";
import { StatementHistogram } from "./statement-histogram";

type Facts = Readonly<Record<string, string>>;

const time = (...columns: string[]) =>
  columns.map((column) => `sys.format_time(${column}) as ${column}`);
const bytes = (...columns: string[]) =>
  columns.map((column) => `sys.format_bytes(${column}) as ${column}`);

/** What is known of a statement, in the groups that the tabs show. */
const groups: ReadonlyArray<{
  id: string;
  caption: string;
  parts: Readonly<Record<string, Facts>>;
}> = [
  {
    id: "activity",
    caption: "Activity",
    parts: { "": { count_star: "Executions", first_seen: "First Seen", last_seen: "Last Seen" } },
  },
  {
    id: "latency",
    caption: "Latency",
    parts: {
      "": {
        sum_timer_wait: "Total Latency",
        min_timer_wait: "Min Latency",
        avg_timer_wait: "Avg Latency",
        max_timer_wait: "Max Latency",
        quantile_95: "p95",
        quantile_99: "p99",
        quantile_999: "p99.9",
      },
    },
  },
  {
    id: "resources",
    caption: "Resources",
    parts: {
      "": {
        sum_lock_time: "Lock Time",
        sum_cpu_time: "CPU Time",
        max_controlled_memory: "Max Controlled Memory",
        max_total_memory: "Max Total Memory",
      },
    },
  },
  {
    id: "results",
    caption: "Results",
    parts: {
      "": {
        sum_errors: "Errors",
        sum_warnings: "Warnings",
        sum_rows_affected: "Rows Affected",
        sum_rows_sent: "Rows Sent",
        sum_rows_examined: "Rows Examined",
      },
    },
  },
  {
    id: "access",
    caption: "Access & Sort",
    parts: {
      Access: {
        sum_select_full_join: "Full Joins",
        sum_select_full_range_join: "Full Range Joins",
        sum_select_range: "Range Selects",
        sum_select_range_check: "Range Checks",
        sum_select_scan: "Select Scans",
        sum_no_index_used: "No Index Used",
        sum_no_good_index_used: "No Good Index Used",
      },
      "Temp & Sort": {
        sum_created_tmp_disk_tables: "Disk Temp Tables",
        sum_created_tmp_tables: "Temp Tables",
        sum_sort_merge_passes: "Sort Merge Passes",
        sum_sort_range: "Sort Range",
        sum_sort_rows: "Sort Rows",
        sum_sort_scan: "Sort Scan",
      },
    },
  },
];

const formattedColumns = [
  ...time("sum_timer_wait", "min_timer_wait", "avg_timer_wait", "max_timer_wait"),
  ...time("sum_lock_time", "sum_cpu_time", "quantile_95", "quantile_99", "quantile_999"),
  ...bytes("max_controlled_memory", "max_total_memory"),
];
const plainColumns = groups
  .flatMap(({ parts }) => Object.values(parts).flatMap((facts) => Object.keys(facts)))
  .filter((column) => !formattedColumns.some((each) => each.endsWith(` as ${column}`)));

/** A statement without a schema is found by the null of its schema. */
const condition = "where schema_name <=> ? and digest = ?";

interface Details {
  summary?: Readonly<Record<string, unknown>>;
  buckets: LatencyBucket[];
}

async function readDetails(backend: Backend, { db, digest }: SlowQuery): Promise<Details> {
  if (!digest) return { buckets: [] };
  const parameters = [db, digest];
  const [rows, [summary]] = await Promise.all([
    queryRecords<ServerBucket>(
      backend,
      `select ${bucketColumns} from performance_schema.events_statements_histogram_by_digest ` +
        `${condition} order by bucket_timer_low`,
      parameters,
    ),
    queryRecords<Record<string, unknown>>(
      backend,
      `select ${[...plainColumns, ...formattedColumns].join(", ")} ` +
        `from performance_schema.events_statements_summary_by_digest ${condition}`,
      parameters,
    ),
  ]);
  return { summary, buckets: toBuckets(rows) };
}

interface SlowQueryDetailsProperties {
  backend: Backend;
  query: SlowQuery;
  groupId: string;
  listRef: ExplainerStep["target"];
  onSelectGroup(id: string): void;
  openSql(text: string, caption: string): void;
}

/** One kind of statement: how long it takes, what it costs and what it does. */
export class SlowQueryDetails extends Component<SlowQueryDetailsProperties> {
  private readonly panelRef = createRef<HTMLElement>();
  private readonly tabsRef = createRef<HTMLDivElement>();
  private readonly factsRef = createRef<HTMLDivElement>();

  private readonly tour: ExplainerStep[] = [
    {
      id: "slow-query-table",
      target: this.props.listRef,
      title: "Top queries",
      content:
        "Rows group executions of the same normalized statement and are ordered by average latency.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "slow-query-details",
      target: this.panelRef,
      title: "Selected query details",
      content:
        "Selecting a row loads its latency percentiles, execution statistics, and performance " +
        "signals here.",
      placement: ComponentPlacement.TopLeft,
    },
    {
      id: "slow-query-percentiles",
      target: this.factsRef,
      title: "Latency percentiles",
      content:
        "The Latency tab includes estimates of the time within which 95%, 99%, and 99.9% of this " +
        "statement's executions completed.",
      placement: ComponentPlacement.BottomRight,
    },
    {
      id: "slow-query-stats",
      target: this.tabsRef,
      title: "Statement metrics",
      content:
        "These tabs organize the selected digest's activity, latency, resources, results, access " +
        "paths, and temporary work.",
      placement: ComponentPlacement.TopRight,
    },
  ];

  override render(): ReactNode {
    const { backend, openSql, query } = this.props;
    return (
      <section ref={this.panelRef} className="slowQueryDetails">
        <div className="sectionHeader">
          <h2>Selected Statement Details</h2>
        </div>
        <div className="statementText">
          <code>{query.query}</code>
          <IconButton
            icon={IconGlyph.NewFile}
            tooltip="Open in SQL Editor"
            disabled={!query.query}
            onClick={() => openSql(query.query, "Selected Slow Query")}
          />
        </div>
        {/* Never under another statement's text. */}
        <Reading
          key={`${query.db}.${query.digest}`}
          read={() => readDetails(backend, query)}
          of={[backend, query]}
          loadingText="Loading details..."
        >
          {({ buckets, summary }) =>
            summary ? (
              <div className="statementFigures">
                {buckets.length > 0 && <StatementHistogram buckets={buckets} />}
                <div ref={this.tabsRef}>{this.renderGroups(summary)}</div>
                <FirstTour name="slowQueries" steps={this.tour} />
              </div>
            ) : (
              <ReportNotice text="No details found for the selected statement." />
            )
          }
        </Reading>
      </section>
    );
  }

  private renderGroups(summary: Readonly<Record<string, unknown>>): ReactNode {
    const { groupId, onSelectGroup } = this.props;
    return (
      <Tabview
        stretchTabs
        canReorderTabs={false}
        selectedId={groups.some(({ id }) => id === groupId) ? groupId : groups[0].id}
        onSelectTab={onSelectGroup}
        pages={groups.map(({ caption, id, parts }) => ({
          id,
          caption,
          content: (
            <div ref={this.factsRef} className="statementFacts">
              {Object.entries(parts).map(([title, facts]) => (
                <div key={title} className="factGroup">
                  {title && <h3>{title}</h3>}
                  {Object.entries(facts).map(([column, label]) => (
                    <Figure
                      key={column}
                      label={label}
                      value={cellText(summary[column])}
                      tooltip={percentileTooltip(label)}
                    />
                  ))}
                </div>
              ))}
            </div>
          ),
        }))}
      />
    );
  }
}

function percentileTooltip(label: string): string | undefined {
  const percent = /^p([\d.]+)$/.exec(label)?.[1];
  return (
    percent && `${percent}% of this statement's executions completed within this Ostra estimate.`
  );
}
