import { menuChoice } from "../../protocol/native-menus";
import { names } from "../names";
import { Dialogs, type DrawnBox } from "./dialogs";
import {
  type DrawnFileDialog,
  FileDialog,
  type FileDialogAnswer,
  type FileDialogRequest,
} from "./file-dialog";
import { guardPage } from "./guards";
import { runMenuKeys } from "./keys";
import { type DrawnItem, Menus, type PopupRequest } from "./menus";
import { createStage } from "./stage";
import { pageStyles } from "./styles";

/** What the shell can do in a page. */
export type Surface = ReturnType<typeof createSurface>;

/** What the shell's scripts in a page tell the host. */
export type SurfaceMessage =
  | { type: "ready"; dark: boolean }
  | { type: "alive" }
  | { type: "appearance"; dark: boolean }
  | { type: "openOutside"; url: string }
  | { type: "fileDropped" }
  | { type: "editMenu"; x: number; y: number; editable: boolean }
  | { type: "chosen"; item: string; popup?: number }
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
  let title = { text: "", lock: false };
  const stage = createStage(settings.open);
  const choose = ({ id }: DrawnItem, popup?: number): void => {
    const choice = new CustomEvent(menuChoice, { detail: id, cancelable: true });
    if (popup === undefined && !dispatchEvent(choice)) return;
    tell({ type: "chosen", item: id, popup });
  };
  const menus = new Menus(stage, settings.mac, {
    chosen: choose,
    closed: (popup) => tell({ type: "popupClosed", popup }),
  });
  const dialogs = new Dialogs(stage);
  const fileDialogs = new Map<number, FileDialog>();
  const droppedFile = guardPage(tell);
  runMenuKeys(() => menus.items, choose, settings.mac);
  tellOfInput(() => tell({ type: "alive" }));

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
    showBar: () => menus.showBar(),
    setMenu: (items: DrawnItem[]) => menus.setItems(items),
    openPopup: (request: PopupRequest) => menus.openPopup(request),
    closePopup: (id: number) => menus.closePopup(id),
    openBox: (box: DrawnBox) =>
      dialogs.openBox(box, (button) => tell({ type: "boxAnswered", dialog: box.id, button })),
    openFileDialog(options: DrawnFileDialog): void {
      const { id: dialog } = options;
      const ask = (request: FileDialogRequest) => tell({ type: "fileDialog", dialog, request });
      fileDialogs.set(dialog, new FileDialog(dialogs, options, ask));
    },
    answerFileDialog: (id: number, answer: FileDialogAnswer) => fileDialogs.get(id)?.take(answer),
    droppedFile,
    /** Names the window until the page does; a locked name stays whatever the page does. */
    setTitle(text: string, lock: boolean): void {
      // As the page will give it back; any other would be set again for ever.
      title = { text: text.trim().replace(/\s+/g, " "), lock };
      if (document.readyState !== "loading") keepTitle();
    },
  };
}

/**
 * The browser hands on keys and the pointer before all else. While they keep a slow page busy, it has no moment
 * for the host's question whether it hangs.
 */
function tellOfInput(tell: () => void): void {
  let toldAt = 0;
  const note = (): void => {
    const now = performance.now();
    if (now - toldAt < 1000) return;
    toldAt = now;
    tell();
  };
  for (const type of ["keydown", "pointermove", "wheel"])
    addEventListener(type, note, { capture: true, passive: true });
}

function isLight(background: string): boolean {
  const channels = background.match(/[0-9a-f]{2}/gi) ?? [];
  return channels.reduce((sum, channel) => sum + Number.parseInt(channel, 16), 0) > 382;
}
