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
    writeFileSync(join(folder, workerFile), `(${runWorker})()`);
    const attached = new Promise<Session>((resolve) => {
      browser.onExtension = (session) => {
        // The browser has extensions of its own.
        if (session.info.url.endsWith(workerFile)) resolve(session);
      };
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

  /**
   * The browser keeps one zoom for all pages of an address, over its end too: the next start shows them
   * so from the beginning. One window may live by that; the others zoom by themselves.
   */
  async setZoom(windowId: number, factor: number, shared: boolean): Promise<void> {
    const expression = `setZoom(${windowId}, ${factor}, "${shared ? "per-origin" : "per-tab"}")`;
    await this.worker.call("Runtime.evaluate", { expression, awaitPromise: true });
  }
}

const workerFile = "window-helper.js";

const manifest = {
  manifest_version: 3,
  name: "Window helper",
  version: "1.0",
  background: { service_worker: workerFile },
};

/** Runs in the browser, as text. */
function runWorker(): void {
  const world = globalThis as unknown as ExtensionWorld;
  const { chrome } = world;
  const tell = (message: object): void => world.tellShell?.(JSON.stringify(message));
  chrome.windows.onBoundsChanged.addListener(({ id }) => tell({ window: id }));
  /** A zoom passes other values on its way, and new pages report theirs: only the rest is news. */
  let setting = 0;
  const tellZoom = async (tab: number): Promise<void> => {
    if (setting) return;
    const [{ windowId }, zoom] = await Promise.all([
      chrome.tabs.get(tab),
      chrome.tabs.getZoom(tab),
    ]);
    tell({ window: windowId, zoom });
  };
  chrome.tabs.onZoomChange.addListener(({ tabId }) => setTimeout(tellZoom, 300, tabId));
  Object.assign(globalThis, {
    async setZoom(windowId: number, factor: number, scope: string): Promise<void> {
      setting++;
      setTimeout(() => setting--, 500);
      const [tab] = await chrome.tabs.query({ windowId });
      const now = await chrome.tabs.getZoomSettings(tab.id);
      if (now.scope !== scope) {
        await chrome.tabs.setZoomSettings(tab.id, { mode: "automatic", scope });
      }
      // The browser shows each change in a little box, so there should be none without need.
      const difference = Math.abs((await chrome.tabs.getZoom(tab.id)) - factor);
      if (difference > 0.001) await chrome.tabs.setZoom(tab.id, factor);
    },
  });
}

interface ExtensionWorld {
  tellShell?(message: string): void;
  chrome: {
    windows: { onBoundsChanged: Listenable<{ id: number }> };
    tabs: {
      onZoomChange: Listenable<{ tabId: number }>;
      get(tab: number): Promise<{ windowId: number }>;
      query(filter: { windowId: number }): Promise<{ id: number }[]>;
      getZoom(tab: number): Promise<number>;
      getZoomSettings(tab: number): Promise<{ scope: string }>;
      setZoom(tab: number, factor: number): Promise<void>;
      setZoomSettings(tab: number, settings: { mode: string; scope: string }): Promise<void>;
    };
  };
}

interface Listenable<Event> {
  addListener(listener: (event: Event) => void): void;
}
