import { Component, createRef, type ReactNode } from "react";
import { pill } from "../../../app/admin-pages/page-frame";
import type { CellComponent } from "../../../controls";
import { Reading, ReportNotice, type ReportProperties } from "./reading";
import { counted, formatted, ReportGrid, reportColumn, ViewSelector } from "./report-grid";
import { SlowQueryDetails } from "./slow-query-details";
import {
  limits,
  orders,
  readSlowQueries,
  type SlowQuery,
  type SlowQueryChoice,
  timeRanges,
} from "./slow-query-list";

interface SlowQueriesProperties extends ReportProperties {
  detailGroupId: string;
  onSelectDetailGroup(id: string): void;
  openSql(text: string, caption: string): void;
}

interface SlowQueriesState extends SlowQueryChoice {
  selected?: SlowQuery;
}

const limitCaptions = Object.fromEntries(limits.map((limit) => [limit, `Top ${limit} Queries`]));

const fullScan = (cell: CellComponent) =>
  ["", "-", "0", "null"].includes(String(cell.getValue())) ? "" : pill("FULL SCAN", "warning");

const columns = [
  reportColumn("query", "Statement", 220, { widthGrow: 3 }),
  reportColumn("db", "Schema", 110),
  reportColumn("exec_count", "Executions", 100, counted),
  reportColumn("total_latency", "Total Latency", 120, formatted),
  reportColumn("avg_latency", "Avg Latency", 110, formatted),
  reportColumn("max_latency", "Max Latency", 110, formatted),
  reportColumn("rows_sent", "Rows Sent", 100, counted),
  reportColumn("rows_examined", "Rows Examined", 120, counted),
  reportColumn("tmp_tables", "Temp Tables", 110, counted),
  reportColumn("full_scan", "Full Scan", 112, { formatter: fullScan }),
];

/** Which kinds of statements take the server's time. */
export class SlowQueriesReport extends Component<SlowQueriesProperties, SlowQueriesState> {
  override state: SlowQueriesState = { order: "avg_latency", limit: 20, timeRange: "none" };

  private readonly listRef = createRef<HTMLDivElement>();

  override render(): ReactNode {
    const { backend, capabilities, refreshes } = this.props;
    const { limit, order, timeRange } = this.state;
    const isMissing = capabilities && !(capabilities.performanceSchema && capabilities.slowQueries);
    return (
      <div className="report wide">
        <Reading
          read={() => readSlowQueries(backend, { limit, order, timeRange })}
          of={[backend, refreshes, limit, order, timeRange]}
          problem={
            isMissing
              ? "Slow Queries requires the sys schema and statement Performance Schema tables."
              : undefined
          }
          header={() => (
            <>
              <ViewSelector
                label="Number of queries"
                views={limitCaptions}
                selected={String(limit)}
                onSelect={(id) => this.setState({ limit: Number(id) })}
              />
              <ViewSelector
                label="Order"
                views={orders}
                selected={order}
                onSelect={(id) => this.setState({ order: id as SlowQueryChoice["order"] })}
              />
              <span className="expander" />
              <ViewSelector
                label="Time range"
                views={timeRanges}
                selected={timeRange}
                onSelect={(id) => this.setState({ timeRange: id as SlowQueryChoice["timeRange"] })}
              />
            </>
          )}
        >
          {(queries) =>
            queries.length === 0 ? (
              <ReportNotice text="No statement analysis rows found." />
            ) : (
              this.renderQueries(queries)
            )
          }
        </Reading>
      </div>
    );
  }

  private renderQueries(queries: SlowQuery[]): ReactNode {
    const { backend, detailGroupId, onSelectDetailGroup, openSql } = this.props;
    // A list that was read anew begins at its first row.
    const selected = queries.find((query) => query === this.state.selected) ?? queries[0];
    return (
      <>
        <div ref={this.listRef} className="slowQueryList">
          <ReportGrid
            tableData={queries}
            columns={columns}
            selectedRows={[String(selected.id)]}
            onRowSelected={(row) => this.setState({ selected: row.getData() as SlowQuery })}
            options={{ rowHeight: 20 }}
          />
        </div>
        <SlowQueryDetails
          backend={backend}
          query={selected}
          groupId={detailGroupId}
          listRef={this.listRef}
          onSelectGroup={onSelectDetailGroup}
          openSql={openSql}
        />
      </>
    );
  }
}
