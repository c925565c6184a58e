import * as monaco from "monaco-editor";
import { createEditorWorker } from "../../app/code-editor/editor-workers";

window.MonacoEnvironment = { getWorker: (_, label) => createEditorWorker(label) };

export { monaco };
