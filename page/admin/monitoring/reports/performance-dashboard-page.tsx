import type { ConnectionPage, OpenDocument } from "../../../main/documents/open-document";
import { openSql } from "../open-sql";
import { PerformanceDashboard } from "./performance-dashboard";

export function performanceDashboardPage(page: ConnectionPage): OpenDocument {
  return {
    render: () => (
      <PerformanceDashboard
        backend={page.connection.backend}
        remembered={page.remembered.performanceReports}
        onRemember={(reports) => {
          page.remembered.performanceReports = reports;
        }}
        openSql={(text, caption) => void openSql(page, text, caption)}
      />
    ),
  };
}
