import { Component, type ReactNode } from "react";
import { AdministrationPageBody } from "../../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
} from "../../../app/admin-pages/page-frame";
import { Assets, Dropdown, DropdownItem, IconButton, IconGlyph } from "../../../controls";
import type { PerformanceReportCapabilities, ShellInterfaceSqlEditor } from "../../../messaging";
import { StatementHistogramReport } from "./histogram-report";
import { MemoryReport } from "./memory-report";
import { QelStatus, readQel } from "./qel-status";
import type { Backend, ReportProperties } from "./reading";
import { SlowQueriesReport } from "./slow-queries-report";
import { TableSizesReport } from "./table-sizes-report";
import { WaitsReport } from "./waits-report";
import "./reports.css";

declare module "../../../main/documents/open-document" {
  interface RememberedViews {
    performanceReports?: RememberedReports;
  }
}

/** Which report the user has chosen, and the view within each. */
export interface RememberedReports {
  report: string;
  memoryView: string;
  waitView: string;
  slowQueryGroup: string;
}

export interface PerformanceDashboardProperties {
  backend: Backend & Pick<ShellInterfaceSqlEditor, "getPerformanceReportCapabilities">;
  remembered?: RememberedReports;
  onRemember(reports: RememberedReports): void;
  openSql(text: string, caption: string): void;
}

interface PerformanceDashboardState {
  chosen: RememberedReports;
  capabilities?: PerformanceReportCapabilities;
  /** Whether the server runs stored programs in other languages; until it has told, unknown. */
  hasQel?: boolean;
  refreshes: number;
}

interface Report {
  title: string;
  summary: string;
  render(page: PerformanceDashboard, properties: ReportProperties): ReactNode;
}

const reports: Readonly<Record<string, Report>> = {
  statementHistogram: {
    title: "Statement Histogram",
    summary: "Distribution of all statement execution times.",
    render: (_page, properties) => <StatementHistogramReport {...properties} />,
  },
  slowQueries: {
    title: "Slow Queries",
    summary: "Inspect history of slow statements.",
    render: (page, properties) => (
      <SlowQueriesReport
        {...properties}
        detailGroupId={page.state.chosen.slowQueryGroup}
        onSelectDetailGroup={(slowQueryGroup) => page.choose({ slowQueryGroup })}
        openSql={page.props.openSql}
      />
    ),
  },
  tableSizes: {
    title: "Table Sizes",
    summary: "Data and index storage grouped by schema.",
    render: (_page, properties) => <TableSizesReport {...properties} />,
  },
  qelStatus: {
    title: "Qel Status",
    summary: "Qel heap usage and runtime state.",
    render: (_page, { backend }) => <QelStatus backend={backend} />,
  },
  memory: {
    title: "Memory",
    summary: "Current memory usage from sys schema views.",
    render: (page, properties) => (
      <MemoryReport
        {...properties}
        viewId={page.state.chosen.memoryView}
        onSelectView={(memoryView) => page.choose({ memoryView })}
      />
    ),
  },
  waits: {
    title: "Waits",
    summary: "Cumulative wait latency by class, event, host, or user.",
    render: (page, properties) => (
      <WaitsReport
        {...properties}
        viewId={page.state.chosen.waitView}
        onSelectView={(waitView) => page.choose({ waitView })}
      />
    ),
  },
};

const ReportName = ({ summary, title }: Report): ReactNode => (
  <span className="reportName">
    <span>{title}</span>
    <small>{summary}</small>
  </span>
);

const first: RememberedReports = {
  report: "statementHistogram",
  memoryView: "thread",
  waitView: "classes",
  slowQueryGroup: "activity",
};

/** The reports on a server's work, one at a time. */
export class PerformanceDashboard extends Component<
  PerformanceDashboardProperties,
  PerformanceDashboardState
> {
  override state: PerformanceDashboardState = {
    chosen: this.props.remembered ?? first,
    refreshes: 0,
  };

  private isUnmounted = false;

  override componentDidMount(): void {
    void this.readCapabilities();
  }

  override componentWillUnmount(): void {
    this.isUnmounted = true;
  }

  override render(): ReactNode {
    const { backend } = this.props;
    const { capabilities, chosen, hasQel, refreshes } = this.state;
    const offered = Object.entries(reports).filter(([id]) => id !== "qelStatus" || hasQel);
    const isOffered = chosen.report !== "qelStatus" || hasQel !== false;
    const id = isOffered && chosen.report in reports ? chosen.report : first.report;
    return (
      <AdministrationPageFrame>
        <AdministrationPageHeading
          icon={Assets.documents.adminPerformanceDashboardIcon}
          heading="Performance Reports"
          headerContent={
            <Dropdown
              aria-label="Performance report"
              className="reportSelector"
              selection={id}
              selectedContent={<ReportName {...reports[id]} />}
              onSelect={(final, [report]) => final && report && this.choose({ report })}
            >
              {offered.map(([key, report]) => (
                <DropdownItem key={key} id={key} className="reportEntry" caption={report.title}>
                  <ReportName {...report} />
                </DropdownItem>
              ))}
            </Dropdown>
          }
          actions={
            id !== "qelStatus" && (
              <IconButton icon={IconGlyph.Refresh} tooltip="Refresh" onClick={this.refresh} />
            )
          }
        />
        <AdministrationPageBody>
          {reports[id].render(this, { backend, capabilities, refreshes })}
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }

  choose(part: Partial<RememberedReports>): void {
    const chosen = { ...this.state.chosen, ...part };
    this.setState({ chosen });
    this.props.onRemember(chosen);
  }

  private readonly refresh = (): void =>
    this.setState(({ refreshes }) => ({ refreshes: refreshes + 1 }));

  private async readCapabilities(): Promise<void> {
    const { backend } = this.props;
    const [capabilities, hasQel] = await Promise.all([
      backend.getPerformanceReportCapabilities(),
      readQel(backend).then(
        (qel) => qel !== undefined,
        () => undefined,
      ),
    ]);
    if (!this.isUnmounted) this.setState({ capabilities, hasQel });
  }
}
