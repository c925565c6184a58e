import { uuidBinary16 } from "../../../base/ids-and-bytes";
import { Lifetime } from "../../../base/lifetime";
import type { QueryType } from "../../../base/statement-kinds";
import type { LoadingState } from "../../../base/ui-enums";
import type { PresentationInterface } from "../results/presentation-interface";
import type {
  OutputItem,
  RenderOptions,
  ResultOptions,
  ResultRecord,
} from "../results/result-records";
import type { Change } from "../statements/statement-list";
import type { Place } from "./block-edits";
import { BlockLines, type BlockText } from "./block-text";

/** A block of code: whole lines of a text in one language, with what their last run has answered. */
export class ExecutionContext extends BlockLines implements Place {
  readonly id: string = uuidBinary16();
  /** That of the code outside of the client which this block mirrors. */
  linkId?: string;
  /** Once, for the next data that arrives. */
  showNextResultMaximized = false;
  length: number;
  /** Ends with the block what others have begun for it. */
  readonly lifetime = new Lifetime();

  constructor(
    text: BlockText,
    readonly language: string,
    readonly presentation: PresentationInterface,
    { endLine, startLine }: Pick<Place, "startLine" | "endLine">,
  ) {
    super(text, startLine, endLine);
    this.length = this.codeLength + 1;
  }

  /** The block holds a command of the editor itself, as "\about". */
  get isInternal(): boolean {
    for (let line = this.startLine; line <= this.endLine; line++) {
      const text = this.text.getLineContent(line).trimStart();
      if (text !== "") return text.startsWith("\\");
    }
    return false;
  }

  get isSQLLike(): boolean {
    return this.language === "ostra" || this.language === "sql";
  }

  get loadingState(): LoadingState {
    return this.presentation.loadingState;
  }

  /** Follows the text from now on. Also after `end`: undoing can bring a block back. */
  start(): void {}

  end(): void {
    this.lifetime.end();
  }

  /** The text has changed inside the block. */
  edit(_changes: readonly Change[]): void {}

  executionStarts(state?: LoadingState): void {
    this.presentation.executionStarts(state);
  }

  executionEnded(): void {
    this.presentation.executionEnded();
  }

  clearResult(): Promise<void> {
    return this.presentation.clearResult();
  }

  addResultData(
    record: ResultRecord,
    options: ResultOptions,
    render: RenderOptions = {},
    queryType?: QueryType,
  ): void {
    const shown = this.showNextResultMaximized ? { ...render, maximized: true } : render;
    this.showNextResultMaximized = false;
    this.presentation.addResultData(record, options, shown, queryType);
  }

  /** Puts a text behind all others of the block. */
  addText(item: OutputItem, render?: RenderOptions): void {
    this.addResultData({ type: "text", text: [item] }, { resultId: "" }, render);
  }
}
