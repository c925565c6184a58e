import { Component, type ReactNode } from "react";
import { CodeEditor } from "./code-editor";
import { createEditorState, disposeEditorState } from "./editor-model";

const scrollbar = { verticalScrollbarSize: 8, horizontalScrollbarSize: 8 };

/** A statement of the server's dialect to be read, as part of a form. Menus of the window don't mean it. */
export class SqlText extends Component<{ text: string }> {
  private readonly editorState = createEditorState(this.props.text, "ostra");

  override componentDidUpdate(): void {
    const { model } = this.editorState;
    if (model.getValue() !== this.props.text) model.setValue(this.props.text);
  }

  override componentWillUnmount(): void {
    disposeEditorState(this.editorState);
  }

  override render(): ReactNode {
    return (
      <CodeEditor
        savedState={this.editorState}
        readonly
        lineNumbers="off"
        lineDecorationsWidth={8}
        minimap={{ enabled: false }}
        scrollbar={scrollbar}
      />
    );
  }
}
