import { Component, type ReactNode } from "react";
import type { CellComponent, ColumnDefinition, RowComponent } from "../../../controls";
import { cellText } from "../values";
import { type Backend, Reading, ReportNotice, type ReportProperties } from "./reading";
import { counted, ReportGrid, reportColumn, ViewSelector } from "./report-grid";
import {
  readWaits,
  shareTexts,
  type WaitRow,
  type Waits,
  type WaitViewId,
  waitViews,
  withEvents,
  withMessage,
} from "./wait-rows";

const titles = Object.fromEntries(Object.entries(waitViews).map(([id, { title }]) => [id, title]));

/** What the server waits for, and how long. */
export function WaitsReport(
  properties: ReportProperties & { viewId: string; onSelectView(id: string): void },
): ReactNode {
  const { backend, capabilities, onSelectView, refreshes, viewId } = properties;
  const view = viewId in waitViews ? (viewId as WaitViewId) : "classes";
  const isMissing = capabilities && !(capabilities.performanceSchema && capabilities.waits);
  return (
    <div className="report wide">
      <Reading
        read={() => readWaits(backend, view)}
        of={[backend, refreshes, view]}
        problem={
          isMissing
            ? "Waits report requires the sys schema and Performance Schema wait views."
            : undefined
        }
        header={(waits) => (
          <>
            {waits && <ClassShares classes={waits.classes} />}
            <span className="expander" />
            <ViewSelector
              label="Wait view"
              views={titles}
              selected={view}
              onSelect={onSelectView}
            />
          </>
        )}
      >
        {(waits) =>
          waits.rows.length === 0 ? (
            <ReportNotice text="No timed wait data found. Relevant Performance Schema instrumentation may be disabled." />
          ) : (
            <WaitGrid key={waits.view} backend={backend} waits={waits} />
          )
        }
      </Reading>
    </div>
  );
}

function ClassShares({ classes }: { classes: readonly WaitRow[] }): ReactNode {
  const shares = shareTexts(classes);
  return (
    <dl className="figureGroup waitClasses">
      <dt data-tooltip="Since Performance Schema reset">Share of total wait latency by class*</dt>
      {classes.map(({ avg_text, id, label, max_text, min_text }, index) => (
        <dd key={id}>
          <span data-tooltip={label}>{label}</span>
          <b>{shares[index]}</b>
          <small>Avg {cellText(avg_text)}</small>
          <small>Min {cellText(min_text)}</small>
          <small>Max {cellText(max_text)}</small>
        </dd>
      ))}
    </dl>
  );
}

const label = (cell: CellComponent) => {
  const { isMessage } = cell.getData() as WaitRow;
  cell.getElement().classList.toggle("waitMessage", isMessage === true);
  return isMessage ? cell.getValue() : cellText(cell.getValue());
};

/** Sorted by the number, shown as the server writes it. */
const latency = (name: "total" | "avg" | "min" | "max", title: string): ColumnDefinition =>
  reportColumn(`${name}_latency`, title, 125, {
    ...counted,
    formatter: (cell: CellComponent) => cellText((cell.getData() as WaitRow)[`${name}_text`]),
  });

interface WaitGridProperties {
  backend: Backend;
  waits: Waits;
}

/** Reads the events of a host or user when their row is opened for the first time. */
class WaitGrid extends Component<WaitGridProperties, { rows: readonly WaitRow[] }> {
  override state = { rows: this.props.waits.rows };

  private isUnmounted = false;

  override componentDidUpdate({ waits }: WaitGridProperties): void {
    if (waits !== this.props.waits) this.setState({ rows: this.props.waits.rows });
  }

  override componentWillUnmount(): void {
    this.isUnmounted = true;
  }

  override render(): ReactNode {
    const { view } = this.props.waits;
    const isGrouped = "isGrouped" in waitViews[view];
    return (
      <ReportGrid
        tableData={this.state.rows as WaitRow[]}
        columns={[
          reportColumn("label", waitViews[view].caption, 240, { formatter: label, widthGrow: 3 }),
          reportColumn("total", "Occurrences", 110, counted),
          latency("total", "Total Latency"),
          latency("avg", "Average Latency"),
          ...(view === "classes" ? [latency("min", "Minimum Latency")] : []),
          latency("max", "Maximum Latency"),
        ]}
        options={isGrouped ? { treeColumn: "label", childKey: "children" } : undefined}
        isRowExpanded={(row) => (row.getData() as WaitRow).isOpen === true}
        onRowExpanded={this.open}
        onRowCollapsed={(row) => this.change((row.getData() as WaitRow).id, { isOpen: false })}
      />
    );
  }

  private readonly open = async (component: RowComponent, level: number): Promise<void> => {
    if (level > 0) return;
    const { backend, waits } = this.props;
    const row = component.getData() as WaitRow;
    if (row.isAsked) {
      this.change(row.id, { isOpen: true });
      return;
    }
    const opened = { isAsked: true, isOpen: true };
    this.change(row.id, { ...opened, children: withMessage(row, "Loading...").children });
    const { children } = await withEvents(backend, waits.view, row);
    if (!this.isUnmounted && waits === this.props.waits) this.change(row.id, { children });
  };

  private change(id: string, part: Partial<WaitRow>): void {
    this.setState(({ rows }) => ({
      rows: rows.map((row) => (row.id === id ? { ...row, ...part } : row)),
    }));
  }
}
