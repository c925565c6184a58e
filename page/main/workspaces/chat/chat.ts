import { Turns } from "../../../../protocol/turns";
import { Listeners } from "../../../base/listeners";
import type { ConnectionPage } from "../../documents/open-document";
import { type ChatOptions, newConversation } from "./chat-options";

declare module "../../documents/open-document" {
  interface RememberedViews {
    chat?: Chat;
  }
}

/** The conversation of a page, and the panel with its options. */
export class Chat {
  options: ChatOptions;
  isOpen = false;
  /** The server can answer in other languages. Unknown until the panel was shown. */
  hasLanguages?: boolean;
  /** Where the user has opened or closed a section. */
  readonly sections: Record<string, boolean> = {};
  panelWidth = 380;
  /** Changes with each new conversation: answers to a former one no longer count. */
  conversation = Symbol();

  private readonly listeners = new Listeners();
  readonly subscribe = this.listeners.add;
  private questions = new Turns();

  constructor(schemaName?: string) {
    this.options = { schemaName: schemaName || undefined, modelOptions: { modelId: "default" } };
  }

  static of(page: ConnectionPage): Chat {
    page.remembered.chat ??= new Chat(page.connection.currentSchema);
    return page.remembered.chat;
  }

  change(options: ChatOptions): void {
    this.options = options;
    this.changed();
  }

  /** Takes what an answer tells. The user may have changed other options meanwhile. */
  learn(conversation: symbol, news: ChatOptions): void {
    if (conversation === this.conversation) this.change({ ...this.options, ...news });
  }

  /**
   * Lets a question wait for the answers that go with it. The service cannot be told to stop: nobody
   * listens to it any longer.
   */
  async inTurn(ask: () => Promise<void>, signal: AbortSignal): Promise<void> {
    const stopped = new Promise<void>((resolve) => {
      signal.addEventListener("abort", () => resolve());
    });
    const turn = this.questions.take(async () => {
      if (!signal.aborted) await Promise.race([ask(), stopped]);
    });
    await Promise.race([turn, stopped]);
  }

  begin(options = newConversation(this.options)): void {
    this.conversation = Symbol();
    this.questions = new Turns();
    this.change(options);
  }

  show(isOpen: boolean): void {
    if (isOpen === this.isOpen) return;
    this.isOpen = isOpen;
    this.changed();
  }

  openSection(id: string, isOpen: boolean): void {
    this.sections[id] = isOpen;
    // There would be nothing to review.
    if (id === "promptSection" && isOpen) this.options = { ...this.options, returnPrompt: true };
    this.changed();
  }

  changed(): void {
    this.listeners.tell();
  }
}
