// Not from the index of the folder: that needs a page, and these rules are tested without one.
import { EntityType } from "../../app/entries/entity-types";
import type { ConnectionDetails } from "../../base";
import type { ConnectionPage, DocumentTab } from "./open-document";
import type {
  OpenDocumentEntry,
  SchemaDiagramEntry,
  ShellSessionEntry,
} from "./open-document-entry";

// These are there whatever is open; those of connections have ids of their own.
export const homeWorkspaceId = "__workspace_home__";
const generalWorkspaceId = "__workspace_general__";
export const debuggerWorkspaceId = "__workspace_debugger__";

/** Tabs that are shown together. The title bar lets the user choose one. */
export interface Workspace {
  readonly id: string;
  readonly kind: "home" | "general" | "debugger" | "connection";
  readonly caption: string;
  readonly tabs: readonly DocumentTab[];
  readonly page?: ConnectionPage;
  /** Of the connection that it belongs to. */
  readonly details?: ConnectionDetails;
}

/** All that is open in the window. */
export interface OpenTabs {
  readonly pages: readonly ConnectionPage[];
  /** Consoles, diagrams and texts, which need no page. */
  readonly standalone: readonly DocumentTab[];
  readonly hasDebugger: boolean;
}

/** Never kept: what is open tells it. */
export function workspacesOf({ hasDebugger, pages, standalone }: OpenTabs): Workspace[] {
  const fixed = (
    id: string,
    kind: Workspace["kind"],
    caption: string,
    tabs: DocumentTab[] = [],
  ) => ({
    id,
    kind,
    caption,
    tabs,
  });
  const general = standalone.filter(({ entry }) => !connectionOf(entry));
  const ofConnections: Array<Workspace & { tabs: DocumentTab[] }> = pages.map((page) => ({
    id: connectionWorkspaceId(page.connection.details.id, page.entry.id),
    kind: "connection",
    caption: page.entry.caption,
    tabs: [...page.tabs],
    page,
    details: page.connection.details,
  }));

  for (const tab of standalone) {
    const connection = connectionOf(tab.entry);
    if (!connection) continue;
    const { caption, details = tab.connection, id } = connection;
    const known =
      ofConnections.find((workspace) => workspace.id === tab.workspaceId) ??
      ofConnections.find((workspace) => workspace.id.startsWith(`connection:${id}:`)) ??
      ofConnections.find((workspace) => workspace.id === connectionWorkspaceId(id));
    if (known) known.tabs.push(tab);
    else {
      const workspace = fixed(connectionWorkspaceId(id), "connection", caption, [tab]);
      ofConnections.push({ ...workspace, details });
    }
  }
  for (const { tabs } of ofConnections) tabs.sort((one, other) => placeOf(one) - placeOf(other));

  return [
    fixed(homeWorkspaceId, "home", "Home"),
    ...(general.length > 0 ? [fixed(generalWorkspaceId, "general", "General", general)] : []),
    ...(hasDebugger ? [fixed(debuggerWorkspaceId, "debugger", "Communication Debugger")] : []),
    ...ofConnections,
  ];
}

const placeOf = ({ place = Number.MAX_SAFE_INTEGER }: DocumentTab) => place;

export function connectionWorkspaceId(connectionId: number, pageId?: string): string {
  return ["connection", connectionId, ...(pageId === undefined ? [] : [pageId])].join(":");
}

/** The connection that a console or diagram belongs to, whether a page of it is open or not. */
export function connectionOf(
  entry: OpenDocumentEntry,
): { id: number; caption: string; details?: ConnectionDetails } | undefined {
  if (entry.type === EntityType.SchemaDiagram) {
    const { connection } = entry as SchemaDiagramEntry;
    return connection && { id: connection.id, caption: connection.caption, details: connection };
  }
  if (entry.type !== EntityType.ShellSession) return undefined;
  const { caption, dbConnectionId: id } = (entry as ShellSessionEntry).details;
  if (id === undefined) return undefined;
  return { id, caption: caption?.replace(/^Session to /, "") || `Connection ${id}` };
}

/** The tab that a workspace shows: the one shown there last, while it is open. */
export function tabOf(
  { page, tabs }: Workspace,
  latest: DocumentTab | undefined,
): DocumentTab | undefined {
  if (latest && tabs.includes(latest)) return latest;
  return page?.active ?? tabs.at(-1);
}

/** The page of a connection that the user was in last. The latest stand first. */
export function latestPage(
  recent: readonly ConnectionPage[],
  connectionId: number,
  isService = false,
): ConnectionPage | undefined {
  return recent.find(
    (page) => page.connection.details.id === connectionId && page.isService === isService,
  );
}
