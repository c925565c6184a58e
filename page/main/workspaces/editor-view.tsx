import { Component, type ReactNode } from "react";
import { Lifetime } from "../../base";
import { CodeEditor, type CodeEditorProperties } from "../editor/code-editor";
import type { EditorDocument } from "./editor-document";
import { EditorStatus } from "./editor-status";
import { scriptRuntimeDeclarations } from "./scripts/runtime-declarations";
import { takeNames } from "./taking-names";

interface EditorViewProperties extends Partial<CodeEditorProperties> {
  document: EditorDocument;
  /** Of the text at the caret, as the status bar shows it. */
  languageText(): string;
}

/** The text of a document on the screen. */
export class EditorView extends Component<EditorViewProperties> {
  private readonly lifetime = new Lifetime();
  private readonly status = new EditorStatus(() => ({
    state: this.props.document.state,
    language: this.props.languageText(),
  }));

  override componentDidMount(): void {
    this.lifetime.own(
      this.status.end,
      takeNames(this.props.document.editor),
      this.props.document.page.work.rest.follow((code) =>
        this.props.document.editor.current?.addOrUpdateExtraLib(code, "kaloServiceSdk.d.ts"),
      ),
    );
    this.status.update();
  }

  override componentDidUpdate(): void {
    this.status.update();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { document, languageText: _, ...look } = this.props;
    const { mayLeave, noteChange, resultHandlers, runner, state } = document;
    return (
      <CodeEditor
        ref={document.editor}
        savedState={state}
        autoFocus
        allowSoftWrap
        scrollbar={scrollbar}
        canClose={mayLeave}
        onScriptExecution={runner.run}
        onExplainError={runner.explainError}
        onModelChange={noteChange}
        onSave={document.save}
        resultHandlers={resultHandlers}
        extraLibs={scriptLibraries}
        {...look}
      />
    );
  }
}

const scriptLibraries = [{ path: "runtime", code: scriptRuntimeDeclarations }];

const scrollbar = { verticalScrollbarSize: 12, horizontalScrollbarSize: 12 };
