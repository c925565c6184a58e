import { errorText, ui } from "../../../base";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { DocumentHistory } from "../../documents/open-document";

export interface RecalledCode {
  code: string;
  language: string;
}

/** A block as it stood when somebody asked for another command in its place. */
export interface CodeInHand extends RecalledCode {
  /** Tells it from other blocks. */
  block: object;
  /** False when somebody has gone on writing, there or elsewhere. */
  replace(code: RecalledCode): Promise<boolean>;
}

/** Brings back what ran before in the notebooks of a connection. */
export class CommandHistory implements DocumentHistory {
  private length = 0;
  /** 0 is the block as the user left it, 1 the newest command. */
  private position = 0;
  /** For which block the position counts. */
  private block?: object;
  private unsaved: RecalledCode = { code: "", language: "sql" };

  constructor(
    private readonly connection: Pick<ConnectionEntryImpl, "backend" | "details">,
    private readonly current: () => CodeInHand | undefined,
    private readonly onChange: () => void,
  ) {}

  get canGoBack(): boolean {
    return this.position < this.length;
  }

  get canGoForward(): boolean {
    return this.position > 0;
  }

  async load(): Promise<void> {
    const { backend, details } = this.connection;
    this.length = (await backend.getExecutionHistoryEntries(details.id, 30)).length;
    this.position = 0;
    this.onChange();
  }

  /** Nothing that happens here keeps the code from running. */
  async add({ code, language }: RecalledCode): Promise<void> {
    const { backend, details } = this.connection;
    try {
      await backend.addExecutionHistoryEntry(details.id, code, language);
      await this.load();
    } catch (error) {
      const what = "Unable to create execution history entry. Error";
      void ui.showErrorMessage(`${what}: ${errorText(error)}`);
    }
  }

  async navigate(backwards: boolean): Promise<void> {
    const block = this.current();
    if (!block) return;
    if (block.block !== this.block) this.position = 0;
    this.block = block.block;
    if (!(backwards ? this.canGoBack : this.canGoForward)) return this.onChange();
    const { backend, details } = this.connection;
    if (this.position === 0) this.unsaved = { code: block.code, language: block.language };
    this.position += backwards ? 1 : -1;
    this.onChange();
    const { position } = this;
    let recalled = this.unsaved;
    if (position > 0) {
      const entry = await backend.getExecutionHistoryEntry(details.id, position - 1);
      // Held down, the key is faster than the answers.
      if (position !== this.position) return;
      recalled = { code: String(entry.code), language: String(entry.languageId) };
    }
    if (await block.replace(recalled)) {
      // Another language makes another one of it.
      this.block = this.current()?.block;
      return;
    }
    this.position = 0;
    this.onChange();
  }
}
