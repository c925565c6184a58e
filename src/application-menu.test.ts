/*
 * Builds the Linux menu without any command states but with the real list of admin pages, then
 * gathers the ids of the whole tree. Those that the main page's command list lacks must be exactly
 * the ones of the window itself.
 */
import { join } from "node:path";
import { expect, it } from "vitest";
import { workplaceCommands } from "../page/main/documents/commands/workplace-commands";
import type { MenuItem } from "../windowing";
import { createMenu } from "./application-menu";
import { readAdminPages } from "./configuration";

/** Commands of the window itself, not of what is open in it. */
const ofWindow = [
  "view.toggleSidebar",
  "dev.toggleDebugger",
  "app.preferences",
  "app.resetRememberedUiState",
  "app.about",
];

const nothing = () => {};

it("has an entry for nothing but what the page can do", () => {
  const pages = join(import.meta.dirname, "../frontend/src/data-models/admin-pages.json");
  const menus = createMenu({
    platform: "linux",
    commands: new Map(),
    adminPages: readAdminPages(pages),
    recentFiles: [],
    hasCommunicationDebugger: true,
    ...{ invoke: nothing, openRecentFile: nothing, openShellLog: nothing, openHelp: nothing },
    ...{ zoomBy: nothing, resetZoom: nothing },
  });
  // Separators, roles and plain headings carry no id and add nothing themselves, though a
  // heading's children still count.
  const idsOf = ({ id, submenu = [] }: MenuItem): string[] => [
    ...(id ? [id] : []),
    ...submenu.flatMap(idsOf),
  ];
  const known = new Set(workplaceCommands([], {} as never).map(({ id }) => id));
  // The comparison includes the order, so `ofWindow` has to follow the menu from top to bottom.
  expect(menus.flatMap(idsOf).filter((id) => !known.has(id))).toEqual(ofWindow);
});
