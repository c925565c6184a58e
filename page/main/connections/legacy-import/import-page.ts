import type { LegacyDiscovery, LegacyImportReport } from "../../../../protocol/legacy-records";
import { ShellInterface, webSession } from "../../../messaging";
import { type ActionPage, type ProjectSelections, projectOptions } from "./discovery";

/** Has the backend import what a page of the wizard stands for. */
export async function importPage(
  page: ActionPage,
  { davenloft, projects, vscode }: LegacyDiscovery,
  selections: ProjectSelections,
): Promise<LegacyImportReport[]> {
  const { legacy } = ShellInterface;
  const profileId = webSession.currentProfileId;
  if (page === "davenloft" && davenloft) {
    return [await legacy.importDiscoveredDavenloftConnections(profileId)];
  }
  if (page === "vscode" && vscode) return legacy.importVsCode(profileId);
  if (page === "projects" && projects) {
    return legacy.importMigrationAssistantProjects(projectOptions(projects, selections));
  }
  return [];
}

export const isFailed = ({ cleanup, failed }: LegacyImportReport): boolean =>
  failed.length > 0 || Boolean(cleanup?.failed.length);

/** Whether a report is about connections, and there may be new ones now. */
export const hasNewConnections = ({ failed, imported, merged, phase }: LegacyImportReport) =>
  (phase === "davenloftConnections" || phase === "vscodeConnections") &&
  (failed.length === 0 || imported + merged > 0);
