import type { DocumentContent, DocumentFile } from "../documents/open-document";
import type { EditorModel } from "../editor/editor-model";

/** A text with the file that it comes from, if there is one. As it stands now it counts as saved. */
export const editedFile = (model: EditorModel, content?: DocumentContent): DocumentFile => ({
  fileName: content?.fileName,
  fingerprint: content?.fingerprint,
  get version() {
    return model.getAlternativeVersionId();
  },
  savedVersion: model.getAlternativeVersionId(),
  content: () => model.getValue(),
});
