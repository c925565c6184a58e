import type { ReactNode } from "react";
import type { HubHandlers } from "../../messaging";
import type { DocumentPlace } from "../documents/open-document";
import { createEditorState } from "../editor/editor-model";
import { contextOptions, EditorDocument } from "./editor-document";
import { ScriptEditor } from "./script-editor";

/** A script: one block in one language. */
export class ScriptDocument extends EditorDocument {
  constructor(place: DocumentPlace) {
    const { options, sqlDialect } = contextOptions(place);
    const language = place.entry.language ?? sqlDialect;
    super(place, createEditorState(place.content?.text ?? "", language, options));
  }

  override get requests(): HubHandlers {
    return { ...super.requests, editorRunCode: this.runCode };
  }

  /** Shows what a text answers in the pane below, and leaves the script as it is. */
  private readonly runCode: NonNullable<HubHandlers["editorRunCode"]> = async ({ code }) => {
    const block = this.contexts.last;
    if (!block.isSQLLike || this.runner.isRunning(block)) return false;
    if (await this.mayLeave(block)) void this.runner.run(block, { sourceText: code });
    return true;
  };

  protected override renderView(): ReactNode {
    return <ScriptEditor key={this.place.entry.id} document={this} />;
  }
}
