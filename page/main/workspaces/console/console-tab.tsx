import { Component, type ReactNode } from "react";
import { Lifetime } from "../../../base";
import { CodeEditor } from "../../editor/code-editor";
import type { ResultHandlers } from "../../results/result-tab-view";
import { EditorStatus } from "../editor-status";
import { takeNames } from "../taking-names";
import type { ConsoleDocument } from "./console-document";
import { PromptBar } from "./prompt-bar";

/** A console on the screen, below the place that it is connected to. */
export class ConsoleTab extends Component<{ document: ConsoleDocument }> {
  private readonly lifetime = new Lifetime();
  private readonly status = new EditorStatus(() => {
    const { state } = this.props.document;
    return { state, language: state.model.getLanguageId() };
  });

  override componentDidMount(): void {
    const { document } = this.props;
    this.lifetime.own(this.status.end, takeNames(document.editor));
    this.status.update();
    document.greet();
  }

  override componentDidUpdate(): void {
    this.status.update();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { document } = this.props;
    const { editor, lineNumber, runBlock, selectSchema, state, work } = document;
    return (
      <div className="consoleTab">
        <PromptBar
          prompt={work.prompt}
          getSchemas={() => work.listSchemas()}
          onSelectSchema={selectSchema}
        />
        <CodeEditor
          ref={editor}
          savedState={state}
          autoFocus
          font={consoleFont}
          lineNumbers={lineNumber}
          onScriptExecution={runBlock}
          resultHandlers={readOnlyResults}
        />
      </div>
    );
  }
}

const consoleFont = { fontSize: 15, lineHeight: 24 };

/** What a console shows is never asked for again, nor changed. */
const readOnlyResults: ResultHandlers = {
  onPreviewChanges: async () => [],
  onCommitChanges: async () => ({ affectedRows: 0 }),
  onResultPageChange: async () => {},
};
