import { Component, createRef, type ReactNode } from "react";
import { Lifetime } from "../../base";
import { Assets, IconButton, Toolbar } from "../../controls";
import { desktopCommandRegistry, type HubHandlers } from "../../messaging";
import type {
  DocumentFile,
  DocumentStatus,
  OpenDocument,
  StandalonePlace,
  ToolbarItems,
} from "../documents/open-document";
import type { StandaloneDocumentEntry } from "../documents/open-document-entry";
import { CodeEditor } from "../editor/code-editor";
import { createEditorState, disposeEditorState, type EditorState } from "../editor/editor-model";
import { editedFile } from "./edited-file";
import { EditorStatus } from "./editor-status";
import { takeNames } from "./taking-names";
import "./simple-editor.css";

/** A text that belongs to no connection. Nothing in it runs. */
export class TextDocument implements OpenDocument {
  readonly state: EditorState;
  readonly file: DocumentFile;
  /** While the document is shown. */
  readonly editor = createRef<CodeEditor>();

  constructor(readonly place: StandalonePlace) {
    const { content, entry } = place;
    const { language } = entry as StandaloneDocumentEntry;
    this.state = createEditorState(content?.text ?? "", language);
    this.file = editedFile(this.state.model, content);
  }

  get status(): DocumentStatus {
    const { savedVersion, version } = this.file;
    return { isDirty: version !== savedVersion, isBusy: false, canExecute: false };
  }

  get requests(): HubHandlers | undefined {
    const { editorFind } = this.editor.current?.requests ?? {};
    return { editorFind };
  }

  render = (toolbar: ToolbarItems): ReactNode => (
    <SimpleEditor key={this.place.entry.id} document={this} toolbar={toolbar} />
  );

  focus(): void {
    this.editor.current?.focus();
  }

  async end(): Promise<void> {
    disposeEditorState(this.state);
  }
}

/** A plain text with a button that saves it. */
class SimpleEditor extends Component<{ document: TextDocument; toolbar: ToolbarItems }> {
  private readonly lifetime = new Lifetime();
  private readonly status = new EditorStatus(() => {
    const { editor, state } = this.props.document;
    const caret = editor.current?.backend?.getPosition();
    return { state, language: state.model.getLanguageId(), caret };
  });

  override componentDidMount(): void {
    this.lifetime.own(this.status.end, takeNames(this.props.document.editor));
    this.status.update();
  }

  override componentDidUpdate(): void {
    this.status.update();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { document, toolbar } = this.props;
    return (
      <div className="simpleEditor">
        <Toolbar id="simpleEditorToolbar" dropShadow={false}>
          {toolbar.navigation}
          <IconButton
            id="itemSaveButton"
            icon={Assets.toolbar.saveIcon}
            tooltip="Save To File"
            style={{ marginLeft: 4 }}
            onClick={() => void desktopCommandRegistry.execute("file.save")}
          />
        </Toolbar>
        <CodeEditor
          ref={document.editor}
          savedState={document.state}
          autoFocus
          allowSoftWrap
          minimap={{ enabled: true }}
          font={{ lineHeight: 24 }}
          scrollbar={scrollbar}
          onModelChange={document.place.changed}
          onSave={(saveAs) => desktopCommandRegistry.execute(saveAs ? "file.saveAs" : "file.save")}
        />
      </div>
    );
  }
}

const scrollbar = { verticalScrollbarSize: 16, horizontalScrollbarSize: 16 };
