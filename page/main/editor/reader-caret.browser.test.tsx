import { createRef } from "react";
import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { CodeEditor } from "./code-editor";
import { createEditorState, disposeEditorState } from "./editor-model";

const languages = { allowed: ["sql"], start: "sql", sqlDialect: "ostra" };

it("keeps letters in their order that are typed while the page is busy", async () => {
  const state = createEditorState("", "sql", { tabId: "test", languages });
  const editor = createRef<CodeEditor>();
  const { unmount } = await render(
    <div style={{ display: "flex", height: 500 }}>
      <CodeEditor ref={editor} savedState={state} autoFocus />
    </div>,
  );
  const type = (text: string) => editor.current!.backend!.trigger("keyboard", "type", { text });
  const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  await expect.poll(() => editor.current?.backend?.hasTextFocus()).toBe(true);
  // The browser tells of a moved caret only when the page has time for it, and the next letter can be there first.
  for (const letter of "abcdef") {
    const drawn = frame();
    type(letter);
    await drawn;
    const end = performance.now() + 120;
    while (performance.now() < end);
    type(letter.toUpperCase());
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  expect(state.model.getValue()).toBe("aAbBcCdDeEfF");

  // A screen reader moves it all the same. The editor listens to them a moment after the last letter.
  await frame();
  await frame();
  const move = () => {
    const selection = document.getSelection()!;
    selection.collapse(selection.anchorNode, 1);
    selection.collapse(selection.anchorNode, 2);
    return editor.current!.backend!.getPosition()!.column;
  };
  await expect.poll(move, { interval: 150 }).toBe(3);
  await unmount();
  disposeEditorState(state);
});
