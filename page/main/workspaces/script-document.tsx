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

  async takeLanguage(language: string): Promise<void> {
    const [block] = this.contexts.content;
    // The result goes with the former language, and so do changes of its rows.
    if (block.language === language || !(await this.mayLeave(block))) return;
    this.place.entry.language = language;
    monaco.editor.setModelLanguage(this.state.model, language);
    await this.contexts.switchContextLanguage(0, language);
    this.place.changed();
  }

  protected override renderView(): ReactNode {
    return <ScriptEditor key={this.place.entry.id} document={this} />;
  }
}
