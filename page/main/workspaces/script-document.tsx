import type { ReactNode } from "react";
import type { DocumentPlace } from "../documents/open-document";
import { createEditorState } from "../editor/editor-model";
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

  protected override renderView(): ReactNode {
    return <ScriptEditor key={this.place.entry.id} document={this} />;
  }
}
