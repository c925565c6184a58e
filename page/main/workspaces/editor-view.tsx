import type { ReactNode } from "react";
import { Orientation, SplitContainer } from "../../controls";
import { CodeEditor } from "../editor/code-editor";
import { ResultArea } from "../editor/results/result-area";
import type { EditorDocument } from "./editor-document";

/** Shows a script with its results below, or a notebook with them between its blocks. */
export function EditorView({ document }: { document: EditorDocument }): ReactNode {
  const { contexts, history, isNotebook, mayLeave, noteChange, resultHandlers, runner, state } =
    document;
  /** Only blocks of several lines need numbers. */
  const numberInBlock = (line: number): string => {
    const { endLine, startLine } = contexts.contextFromPosition({ lineNumber: line, column: 1 })!;
    return startLine === endLine ? "" : String(line - startLine + 1);
  };
  const text = (
    <CodeEditor
      ref={document.editor}
      savedState={state}
      autoFocus
      lineDecorationsWidth={isNotebook ? 28 : undefined}
      lineNumbers={isNotebook ? numberInBlock : undefined}
      canClose={mayLeave}
      notebookHistory={history}
      onScriptExecution={runner.run}
      onModelChange={noteChange}
      resultHandlers={resultHandlers}
    />
  );
  if (isNotebook) return text;
  const result = (
    <ResultArea presentation={contexts.last.presentation} resultHandlers={resultHandlers} />
  );
  return (
    <SplitContainer
      className="scriptEditor"
      orientation={Orientation.TopDown}
      panes={[
        { id: "editorPane", stretch: true, resizable: true, minSize: 100, content: text },
        { id: "resultPane", stretch: true, minSize: 100, content: result },
      ]}
    />
  );
}
