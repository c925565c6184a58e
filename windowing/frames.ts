import type { BrowserEvent } from "./pipe";

/** A document's script context, and where it stands. */
export interface Speaker {
  contextId: string;
  frameUrl: string;
  mainFrame: boolean;
}

/**
 * Knows which frame of a page speaks. The page cannot forge it: the browser tells the context of each
 * message, and this class what that context belongs to.
 */
export class PageFrames {
  private readonly addresses = new Map<string, string>();
  private readonly contexts = new Map<number, { id: string; frame: string; origin: string }>();

  constructor(private readonly mainFrame: string) {}

  get mainAddress(): string {
    return this.addresses.get(this.mainFrame) ?? "";
  }

  follow(event: BrowserEvent): void {
    switch (event.method) {
      case "Page.frameNavigated":
        this.addresses.set(event.params.frame.id, event.params.frame.url);
        break;
      case "Page.navigatedWithinDocument":
        this.addresses.set(event.params.frameId, event.params.url);
        break;
      case "Page.frameDetached":
        this.addresses.delete(event.params.frameId);
        break;
      case "Runtime.executionContextCreated": {
        const { id, uniqueId, origin, auxData } = event.params.context;
        if (auxData) this.contexts.set(id, { id: uniqueId, frame: auxData.frameId, origin });
        break;
      }
      case "Runtime.executionContextDestroyed":
        this.contexts.delete(event.params.executionContextId);
        break;
      case "Runtime.executionContextsCleared":
        this.contexts.clear();
        break;
    }
  }

  speaker(executionContextId: number): Speaker | undefined {
    const context = this.contexts.get(executionContextId);
    if (!context) return undefined;
    const address = this.addresses.get(context.frame) ?? "";
    // A document that is just being replaced still has its own origin, but no longer the address.
    const itsOwn = URL.canParse(address) && new URL(address).origin === originOf(context.origin);
    return {
      contextId: context.id,
      frameUrl: itsOwn ? address : context.origin,
      mainFrame: context.frame === this.mainFrame,
    };
  }
}

/** The browser writes an origin of no site as "://". */
function originOf(text: string): string {
  return URL.canParse(text) ? new URL(text).origin : "null";
}
