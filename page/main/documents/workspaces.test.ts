import { expect, it } from "vitest";
import { createTreeEntryState, EntityType } from "../../app/entries/entity-types";
import type { ConnectionPage, DocumentTab } from "./open-document";
import { type OpenTabs, tabOf, workspacesOf } from "./workspaces";

const tab = (entry: object, workspaceId?: string) =>
  ({
    entry: { state: createTreeEntryState(), ...entry },
    document: {},
    workspaceId,
  }) as DocumentTab;
const text = tab({ id: "text", type: EntityType.StandaloneDocument });
const console = (sessionId: string, caption: string, dbConnectionId?: number, workspace?: string) =>
  tab(
    { id: sessionId, type: EntityType.ShellSession, details: { caption, dbConnectionId } },
    workspace,
  );
const diagram = (id: number, caption: string) =>
  tab({ id: "diagram", type: EntityType.SchemaDiagram, connection: { id, caption } });
const page = (pageId: string, id: number, ...tabs: DocumentTab[]) =>
  ({
    entry: { id: pageId, caption: pageId },
    connection: { details: { id } },
    tabs,
  }) as unknown as ConnectionPage;
const script = tab({ id: "script", type: EntityType.Script });

const describe = (open: Partial<OpenTabs>) =>
  workspacesOf({ pages: [], standalone: [], hasDebugger: false, ...open }).map(
    ({ caption, id, tabs }) => [id, caption, ...tabs.map(({ entry }) => entry.id)].join(" "),
  );

it.each<[string, Partial<OpenTabs>, string[]]>([
  ["nothing", {}, []],
  [
    "what has no connection",
    { standalone: [text, console("a", "Session 1")], hasDebugger: true },
    ["__workspace_general__ General text a", "__workspace_debugger__ Communication Debugger"],
  ],
  [
    "two pages of a connection: a console joins the one it came from, else the first",
    {
      pages: [page("p1", 7, script), page("p2", 7)],
      standalone: [console("a", "Session to Prod", 7, "connection:7:p1"), console("b", "", 7)],
    },
    ["connection:7:p1 p1 script a b", "connection:7:p2 p2"],
  ],
  [
    "connections without a page",
    {
      standalone: [
        diagram(7, "Prod"),
        console("a", "Session to X", 7),
        console("b", "Session to ", 8),
      ],
    },
    ["connection:7 Prod diagram a", "connection:8 Connection 8 b"],
  ],
])("groups %s", (_what, open, expected) => {
  expect(describe(open)).toEqual(["__workspace_home__ Home", ...expected]);
});

it("returns to the tab shown last while it is open, else to the page's own", () => {
  const other = tab({ id: "other", type: EntityType.Script });
  const session = console("a", "", 7);
  const own = { ...page("p", 7, script, other), active: script } as ConnectionPage;
  const workspace = workspacesOf({ pages: [own], standalone: [session], hasDebugger: false })[1];
  expect([session, text, undefined].map((latest) => tabOf(workspace, latest)?.entry.id)).toEqual([
    "a",
    "script",
    "script",
  ]);
});
