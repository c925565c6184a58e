import { DiagnosticSeverity } from "../../../parsing/common/service-enums";
import type { PresentationInterface } from "../results/presentation-interface";
import { plainText } from "../statements/plain-text";
import type { Place } from "./block-edits";
import type { BlockText, Span } from "./block-text";
import { ExecutionContext } from "./execution-context";

export interface Diagnostic extends Span {
  severity: DiagnosticSeverity;
  message: string;
}

export type CheckScript = (block: ExecutionContext) => Promise<readonly Diagnostic[]>;

const markClasses: Record<DiagnosticSeverity, string> = {
  [DiagnosticSeverity.Error]: "error",
  [DiagnosticSeverity.Warning]: "warning",
  [DiagnosticSeverity.Suggestion]: "suggestion",
  [DiagnosticSeverity.Message]: "message",
};

/** After so many milliseconds without an edit the block is checked. */
const pauseBeforeCheck = 400;

/** A block of JavaScript or TypeScript. */
export class ScriptExecutionContext extends ExecutionContext {
  private timer?: ReturnType<typeof setTimeout>;
  private marks: string[] = [];
  /** Counts the edits: an answer to an older text is void. */
  private revision = 0;

  constructor(
    text: BlockText,
    language: string,
    presentation: PresentationInterface,
    place: Pick<Place, "startLine" | "endLine">,
    private readonly checkScript: CheckScript,
  ) {
    super(text, language, presentation, place);
  }

  override start(): void {
    this.edit();
  }

  override end(): void {
    super.end();
    this.revision++;
    clearTimeout(this.timer);
    this.mark([]);
  }

  override edit(): void {
    this.revision++;
    clearTimeout(this.timer);
    this.timer = setTimeout(this.check, pauseBeforeCheck);
  }

  private readonly check = async (): Promise<void> => {
    const { revision } = this;
    const found = this.isInternal ? [] : await this.checkScript(this);
    if (revision === this.revision) this.mark(found);
  };

  private mark(found: readonly Diagnostic[]): void {
    if (this.text.isDisposed()) return;
    const marks = found.map(({ message, severity, ...span }) => ({
      range: this.fromLocal(span),
      options: {
        inlineClassName: markClasses[severity],
        hoverMessage: plainText(message),
        minimap: { color: "red", position: 1 },
        stickiness: 1,
      },
    }));
    this.marks = this.text.deltaDecorations(this.marks, marks);
  }
}
