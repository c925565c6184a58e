import rows from "../../../frontend/src/data-models/admin-pages.json";
import type { ConnectionDetails } from "../../base";
import { Assets } from "../../controls";

export interface AdminPageRow {
  pageType: string;
  desktopCommandId: string;
  label: string;
  /** The command of the page's tree entry, and its title. */
  command: string;
  commandTitle: string;
  /** What the server must offer: "vantor" is the analytics engine. */
  requires?: string;
}

/** The administration pages of a connection, in their order. The host reads the same file. */
export const AdminPageTable: readonly AdminPageRow[] = rows;

export function isAdminPageOffered({ requires }: AdminPageRow, connection: ConnectionDetails) {
  return !requires || (requires === "vantor" && connection.vantorAvailable === true);
}

/** By page type; others show `Assets.file.defaultIcon`. */
export const adminPageIcons: ReadonlyMap<string, string> = new Map([
  ["serverStatus", Assets.documents.adminServerStatusIcon],
  ["clientConnections", Assets.documents.clientConnectionsIcon],
  ["userAccounts", Assets.nimbra.profileIcon],
  ["performanceDashboard", Assets.documents.adminPerformanceDashboardIcon],
  ["ravelinBackup", Assets.documents.adminBackupIcon],
  ["tarnpoolNavigator", Assets.tarnpool.navigatorIcon],
]);
