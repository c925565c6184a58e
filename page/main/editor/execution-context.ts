import type { editor } from "monaco-editor";
import { uuid } from "../../base";
import type { ServiceLanguage } from "../../parsing/common/service-enums";
import { Results } from "../results/results";
import type { Place } from "./block-lines";
import { askLanguageService } from "./language-services";
import { ResultZone } from "./result-zone";
import { StatementList } from "./statement-list";

/** A block of code: whole lines of a text, its statements and what they have answered. */
export class ExecutionContext implements Place {
  readonly id = uuid();
  length: number;
  readonly results: Results;
  readonly zone: ResultZone;
  readonly statements: StatementList;

  constructor(
    readonly model: editor.ITextModel,
    documentId: string,
    readonly language: ServiceLanguage,
    public startLine: number,
    public endLine: number,
  ) {
    this.length = this.textLength + 1;
    this.results = new Results(documentId);
    this.zone = new ResultZone(endLine);
    this.statements = new StatementList({
      length: () => this.textLength,
      read: (from, to) => this.read(from, to),
      split: async (sql, delimiter) =>
        (await askLanguageService({ api: "split", sql, delimiter, language })).content,
      onCut: () => {},
    });
  }

  get executableStatements(): string[] {
    let offset = 0;
    return this.statements.statements.flatMap(({ content, delimiter, length, state }) => {
      const start = offset;
      offset += length;
      const end = offset - (state === 0 ? delimiter.length : 0);
      return content < 0 ? [] : [this.read(start + content, end)];
    });
  }

  private get start(): number {
    return this.model.getOffsetAt({ lineNumber: this.startLine, column: 1 });
  }

  private get textLength(): number {
    const column = this.model.getLineMaxColumn(this.endLine);
    return this.model.getOffsetAt({ lineNumber: this.endLine, column }) - this.start;
  }

  private read(from: number, to: number): string {
    return this.model.getValue(1).slice(this.start + from, this.start + to);
  }
}
