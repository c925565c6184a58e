import type { ReactNode } from "react";
import { Figure } from "../../../app/admin-pages/page-frame";
import { queryRecords } from "../../../messaging/shell/query-records";
import { cellText } from "../values";
import { type Backend, Reading, ReportNotice, type ReportProperties } from "./reading";
import { counted, formatted, ReportGrid, reportColumn, ViewSelector } from "./report-grid";

const views = {
  thread: { title: "Usage by Thread", label: "thread_id", detail: "user" },
  host: { title: "Usage by Host", label: "host", detail: undefined },
  user: { title: "Usage by User", label: "user", detail: undefined },
} as const;

type ViewId = keyof typeof views;
type Usage = Readonly<Record<string, unknown>>;

interface Memory {
  view: ViewId;
  total: string;
  bufferPool: Array<{ name: string; size: string }>;
  rows: Usage[];
}

async function readMemory(backend: Backend, view: ViewId): Promise<Memory> {
  const { detail, label } = views[view];
  const [[total], bufferPool, rows] = await Promise.all([
    queryRecords<{ total: unknown }>(
      backend,
      "select total_allocated as total from sys.memory_global_total",
    ),
    queryRecords<{ name: string; size: string }>(
      backend,
      "select event_name as name, current_alloc as size from sys.memory_global_by_current_bytes " +
        "where event_name like 'memory/korbe/buf_buf_pool%' order by event_name",
    ),
    queryRecords<Usage>(
      backend,
      `select ${label} as label, ${detail ?? "null"} as detail, current_count_used, ` +
        "current_allocated, current_avg_alloc, current_max_alloc, total_allocated " +
        `from sys.memory_by_${view}_by_current_bytes limit 20`,
    ),
  ]);
  // A user can have several threads, and a thread may have no name.
  const known = rows.map((row, index) => ({ ...row, id: index }));
  return { view, total: cellText(total?.total), bufferPool, rows: known };
}

/** Who holds the server's memory. */
export function MemoryReport(
  properties: ReportProperties & { viewId: string; onSelectView(id: string): void },
): ReactNode {
  const { backend, capabilities, onSelectView, refreshes, viewId } = properties;
  const view = viewId in views ? (viewId as ViewId) : "thread";
  const isMissing = capabilities && !(capabilities.performanceSchema && capabilities.memory);
  const titles = Object.fromEntries(Object.entries(views).map(([id, { title }]) => [id, title]));
  return (
    <div className="report wide">
      <Reading
        read={() => readMemory(backend, view)}
        of={[backend, refreshes, view]}
        problem={
          isMissing
            ? "Memory report requires the sys schema and Performance Schema memory views."
            : undefined
        }
        header={(memory) => (
          <>
            {memory && <Figure label="Total Allocated Memory" value={memory.total} />}
            {memory?.bufferPool.map(({ name, size }) => (
              <Figure key={name} label={name} value={size} />
            ))}
            <span className="expander" />
            <ViewSelector
              label="Memory view"
              views={titles}
              selected={view}
              onSelect={onSelectView}
            />
          </>
        )}
      >
        {(memory) =>
          memory.rows.length === 0 ? (
            <ReportNotice text="No memory usage rows found." />
          ) : (
            <ReportGrid
              tableData={memory.rows}
              columns={[
                reportColumn("label", views[memory.view].title, 130),
                { field: "detail", title: "Detail", minWidth: 130 },
                reportColumn("current_count_used", "Current Count", 110, counted),
                reportColumn("current_allocated", "Current Allocated", 130, formatted),
                reportColumn("current_avg_alloc", "Average Allocation", 140, formatted),
                reportColumn("current_max_alloc", "Maximum Allocation", 140, formatted),
                reportColumn("total_allocated", "Total Allocated", 130, formatted),
              ]}
            />
          )
        }
      </Reading>
    </div>
  );
}
