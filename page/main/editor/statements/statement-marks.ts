import type { editor } from "monaco-editor";
import type { SyntaxErrorRecord } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";
import type { BlockLines } from "../blocks/block-text";
import { plainText } from "./plain-text";
import type { Statement } from "./statement-list";

interface Marks {
  start?: string;
  errors: string[];
}

/** All marks of a line look like one. With an open quote, thousands of statements begin in that of a dump. */
const mostInLine = 20;

/** It never grows when text is typed at its edges. */
const NeverGrows = 1;
const minimapError = { color: "red", position: 1 };

const startMark: editor.IModelDecorationOptions = {
  linesDecorationsClassName: "statementStart",
  stickiness: NeverGrows,
};
const failedStartMark = { ...startMark, linesDecorationsClassName: "statementError" };
const failureMark = {
  inlineClassName: "executionError",
  minimap: minimapError,
  stickiness: NeverGrows,
  // Missing in the editor's types: otherwise it would stay on a text that is written over it.
  collapseOnReplaceEdit: true,
};

/**
 * The marks of a block's statements: where each begins, its errors, and whether its run has failed.
 * Only what has changed goes to the editor, which moves all others with the text.
 */
export class StatementMarks {
  private readonly marks = new Map<Statement, Marks>();
  /**
   * Dot and wave of each statement that has failed. They stay with its text, also when another one that is
   * written right above it takes its place in the list.
   */
  private failures: string[][] = [];

  constructor(private readonly block: BlockLines) {}

  /** Takes over statements that follow each other, from an offset on. */
  update(removed: readonly Statement[], cut: readonly Statement[], start: number): void {
    // Behind another delimiter stand other statements.
    if (cut.some(({ state }) => state === StatementFinishState.DelimiterChange)) this.clearFailed();
    const old: string[] = [];
    const added: editor.IModelDeltaDecoration[] = [];
    const owners: Marks[] = [];
    for (const statement of removed) {
      old.push(...idsOf(this.marks.get(statement)));
      this.marks.delete(statement);
    }
    const isDeleted = ([, wave]: string[]) => this.block.text.getDecorationRange(wave)?.isEmpty();
    old.push(...this.failures.filter(isDeleted).flat());
    this.failures = this.failures.filter((failure) => !isDeleted(failure));
    let offset = start;
    let [line, inLine] = [0, 0];
    for (const statement of cut) {
      const own = this.marksOf(statement);
      // On the word itself: a mark in the first column would not follow when the line is broken.
      const first = offset + statement.content;
      offset += statement.length;
      const word =
        statement.content < 0 ? undefined : this.block.fromLocal({ start: first, length: 1 });
      inLine = word?.startLineNumber === line ? inLine + 1 : 0;
      line = word?.startLineNumber ?? line;
      const range = inLine < mostInLine ? word : undefined;
      const shown = own.start ? this.block.text.getDecorationRange(own.start) : undefined;
      const isSameLine = shown?.startLineNumber === range?.startLineNumber;
      if (isSameLine && shown?.startColumn === range?.startColumn) continue;
      if (own.start) old.push(own.start);
      own.start = undefined;
      if (!range) continue;
      added.push({ range, options: startMark });
      owners.push(own);
    }
    for (const [index, id] of this.replace(old, added).entries()) owners[index].start = id;
  }

  setErrors(
    statement: Statement,
    start: number,
    problems: readonly Pick<SyntaxErrorRecord, "message" | "charOffset" | "length">[],
  ): void {
    const own = this.marksOf(statement);
    const errors = problems.map(({ charOffset, length, message }) => ({
      range: this.block.fromLocal({ start: start + charOffset, length }),
      options: {
        inlineClassName: "error",
        hoverMessage: plainText(message),
        minimap: minimapError,
        stickiness: NeverGrows,
      },
    }));
    own.errors = this.replace(own.errors, errors);
  }

  markFailed(statement: Statement, start: number): void {
    const { content, delimiter, length, state } = statement;
    const from = start + Math.max(content, 0);
    const end = start + length - (state === StatementFinishState.Complete ? delimiter.length : 0);
    const range = this.block.fromLocal({ start: from, length: end - from });
    const firstWord = this.block.fromLocal({ start: from, length: 1 });
    const marks = [
      { range: firstWord, options: failedStartMark },
      { range, options: failureMark },
    ];
    this.failures.push(this.replace([], marks));
  }

  clearFailed(): void {
    this.replace(this.failures.flat(), []);
    this.failures = [];
  }

  clear(): void {
    this.clearFailed();
    this.replace([...this.marks.values()].flatMap(idsOf), []);
    this.marks.clear();
  }

  private marksOf(statement: Statement): Marks {
    const known = this.marks.get(statement) ?? { errors: [] };
    this.marks.set(statement, known);
    return known;
  }

  private replace(old: string[], added: editor.IModelDeltaDecoration[]): string[] {
    const { text } = this.block;
    if (text.isDisposed() || (old.length === 0 && added.length === 0)) return [];
    return text.deltaDecorations(old, added);
  }
}

function idsOf(marks?: Marks): string[] {
  const { errors = [], start } = marks ?? {};
  return start ? [start, ...errors] : errors;
}
