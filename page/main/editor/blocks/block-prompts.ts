import type { editor } from "monaco-editor";
import type { BlockText } from "./block-text";
import type { ExecutionContext } from "./execution-context";

/** How a range takes in what is typed at its edges: only what is typed before it. */
const GrowsBefore = 2;

interface Prompt {
  classes: string;
  /** Of the first line, and of the others. */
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
      added.push(lineMark(startLine, startLine, `editorPromptFirst ${classes}`));
      owners.push(prompt);
      if (endLine === startLine) continue;
      added.push(lineMark(startLine + 1, endLine, `editorPrompt ${language}`));
      owners.push(prompt);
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
    const [first, others] = ids.map((id) => this.text.getDecorationRange(id));
    if (first?.startLineNumber !== startLine || first.endLineNumber !== startLine) return false;
    if (startLine === endLine) return others === undefined;
    return others?.startLineNumber === startLine + 1 && others.endLineNumber === endLine;
  }
}

function lineMark(
  startLineNumber: number,
  endLineNumber: number,
  linesDecorationsClassName: string,
): editor.IModelDeltaDecoration {
  const range = { startLineNumber, startColumn: 1, endLineNumber, endColumn: 1 };
  return { range, options: { linesDecorationsClassName, stickiness: GrowsBefore } };
}
