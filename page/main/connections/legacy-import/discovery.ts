import type {
  LegacyConnections,
  LegacyDiscovery,
  LegacyImportIssue,
  LegacyProjectOptions,
} from "../../../../protocol/legacy-records";
import { countNoun } from "../../../app/connections/connection-endpoints";

/** Each kind of older tool has a page in the wizard. */
export type ActionPage = "davenloft" | "vscode" | "projects";

/** What the user chooses for projects. */
export interface ProjectSelections {
  deleteProjectSources: boolean;
  copyProjectSshKeys: boolean;
  deleteProjectSshKeys: boolean;
}

/** The kinds with something to import, or something that wants attention, in their order. */
export function pendingPages({ davenloft, projects, vscode }: LegacyDiscovery): ActionPage[] {
  const pages: ActionPage[] = [];
  if (hasWork(davenloft)) pages.push("davenloft");
  if (hasWork(vscode)) pages.push("vscode");
  const hasProjects =
    projects && (pendingSources(projects).length > 0 || projects.issues.length > 0);
  if (hasProjects) pages.push("projects");
  return pages;
}

const hasWork = (connections: LegacyConnections | undefined) =>
  connections !== undefined && (connections.connectionsPending || connections.issues.length > 0);

const pendingSources = ({ sources }: NonNullable<LegacyDiscovery["projects"]>) =>
  sources.filter(({ copyPending, issueCount }) => copyPending || issueCount > 0);

export const sumOf = <Item>(items: readonly Item[], count: (item: Item) => number): number =>
  items.reduce((sum, item) => sum + count(item), 0);

/** What the notice tells of each kind: its name and how much there is. */
export function noticeLines(discovery: LegacyDiscovery): [term: string, line: string][] {
  const { davenloft, projects, vscode } = discovery;
  const connectionCount = (found: LegacyConnections) =>
    found.connectionsPending && countNoun(found.connectionCount, "connection");
  const attention = (count: number) => count > 0 && `${countNoun(count, "item")} needs attention`;
  const lines: [string, (string | false)[]][] = [];
  if (davenloft) {
    const parts = [connectionCount(davenloft), attention(davenloft.issues.length)];
    lines.push(["Ostra Davenloft 8", parts]);
  }
  if (vscode) {
    const count = connectionCount(vscode);
    const place = countNoun(vscode.profileCount, "profile");
    const parts = [count && `${count} in ${place}`, attention(vscode.issues.length)];
    lines.push(["Ostra Shell for VS Code", parts]);
  }
  if (projects) {
    const count = sumOf(projects.sources, ({ projectCount }) => projectCount);
    const issues = sumOf(projects.sources, ({ issueCount }) => issueCount);
    lines.push([
      "Migration Assistant",
      [count > 0 && countNoun(count, "project"), attention(issues)],
    ]);
  }
  return lines
    .map(([term, parts]): [string, string] => [term, parts.filter(Boolean).join(" · ")])
    .filter(([, line]) => line);
}

/** What the import of a page will do. A page without a line does nothing. */
export function summaryLines(
  page: ActionPage,
  discovery: LegacyDiscovery,
  selections: ProjectSelections,
): string[] {
  return page === "projects"
    ? projectLines(discovery.projects, selections)
    : connectionLines(page, discovery);
}

function connectionLines(page: "davenloft" | "vscode", discovery: LegacyDiscovery): string[] {
  const found = discovery[page];
  if (!found) return [];
  const tool = page === "davenloft" ? "Ostra Davenloft 8" : "Ostra Shell for VS Code";
  const { connectionCount, connectionsPending, issues } = found;
  if (!connectionsPending) return retryLine(issues, `${tool} configuration`);
  const lines = [`Import ${countNoun(connectionCount, `${tool} connection definition`)}`];
  const logFileCount = page === "vscode" ? discovery.vscode!.logFileCount : 0;
  if (logFileCount > 0) {
    lines.push(`Delete ${countNoun(logFileCount, "old VS Code extension log file")}`);
  }
  return lines;
}

function projectLines(
  found: LegacyDiscovery["projects"],
  { copyProjectSshKeys, deleteProjectSources, deleteProjectSshKeys }: ProjectSelections,
): string[] {
  if (!found) return [];
  const { issues, sources, sshKeyCount } = found;
  const count = sumOf(sources, ({ projectCount }) => projectCount);
  const copyPending = sources.some((source) => source.copyPending);
  const lines: string[] = [];
  if (copyPending && count > 0)
    lines.push(`Import ${countNoun(count, "Migration Assistant project")}`);
  if (deleteProjectSources && count > 0) {
    lines.push("Delete original Migration Assistant project files");
  }
  if (copyProjectSshKeys && sshKeyCount > 0) {
    if (copyPending)
      lines.push(`Copy ${countNoun(sshKeyCount, "SSH key")} for jump host instances`);
    if (deleteProjectSshKeys) lines.push("Delete original SSH keys after copying");
  }
  return lines.length > 0 ? lines : retryLine(issues, "Migration Assistant project");
}

const retryLine = (issues: readonly LegacyImportIssue[], what: string) =>
  issues.length > 0 ? [`Retry the ${what} import`] : [];

/** The projects to import, and what becomes of their originals. */
export function projectOptions(
  found: NonNullable<LegacyDiscovery["projects"]>,
  { copyProjectSshKeys, deleteProjectSources, deleteProjectSshKeys }: ProjectSelections,
): LegacyProjectOptions {
  const pending = pendingSources(found);
  return {
    sourceIds: (pending.length > 0 ? pending : found.sources).map(({ id }) => id),
    deleteSources: deleteProjectSources,
    copySshKeys: copyProjectSshKeys,
    deleteSshKeys: copyProjectSshKeys && deleteProjectSshKeys,
  };
}
