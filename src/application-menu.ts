/*
 * Turns a snapshot of command states, admin pages and recent files into a plain description of the
 * whole menu. Nothing here follows later changes: a new tick, label or recent file shows only
 * after another call. Clicks lead back through the callbacks of the same content object, for page
 * commands with nothing but the command id. The platform decides where the application's own items
 * go: into a first menu of their own on macOS, into Help elsewhere.
 */
import type { MenuItem } from "../windowing";
import { type AdminPage, appName } from "./configuration";
import type { DesktopCommandStates } from "./desktop-commands";

export interface ApplicationMenuContent {
  /**
   * Only "darwin" makes a difference; every other value gets the same layout.
   */
  platform: string;
  /**
   * A command may be missing here, for instance before the page has reported any. Its item then
   * appears with the fallback label and disabled.
   */
  commands: DesktopCommandStates;
  adminPages: readonly AdminPage[];
  /**
   * Shown as they come: order, length and duplicates are up to the caller.
   */
  recentFiles: readonly string[];
  hasCommunicationDebugger: boolean;
  /** Runs a command of the main page. */
  invoke(commandId: string): void;
  openRecentFile(path: string): void;
  /**
   * The step is signed: 0.1 for zooming in, -0.1 for zooming out.
   */
  zoomBy(step: number): void;
  /**
   * This one, `openShellLog` and `openHelp` are handed over as bare functions, so an
   * implementation must not rely on `this` being the content object.
   */
  resetZoom(): void;
  openShellLog(): void;
  openHelp(): void;
}

/**
 * The application menu. Most items stand for a command of the main page, which supplies label,
 * accelerator, tick and whether the item is enabled.
 */
