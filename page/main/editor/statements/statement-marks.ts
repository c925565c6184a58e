import type { editor } from "monaco-editor";
import type { SyntaxErrorRecord } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";
import type { BlockLines } from "../blocks/block-text";
import { plainText } from "./plain-text";
import type { Statement } from "./statement-list";

interface Marks {
  start?: string;
  errors: string[];
  failure?: string;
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
const failureMark: editor.IModelDecorationOptions = {
  inlineClassName: "executionError",
  minimap: minimapError,
  stickiness: NeverGrows,
};

/**
 * The marks of a block's statements: where each begins, its errors, and whether its run has failed.
 * Only what has changed goes to the editor, which moves all others with the text.
 */
export class StatementMarks {
  private readonly marks = new Map<Statement, Marks>();

  constructor(private readonly block: BlockLines) {}

  /** Takes over statements that follow each other, from an offset on. */
  update(removed: readonly Statement[], cut: readonly Statement[], start: number): void {
    const old: string[] = [];
    const added: editor.IModelDeltaDecoration[] = [];
    const owners: Marks[] = [];
    for (const statement of removed) {
      old.push(...idsOf(this.marks.get(statement)));
      this.marks.delete(statement);
    }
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
      const range = inLine < mostInLine || own.failure ? word : undefined;
      const shown = own.start ? this.block.text.getDecorationRange(own.start) : undefined;
      const isSameLine = shown?.startLineNumber === range?.startLineNumber;
      if (isSameLine && shown?.startColumn === range?.startColumn) continue;
      if (own.start) old.push(own.start);
      own.start = undefined;
      if (!range) continue;
      added.push({ range, options: own.failure ? failedStartMark : startMark });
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
    const own = this.marksOf(statement);
    const { content, delimiter, length, state } = statement;
    const from = start + Math.max(content, 0);
    const end = start + length - (state === StatementFinishState.Complete ? delimiter.length : 0);
    const range = this.block.fromLocal({ start: from, length: end - from });
    const firstWord = this.block.fromLocal({ start: from, length: 1 });
    const old = [own.start, own.failure].filter((id) => id !== undefined);
    [own.start, own.failure] = this.replace(old, [
      { range: firstWord, options: failedStartMark },
      { range, options: failureMark },
    ]);
  }

  clearFailed(): void {
    const failed = [...this.marks.values()].filter(({ failure }) => failure);
    const starts = failed.flatMap(({ start }) => {
      const range = start ? this.block.text.getDecorationRange(start) : undefined;
      return range ? [{ range, options: startMark }] : [];
    });
    const old = failed.flatMap(({ failure, start }) => [failure!, ...(start ? [start] : [])]);
    const ids = this.replace(old, starts);
    for (const own of failed) Object.assign(own, { failure: undefined, start: ids.shift() });
  }

  clear(): void {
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
  const { errors = [], failure, start } = marks ?? {};
  return [start, failure, ...errors].filter((id) => id !== undefined);
}
