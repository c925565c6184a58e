import { names } from "../names";
import { createDialogs } from "./dialogs";
import { createFileDialogs, type FileDialogRequest } from "./file-dialog";
import { guardPage } from "./guards";
import { runMenuKeys } from "./keys";
import { createMenus, type DrawnItem } from "./menus";
import { createStage } from "./stage";
import { pageStyles } from "./styles";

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

export interface SurfaceSettings {
  mac: boolean;
  /** Whether tests can look into menus and dialogs. */
  open: boolean;
  background: string;
}

/** Opens the surface in a page of the app, for the host to find. */
export function openSurface(settings: SurfaceSettings): void {
  if (self !== top || !location.protocol.startsWith("http")) return;
  const page = globalThis as unknown as Record<string, unknown>;
  const tell = page[names.surfaceBinding] as (message: string) => void;
  const start = (): void => {
    page[names.surface] = createSurface(settings, (message) => tell(JSON.stringify(message)));
  };
  // A new document is empty for a moment. Its own scripts cannot run before it has an element.
  if (document.documentElement) start();
  else
    new MutationObserver((_, observer) => {
      if (!document.documentElement) return;
      observer.disconnect();
      start();
    }).observe(document, { childList: true });
}

function createSurface(settings: SurfaceSettings, tell: (message: SurfaceMessage) => void) {
  let revision = 0;
  let title = { text: "", lock: false };
  const stage = createStage(settings.open);
  const menus = createMenus(stage, settings.mac, {
    chosen(path, popup) {
      if (popup === undefined) tell({ type: "menu", revision, path });
      else tell({ type: "popupChosen", popup, path });
    },
    closed: (popup) => tell({ type: "popupClosed", popup }),
  });
  const dialogs = createDialogs(stage);
  const files = createFileDialogs(dialogs, (dialog, request) =>
    tell({ type: "fileDialog", dialog, request }),
  );
  const droppedFile = guardPage(tell);
  runMenuKeys(menus, settings.mac);

  document.documentElement.style.setProperty("--window-background", settings.background);
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(pageStyles);
  document.adoptedStyleSheets.push(sheet);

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

  const own = isLight(settings.background) ? "light" : "dark";
  // The scheme decides on fields and scroll bars; a page with themes names it on its body.
  const followScheme = (): void => {
    const scheme = document.body ? getComputedStyle(document.body).colorScheme : "normal";
    stage.setScheme(scheme === "normal" ? own : scheme);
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

function isLight(background: string): boolean {
  const channels = background.match(/[0-9a-f]{2}/gi) ?? [];
  return channels.reduce((sum, channel) => sum + Number.parseInt(channel, 16), 0) > 382;
}
