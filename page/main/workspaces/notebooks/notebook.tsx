import type { ReactNode } from "react";
import { promptHelp } from "../../documents/prompt-help";
import type { ExecutionContexts } from "../../editor/blocks/execution-contexts";
import { EditorView } from "../editor-view";
import type { NotebookDocument } from "./notebook-document";

/** Blocks in several languages, each with its results below it. */
export function Notebook({ document }: { document: NotebookDocument }): ReactNode {
  const { contexts, history } = document;
  return (
    <EditorView
      document={document}
      lineDecorationsWidth={28}
      notebookHistory={history}
      onHelpCommand={promptHelp}
      lineNumbers={(line) => lineNumberIn(contexts, line)}
      languageText={() => `mixed/${document.currentBlock?.language ?? document.sqlDialect}`}
    />
  );
}

/** Lines count from the start of their block. Where there is only one, its number says nothing. */
export function lineNumberIn(contexts: ExecutionContexts, lineNumber: number): string {
  const block = contexts.contextFromPosition({ lineNumber, column: 1 });
  if (!block) return String(lineNumber);
  return block.startLine === block.endLine ? "" : String(lineNumber - block.startLine + 1);
}
