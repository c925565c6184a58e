/** The pages with which a server is watched and managed. */

import { EntityType } from "../app/entries/entity-types";
import type { DocumentPlace, OpenDocument } from "../main/documents/open-document";
import type { Feature } from "../main/feature";

/** A page that keeps nothing beyond its tab. */
function adminPage(pageType: string, open: (place: DocumentPlace) => Promise<OpenDocument>) {
  return { type: EntityType.AdminPage, pageType, open };
}

export const admin: Feature = {
  documents: [
    adminPage("serverStatus", async ({ page }) => {
      const { serverStatusPage } = await import("./monitoring/status/server-status-page");
      return serverStatusPage(page);
    }),
    adminPage("clientConnections", async ({ page }) => {
      const { clientConnectionsPage } = await import(
        "./monitoring/connections/client-connections-page"
      );
      return clientConnectionsPage(page);
    }),
    adminPage("userAccounts", async ({ page }) => {
      const { userAccountsPage } = await import("./accounts/user-accounts-page");
      return userAccountsPage(page);
    }),
    adminPage("performanceDashboard", async ({ page }) => {
      const { performanceDashboardPage } = await import(
        "./monitoring/reports/performance-dashboard-page"
      );
      return performanceDashboardPage(page);
    }),
    adminPage("ravelinBackup", async (place) => {
      const { ravelinBackupPage } = await import("./backup/ravelin-backup-page");
      return ravelinBackupPage(place);
    }),
  ],
};