export function createMenu(content: ApplicationMenuContent): MenuItem[] {
  const isMac = content.platform === "darwin";

  // The two sources rank differently: the page's label beats the fallback, but an accelerator
  // given here beats the page's. With no state for "view.find", the item reads "Find", keeps
  // CmdOrCtrl+F and is disabled.
  const command = (id: string, fallbackLabel: string, accelerator?: string): MenuItem => {
    const state = content.commands.get(id);
    return {
      id,
      label: state?.label ?? fallbackLabel,
      accelerator: accelerator ?? state?.accelerator,
      enabled: state?.enabled === true,
      // Looks up `invoke` at the time of the click and passes the id alone; the state read above
      // is not consulted again.
      click: () => content.invoke(id),
    };
  };
  // Takes the plain command item and adds the tick. Without a state, or with one that has no
  // `checked`, the box is present but empty.
  const ticked = (id: string, fallbackLabel: string, accelerator?: string): MenuItem => ({
    ...command(id, fallbackLabel, accelerator),
    type: "checkbox",
    checked: content.commands.get(id)?.checked === true,
  });

  // These three are built ahead because their place depends on the platform, and each must appear
  // in only one menu.
  const about = command("app.about", `About ${appName}`);
  const preferences = command("app.preferences", "Preferences...");
  const resetUiState = command("app.resetRememberedUiState", "Reset Remembered UI State...");

  const menus: MenuItem[] = [
    {
      label: "File",
      submenu: [
        command("desktop.newScriptTab", "New SQL Script"),
        command("desktop.newNotebookTab", "New Notebook"),
        separator,
        command("file.open", "Open..."),
        {
          label: "Open Recent",
          enabled:
            content.commands.get("file.open")?.enabled === true && content.recentFiles.length > 0,
          submenu: content.recentFiles.length
            ? content.recentFiles.map((path) => ({
                label: path,
                // Goes straight to the host with the path instead of through a page command, yet
                // the submenu as a whole is enabled only while "file.open" is.
                click: () => content.openRecentFile(path),
              }))
            : [{ label: "No Recent Files", enabled: false }],
        },
        separator,
        command("file.save", "Save"),
        command("file.saveAs", "Save As..."),
        separator,
        command("file.closeDocument", "Close Tab"),
        command("file.close", "Close Connection"),
      ],
    },
    {
      label: "Edit",
      submenu: [
        { role: "undo", label: "Undo" },
        { role: "redo", label: "Redo" },
        separator,
        { role: "cut", label: "Cut" },
        { role: "copy", label: "Copy" },
        { role: "paste", label: "Paste" },
        { role: "delete", label: "Delete" },
        { role: "selectAll", label: "Select All" },
        separator,
        command("view.find", "Find", "CmdOrCtrl+F"),
        separator,
        command("edit.reformat", "Format Code", "Shift+Alt+F"),
        separator,
        command("edit.previousCommand", "Previous Command", isMac ? "Cmd+Up" : undefined),
        command("edit.nextCommand", "Next Command", isMac ? "Cmd+Down" : undefined),
      ],
    },
    {
      label: "View",
      submenu: [
        command("view.toggleSidebar", "Toggle Sidebar", "CmdOrCtrl+B"),
        separator,
        ticked("view.showHiddenCharacters", "Show Hidden Characters"),
        ticked("view.softWrap", "Soft Wrap Lines", "Alt+Z"),
        ticked("view.showConnectionInfo", "Show Connection Info"),
        separator,
        {
          label: "Schemas",
          submenu: [ticked("view.schemas.showSystemSchemas", "Show System Schemas")],
        },
        separator,
        { label: "Zoom In", accelerator: "CmdOrCtrl+Plus", click: () => content.zoomBy(0.1) },
        { label: "Zoom Out", accelerator: "CmdOrCtrl+-", click: () => content.zoomBy(-0.1) },
        { label: "Actual Size", accelerator: "CmdOrCtrl+0", click: content.resetZoom },
        { role: "fullScreen", label: "Toggle Full Screen" },
        separator,
        {
          label: "Developer",
          submenu: [
            ...(content.hasCommunicationDebugger
              ? [ticked("dev.toggleDebugger", "Toggle Communication Debugger")]
              : []),
            { role: "devTools", label: "Toggle Developer Tools" },
            separator,
            { label: "Open ostrash.log File", click: content.openShellLog },
          ],
        },
      ],
    },
    {
      label: "Run",
      submenu: [
        command("run.execute", "Run", "CmdOrCtrl+Enter"),
        command("run.executeCurrent", "Run Current Statement", "Shift+CmdOrCtrl+Enter"),
        command("run.executeAsText", "Run (Results as Text)", "Alt+Enter"),
        command("run.stop", "Stop"),
        separator,
        command("run.explain", "Explain"),
        command("run.explainAnalyze", "Explain Analyze"),
        command("run.visualExplain", "Visual Explain"),
        command("run.visualExplainAnalyze", "Visual Explain Analyze"),
        separator,
        ticked("run.stopOnError", "Stop on Error"),
        ticked("run.autoCommit", "Auto-commit"),
      ],
    },
    {
      label: "Database",
      submenu: [
        ...content.adminPages.map((page) => command(page.desktopCommandId, page.label)),
        separator,
        command(
          "database.migrationAssistant.start",
          "Start Ostra Vantor Cloud Migration Assistant",
        ),
      ],
    },
    {
      label: "Window",
      submenu: [
        { role: "minimize", label: "Minimize" },
        // Ctrl+W closes the tab.
        { role: "close", label: "Close", accelerator: isMac ? undefined : "Alt+F4" },
      ],
    },
    {
      label: "Help",
      submenu: [
        ...(isMac ? [] : [preferences, resetUiState, about, separator]),
        { label: `${appName} Help`, click: content.openHelp },
      ],
    },
  ];
  // Elsewhere the list is complete already, with the application's items in Help and no Quit item.
  if (!isMac) return menus;
  const quit: MenuItem = { role: "quit", label: `Quit ${appName}` };
  // The application menu has to come first, since macOS shows the first menu under the
  // application's name.
  return [
    {
      label: appName,
      submenu: [about, separator, preferences, resetUiState, separator, quit],
    },
    ...menus,
  ];
}

/**
 * One object serves all separators, so whoever consumes the menu must not change it in place.
 * Being a constant below `createMenu`, it is ready only once the module has been evaluated, which
 * is early enough for calls from other modules.
 */
const separator: MenuItem = { type: "separator" };
