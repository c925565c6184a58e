import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Browser, Session } from "./browser";

export interface HelperEvents {
  /** The window moves, changes its size or its state. */
  moved(windowId: number): void;
  zoomed(windowId: number, factor: number): void;
}

/**
 * A tiny extension of the browser for the two things that the pipe cannot do: zooming a page as the
 * browser itself does, and telling of moved windows. It is loaded anew at each start.
 */
export class Helper {
  private constructor(private readonly worker: Session) {}

  static async load(browser: Browser, folder: string, events: HelperEvents): Promise<Helper> {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(join(folder, "manifest.json"), JSON.stringify(manifest));
    writeFileSync(join(folder, "worker.js"), `(${runWorker})()`);
    const attached = new Promise<Session>((resolve) => {
      browser.onExtension = resolve;
    });
    await browser.call("Extensions.loadUnpacked", { path: folder });
    const worker = await attached;
    worker.onEvent = (event) => {
      if (event.method !== "Runtime.bindingCalled") return;
      const { window, zoom } = JSON.parse(event.params.payload);
      if (zoom === undefined) events.moved(window);
      else events.zoomed(window, zoom);
    };
    await Promise.all([
      worker.call("Runtime.enable"),
      worker.call("Runtime.addBinding", { name: "tellShell" }),
    ]);
    return new Helper(worker);
  }

  async setZoom(windowId: number, factor: number): Promise<void> {
    const expression = `setZoom(${windowId}, ${factor})`;
    await this.worker.call("Runtime.evaluate", { expression, awaitPromise: true });
  }
}

const manifest = {
  manifest_version: 3,
  name: "Window helper",
  version: "1.0",
  background: { service_worker: "worker.js" },
};

/** Runs in the browser, as text. */
function runWorker(): void {
  const world = globalThis as unknown as ExtensionWorld;
  const { chrome } = world;
  const tell = (message: object): void => world.tellShell?.(JSON.stringify(message));
  chrome.windows.onBoundsChanged.addListener(({ id }) => tell({ window: id }));
  /** What the shell sets passes other values on its way; only the user's own zooming is news. */
  let setting = 0;
  chrome.tabs.onZoomChange.addListener(async ({ tabId, newZoomFactor }) => {
    if (setting) return;
    const { windowId } = await chrome.tabs.get(tabId);
    tell({ window: windowId, zoom: newZoomFactor });
  });
  Object.assign(globalThis, {
    async setZoom(windowId: number, factor: number): Promise<void> {
      setting++;
      setTimeout(() => setting--, 300);
      const [tab] = await chrome.tabs.query({ windowId });
      // Pages of one address would otherwise all zoom together.
      await chrome.tabs.setZoomSettings(tab.id, { mode: "automatic", scope: "per-tab" });
      await chrome.tabs.setZoom(tab.id, factor);
    },
  });
}

interface ExtensionWorld {
  tellShell?(message: string): void;
  chrome: {
    windows: { onBoundsChanged: Listenable<{ id: number }> };
    tabs: {
      onZoomChange: Listenable<{ tabId: number; newZoomFactor: number }>;
      get(tab: number): Promise<{ windowId: number }>;
      query(filter: { windowId: number }): Promise<{ id: number }[]>;
      setZoom(tab: number, factor: number): Promise<void>;
      setZoomSettings(tab: number, settings: { mode: string; scope: string }): Promise<void>;
    };
  };
}

interface Listenable<Event> {
  addListener(listener: (event: Event) => void): void;
}
