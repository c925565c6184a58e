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
  private unsaved: RecalledCode = { code: "", language: "sql" };
  /** The last command that was put into a block. Whatever else is there is the user's own. */
  private recalled?: CodeInHand;
  private isRecalling = false;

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
    const { isRecalling, recalled } = this;
    const isOwn = !isRecalling && (block.block !== recalled?.block || block.code !== recalled.code);
    if (isOwn) this.position = 0;
    const { canGoBack, canGoForward, position } = this;
    if (!(backwards ? canGoBack : canGoForward)) return this.onChange();
    if (position === 0 && !isRecalling) this.unsaved = block;
    this.position += backwards ? 1 : -1;
    this.onChange();
    // Held down, the key is faster than the answers: the last one counts.
    if (isRecalling) return;
    this.isRecalling = true;
    await this.recall(block, position).finally(() => {
      this.isRecalling = false;
    });
  }

  /** Puts commands into a block until it holds the one that is meant by now. */
  private async recall(block: CodeInHand, shown: number): Promise<void> {
    if (this.position === shown) return;
    const { position } = this;
    const code = position === 0 ? this.unsaved : await this.read(position);
    if (position !== this.position) return this.recall(block, shown);
    if (!(await block.replace(code))) {
      this.position = 0;
      this.onChange();
      return;
    }
    // Another language has made another block of it.
    this.recalled = this.current();
    if (this.recalled) await this.recall(this.recalled, position);
  }

  private async read(position: number): Promise<RecalledCode> {
    const { backend, details } = this.connection;
    const { code, languageId } = await backend.getExecutionHistoryEntry(details.id, position - 1);
    return { code: String(code), language: String(languageId) };
  }
}
