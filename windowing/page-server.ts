import { readFile } from "node:fs/promises";
import type { AppAddresses } from "./app-addresses";
import type { Browser } from "./browser";
import type { PausedRequest } from "./browser-protocol";
import type { ServedFile, ShellStart } from "./shell";
import type { BrowserWindow } from "./window";

/** The address of the empty page below a message that has a window of its own. */
export const messageAddress = "app://message/";

/** Answers the requests to the app's own addresses; all others go their way. */
export class PageServer {
  constructor(
    private readonly addresses: AppAddresses,
    private readonly serve: ShellStart["serve"],
    private readonly icon: string | undefined,
    /** The window whose main frame asks; frames inside a page have other numbers. */
    private readonly windowOf: (frameId: string) => BrowserWindow | undefined,
  ) {}

  async answer(browser: Browser, paused: PausedRequest): Promise<void> {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused;
    const isDocument = resourceType === "Document";
    const window = this.windowOf(frameId);
    try {
      if (isDocument && window && !window.allows(request.url, redirectedRequestId !== undefined)) {
        await browser.call("Fetch.failRequest", { requestId, errorReason: "Aborted" });
        return;
      }
      const found = window?.receivePayload(request)
        ? file("text/plain", Buffer.alloc(0))
        : await this.find(new URL(request.url), window);
      if (!found) {
        await browser.call("Fetch.continueRequest", { requestId });
        return;
      }
      const headers = Object.entries(found.headers).map(([name, value]) => ({ name, value }));
      await browser.call("Fetch.fulfillRequest", {
        requestId,
        responseCode: found.status,
        responseHeaders: isDocument ? [...headers, sandbox] : headers,
        body: found.body,
      });
    } catch {
      // The page that asked is gone, or the host could not answer.
      await browser.call("Fetch.failRequest", { requestId, errorReason: "Failed" }).catch(() => {});
    }
  }

  private async find(url: URL, window: BrowserWindow | undefined): Promise<ServedFile | undefined> {
    const payload = window?.takePayload(url);
    if (payload) return file("text/plain;charset=utf-8", payload);
    const address = this.addresses.toApp(url.href);
    if (address === url.href) return undefined;
    if (address === messageAddress) return file("text/html", Buffer.from("<!doctype html>"));
    const answer = await this.serve(new URL(address));
    // The browser asks for this by itself when a page names no icon.
    if (answer.status === 404 && this.icon && url.pathname === "/favicon.ico") {
      return file("image/png", await readFile(this.icon));
    }
    return answer;
  }
}

function file(type: string, body: Uint8Array): ServedFile {
  return { status: 200, headers: { "content-type": type }, body };
}

/**
 * Takes from the app's pages the means to open windows; all else stays as it is. The browser enforces
 * it, so a popup does not even flash.
 */
const sandbox = {
  name: "content-security-policy",
  value:
    "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads " +
    "allow-pointer-lock",
};
