import { type ReactNode, useLayoutEffect } from "react";
import { isDesktopHost } from "../../../base";
import type { ToolbarItems } from "../../documents/open-document";
import type { ExecutionContexts } from "../../editor/blocks/execution-contexts";
import { Chat } from "../chat/chat";
import { WithChat } from "../chat/with-chat";
import { EditorView } from "../editor-view";
import { DocumentToolbar } from "./document-toolbar";
import type { NotebookDocument } from "./notebook-document";
import { promptHelp } from "./prompt-help";

/** Blocks in several languages, each with its results below it. */
export function Notebook({
  document,
  toolbar,
}: {
  document: NotebookDocument;
  toolbar: ToolbarItems;
}): ReactNode {
  const { contexts, history } = document;
  useLayoutEffect(() => document.greet(), [document]);
  const text = (
    <EditorView
      document={document}
      onContextLanguageChange={(_block, language) => {
        document.noteChange();
        if (language === "text") Chat.of(document.page).show(true);
      }}
      lineDecorationsWidth={28}
      notebookHistory={history}
      onHelpCommand={promptHelp}
      lineNumbers={(line) => lineNumberIn(contexts, line)}
      languageText={() => `mixed/${document.currentBlock?.language ?? document.sqlDialect}`}
    />
  );
  // The host's title bar and menus offer all of it.
  const content = isDesktopHost() ? (
    text
  ) : (
    <div className="notebookTab">
      <DocumentToolbar document={document} items={toolbar} />
      {text}
    </div>
  );
  return <WithChat page={document.page}>{content}</WithChat>;
}

/** Lines count from the start of their block. Where there is only one, its number says nothing. */
export function lineNumberIn(contexts: ExecutionContexts, lineNumber: number): string {
  const block = contexts.contextFromPosition({ lineNumber, column: 1 });
  if (!block) return String(lineNumber);
  return block.startLine === block.endLine ? "" : String(lineNumber - block.startLine + 1);
}
