import type { createDialogs } from "./dialogs";
import type { createDraw } from "./draw";
import type { createFileDialogs, FileDialogRequest } from "./file-dialog";
import type { createFileList } from "./file-list";
import type { guardPage } from "./guards";
import type { isPressed, runMenuKeys } from "./keys";
import type { createMenus, DrawnItem } from "./menus";
import type { createStage } from "./stage";

/** What the shell can do in a page. */
export type Surface = ReturnType<typeof createSurface>;

/** What the shell's scripts in a page tell the host. */
export type SurfaceMessage =
  | { type: "ready"; dark: boolean }
  | { type: "appearance"; dark: boolean }
  | { type: "openOutside"; url: string }
  | { type: "fileDropped" }
  | { type: "editMenu"; x: number; y: number; editable: boolean }
  | { type: "menu"; revision: number; path: number[] }
  | { type: "popupChosen"; popup: number; path: number[] }
  | { type: "popupClosed"; popup: number }
  | { type: "boxAnswered"; dialog: number; button: number }
  | { type: "fileDialog"; dialog: number; request: FileDialogRequest };

export interface SurfaceParts {
  createDraw: typeof createDraw;
  createStage: typeof createStage;
  createMenus: typeof createMenus;
  createDialogs: typeof createDialogs;
  createFileDialogs: typeof createFileDialogs;
  createFileList: typeof createFileList;
  guardPage: typeof guardPage;
  runMenuKeys: typeof runMenuKeys;
  isPressed: typeof isPressed;
}

export interface SurfaceSettings {
  mac: boolean;
  open: boolean;
  background: string;
  /** The one that goes with the background. */
  scheme: "light" | "dark";
  styles: string;
  pageStyles: string;
  barHeight: number;
  iconPaths: Record<string, string>;
}

/** Puts the parts together; they reach each other only through what is handed over here. */
export function createSurface(
  settings: SurfaceSettings,
  parts: SurfaceParts,
  tell: (message: SurfaceMessage) => void,
) {
  let revision = 0;
  let title = { text: "", lock: false };
  const draw = parts.createDraw(settings.iconPaths);
  const stage = parts.createStage(draw, settings);
  const menus = parts.createMenus(stage, draw, settings, {
    chosen(path, popup) {
      if (popup === undefined) tell({ type: "menu", revision, path });
      else tell({ type: "popupChosen", popup, path });
    },
    closed: (popup) => tell({ type: "popupClosed", popup }),
  });
  const dialogs = parts.createDialogs(stage, draw);
  const files = parts.createFileDialogs(draw, dialogs, parts.createFileList, (dialog, request) =>
    tell({ type: "fileDialog", dialog, request }),
  );
  const droppedFile = parts.guardPage(tell);
  parts.runMenuKeys(parts.isPressed, menus, settings.mac);

  document.documentElement.style.setProperty("--window-background", settings.background);
  const pageStyles = new CSSStyleSheet();
  pageStyles.replaceSync(settings.pageStyles);
  document.adoptedStyleSheets.push(pageStyles);

  const keepTitle = (): void => {
    const { text, lock } = title;
    if (text && (lock ? document.title !== text : !document.title)) document.title = text;
  };
  const watchTitle = (): void => {
    keepTitle();
    const changes = { childList: true, subtree: true, characterData: true };
    new MutationObserver(keepTitle).observe(document.head, changes);
  };
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", watchTitle);
  else watchTitle();

  // The scheme decides on fields and scroll bars; a page with themes names it on its body.
  const followScheme = (): void => {
    const scheme = document.body ? getComputedStyle(document.body).colorScheme : "normal";
    stage.setScheme(scheme === "normal" ? settings.scheme : scheme);
  };
  followScheme();
  const watchScheme = (): void => {
    followScheme();
    if (document.body)
      new MutationObserver(followScheme).observe(document.body, { attributes: true });
  };
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", watchScheme);
  else watchScheme();

  const appearance = matchMedia("(prefers-color-scheme: dark)");
  appearance.addEventListener("change", () =>
    tell({ type: "appearance", dark: appearance.matches }),
  );
  tell({ type: "ready", dark: appearance.matches });

  return {
    ...menus,
    ...files,
    droppedFile,
    setMenu(number: number, items: DrawnItem[]): void {
      revision = number;
      menus.setItems(items);
    },
    openBox: (box: Parameters<typeof dialogs.openBox>[0]) =>
      dialogs.openBox(box, (button) => tell({ type: "boxAnswered", dialog: box.id, button })),
    /** Names the window until the page does; a locked name stays whatever the page does. */
    setTitle(text: string, lock: boolean): void {
      // As the page will give it back; any other would be set again for ever.
      title = { text: text.trim().replace(/\s+/g, " "), lock };
      if (document.readyState !== "loading") keepTitle();
    },
  };
}
