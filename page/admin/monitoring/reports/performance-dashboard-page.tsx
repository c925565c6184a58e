import type { ConnectionPage, OpenDocument } from "../../../main/documents/open-document";
import { signedInBackend } from "../../signed-in-backend";
import { openSql } from "../open-sql";
import { PerformanceDashboard } from "./performance-dashboard";

export function performanceDashboardPage(page: ConnectionPage): OpenDocument {
  const backend = signedInBackend(page);
  return {
    render: () => (
      <PerformanceDashboard
        backend={backend}
        remembered={page.remembered.performanceReports}
        onRemember={(reports) => {
          page.remembered.performanceReports = reports;
        }}
        openSql={(text, caption) => void openSql(page, text, caption)}
      />
    ),
  };
}
