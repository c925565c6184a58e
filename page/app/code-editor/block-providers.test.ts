import type { editor, IPosition } from "monaco-editor";
import { expect, it } from "vitest";
import { type BlockLanguageServices, HoverProvider } from "./block-providers";

it("gives help inside the user's own blocks alone", () => {
  const getHover = (block: unknown) => ({ contents: [{ value: JSON.stringify(block) }] });
  const provider = new HoverProvider({ getHover } as unknown as BlockLanguageServices);
  const blocks = [undefined, { isInternal: true }, { isInternal: false }];
  const executionContexts = {
    contextFromPosition: ({ lineNumber }: IPosition) => blocks[lineNumber],
  };
  const hover = (lineNumber: number, model: object) =>
    provider.provideHover(model as editor.ITextModel, { lineNumber, column: 1 });

  expect(blocks.map((_, line) => hover(line, { executionContexts }))).toEqual([
    undefined,
    undefined,
    { contents: [{ value: '{"isInternal":false}' }] },
  ]);
  expect(hover(2, {})).toBeUndefined();
});
