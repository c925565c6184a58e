import { readFileSync } from "node:fs";
import type { Rect, ShellWindow } from "../windowing";
import { appendDesktopLog, errorMessage } from "./desktop-log";
import { replaceFileNow } from "./replace-file";

/** Where the main window stood, and how large its page was shown. */
export interface WindowState {
  x?: number;
  y?: number;
  width: number;
  height: number;
  isMaximized: boolean;
  zoomFactor: number;
  /** The colour below the page, when the user has chosen a theme that does not follow the system. */
  background?: string;
}

/** Remembers the main window's place from one start to the next. */
export class WindowStateFile {
  background?: string;
  private timer?: NodeJS.Timeout;

  constructor(
    private readonly path: string,
    private readonly mode: number,
  ) {
    this.background = this.readWindowState().background;
  }

  /** What cannot be used is replaced by the defaults, value by value. */
  readWindowState(): WindowState {
    const saved = readRecord(this.path);
    return {
      x: finite(saved.x),
      y: finite(saved.y),
      width: finite(saved.width) ?? 1400,
      height: finite(saved.height) ?? 950,
      isMaximized: saved.isMaximized === true,
      zoomFactor: clampZoomFactor(finite(saved.zoomFactor) ?? 1),
      background: color(saved.background),
    };
  }

  writeWindowState(state: WindowState) {
    try {
      replaceFileNow(this.path, JSON.stringify(state, undefined, 2), this.mode);
    } catch (error) {
      appendDesktopLog(`failed to persist window state: ${errorMessage(error)}`);
    }
  }

  persistWindowState(window: ShellWindow) {
    // A minimised window no longer tells whether it was maximised.
    if (window.destroyed || window.state() === "minimized") return;
    this.writeWindowState({ ...captureWindowState(window), background: this.background });
  }

  /** Takes the colours of the page's theme for the next start, which would else flash in others. */
  rememberTheme(window: ShellWindow, change: unknown) {
    const { name, values } = Object(change);
    const background = color(Object(Object(values).colors)["editor.background"]);
    this.background = name === "Auto" ? undefined : background;
    this.scheduleWindowStatePersist(window);
  }

  /** Saves once the window has come to rest. */
  scheduleWindowStatePersist(window: ShellWindow) {
    this.cancelScheduled();
    this.timer = setTimeout(() => this.persistWindowState(window), 200);
  }

  cancelScheduled() {
    clearTimeout(this.timer);
  }
}

export function captureWindowState(window: ShellWindow): WindowState {
  const state = window.state();
  const filled = state === "maximized" || state === "fullscreen";
  const { x, y, width, height } = filled ? window.normalBounds() : window.bounds();
  const zoomFactor = clampZoomFactor(window.zoom());
  return { x, y, width, height, isMaximized: state === "maximized", zoomFactor };
}

/** False for a place on a display that has been taken away. */
export function intersectsAnyDisplay(bounds: Partial<Rect>, workAreas: readonly Rect[]) {
  const { x, y, width, height } = bounds;
  if (![x, y, width, height].every(Number.isFinite)) return false;
  return workAreas.some(
    (area) =>
      x! < area.x + area.width &&
      x! + width! > area.x &&
      y! < area.y + area.height &&
      y! + height! > area.y,
  );
}

export function clampZoomFactor(value: number) {
  return Math.min(Math.max(value, 0.5), 3);
}

function finite(value: unknown) {
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

function color(value: unknown) {
  return typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value) ? value : undefined;
}

function readRecord(path: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(readFileSync(path, "utf8")));
  } catch {
    return {};
  }
}
