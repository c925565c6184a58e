import type { editor, IRange } from "monaco-editor";
import type { BlockText } from "./block-text";
import type { ExecutionContext } from "./execution-context";

/** How a range takes in what is typed at its edges: all of it, or only what is typed before it. */
const [Grows, GrowsBefore] = [0, 2];

interface Prompt {
  classes: string;
  /** Of the first row, and of all. */
  ids: string[];
}

/**
 * The bars in the margin that tell the blocks apart: where each begins, its language, and what its run
 * is doing.
 */
export class BlockPrompts {
  private prompts = new Map<ExecutionContext, Prompt>();

  constructor(private readonly text: BlockText) {}

  /** Touches only what has changed: the editor moves the others with the text. */
  update(blocks: Iterable<ExecutionContext>): void {
    const former = this.prompts;
    this.prompts = new Map();
    const old: string[] = [];
    const added: editor.IModelDeltaDecoration[] = [];
    const owners: Prompt[] = [];
    for (const block of blocks) {
      const { endLine, language, loadingState, startLine } = block;
      const classes = `${language} ${loadingState}`;
      const known = former.get(block);
      former.delete(block);
      if (known?.classes === classes && this.covers(known, startLine, endLine)) {
        this.prompts.set(block, known);
        continue;
      }
      old.push(...(known?.ids ?? []));
      const prompt = { classes, ids: [] };
      this.prompts.set(block, prompt);
      const start = { startLineNumber: startLine, startColumn: 1 };
      const first = { ...start, endLineNumber: startLine, endColumn: 1 };
      // To the very end: a long line can take several rows.
      const all = { ...start, endLineNumber: endLine, endColumn: 1e9 };
      added.push(
        mark(first, `editorPromptFirst ${classes}`, GrowsBefore),
        mark(all, `editorPrompt ${language}`, Grows),
      );
      owners.push(prompt, prompt);
    }
    for (const { ids } of former.values()) old.push(...ids);
    if (this.text.isDisposed() || (old.length === 0 && added.length === 0)) return;
    for (const [index, id] of this.text.deltaDecorations(old, added).entries()) {
      owners[index].ids.push(id);
    }
  }

  clear(): void {
    this.update([]);
  }

  private covers({ ids }: Prompt, startLine: number, endLine: number): boolean {
    const [first, all] = ids.map((id) => this.text.getDecorationRange(id));
    return (
      first?.startLineNumber === startLine &&
      first.endLineNumber === startLine &&
      all?.startLineNumber === startLine &&
      all.endLineNumber === endLine
    );
  }
}

const mark = (range: IRange, linesDecorationsClassName: string, stickiness: number) => ({
  range,
  options: { linesDecorationsClassName, stickiness },
});
