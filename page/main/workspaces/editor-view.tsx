import { Component, createRef, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { Lifetime } from "../../base";
import { Orientation, SplitContainer } from "../../controls";
import { monaco } from "../editor/monaco";
import { ResultTabView } from "../results/result-tab-view";
import type { EditorDocument } from "./editor-document";
import "./editor-view.css";

/** Shows a script with its results below, or a notebook with them between its blocks. */
export class EditorView extends Component<{ document: EditorDocument }> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    const { document } = this.props;
    const editor = monaco.editor.create(this.hostRef.current!, {
      model: document.model,
      automaticLayout: true,
      minimap: { enabled: false },
      fontSize: 12,
      lineHeight: 18,
      glyphMargin: false,
      folding: false,
      lineNumbersMinChars: 4,
      lineDecorationsWidth: 28,
      scrollBeyondLastLine: false,
      renderLineHighlight: "none",
      padding: { top: 8 },
    });
    document.editor = editor;
    const zones = () => (document.isNotebook ? document.contexts.map(({ zone }) => zone) : []);
    // The scroll position counts the heights of the zones: they come before it and go after it.
    for (const zone of zones()) zone.attach(editor);
    this.lifetime.own(
      () => editor.dispose(),
      () => {
        for (const zone of zones()) zone.detach();
      },
      () => {
        document.viewState = editor.saveViewState();
        document.editor = undefined;
      },
    );
    if (document.viewState) editor.restoreViewState(document.viewState);
    editor.focus();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { commitChanges, contexts, isNotebook } = this.props.document;
    const text = <div ref={this.hostRef} className="codeEditor" />;
    const results = contexts.map(({ id, results }) => (
      <ResultTabView key={id} results={results} onCommitChanges={commitChanges} />
    ));
    if (isNotebook) {
      return (
        <div className="notebook">
          {text}
          {contexts.map(({ id, zone }, index) => createPortal(results[index], zone.target, id))}
        </div>
      );
    }
    return (
      <SplitContainer
        className="scriptEditor"
        orientation={Orientation.TopDown}
        panes={[
          { id: "editorPane", stretch: true, resizable: true, minSize: 100, content: text },
          { id: "resultPane", stretch: true, minSize: 100, content: results[0] },
        ]}
      />
    );
  }
}
