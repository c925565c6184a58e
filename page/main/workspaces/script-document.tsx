import type { ReactNode } from "react";
import type { DocumentPlace } from "../documents/open-document";
import { createEditorState } from "../editor/editor-model";
import { monaco } from "../editor/monaco";
import { copyLongText } from "../editor/text-copy";
import { contextOptions, EditorDocument } from "./editor-document";
import { ScriptEditor } from "./script-editor";

/** A script: one block in one language. */
export class ScriptDocument extends EditorDocument {
  constructor(place: DocumentPlace) {
    const { options, sqlDialect } = contextOptions(place);
    const language = place.entry.language ?? sqlDialect;
    super(place, createEditorState(place.content?.text ?? "", language, options));
    this.file.copy = () => copyLongText(this.state.model);
  }

  takeLanguage(language: string): void {
    this.place.entry.language = language;
    monaco.editor.setModelLanguage(this.state.model, language);
    void this.contexts.switchContextLanguage(0, language);
  }

  protected override renderView(): ReactNode {
    return <ScriptEditor key={this.place.entry.id} document={this} />;
  }
}
