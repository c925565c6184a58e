import type { IPosition } from "monaco-editor";
import type { EditorExecutionOptions } from "./block-runs";
import type { ExecutionContext } from "./blocks/execution-context";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** Tells the host that a text is being worked on. */
    editorChanged: undefined;
    editorCaretMoved: IPosition;
    /** The block, by its id, has begun to wait, to load or to rest. */
    editorContextStateChanged: string;
    /** All statements of the block, by its id, have been checked. */
    editorValidationDone: string;
    /** A block is being laid out, until this settles. */
    editorFormats: Promise<unknown>;

    /** Wishes to the editor on the screen. */
    editorExecute: EditorExecutionOptions;
    editorExecuteSelectedOrAll: EditorExecutionOptions;
    editorVisualExplain: Pick<EditorExecutionOptions, "visualExplainAnalyze">;
    editorFind: undefined;
    editorFormat: undefined;
    /** Runs a statement in a new script, with its result in place of the text. */
    editorRunScript: { caption: string; content: string };
    editorSelectStatement: { contextId: string; statementIndex: number };
    /** Takes the keys behind what is selected, which stays. */
    editorTakeKeys: undefined;

    /** A command of the editor that its host or its owner is to carry out on a block. */
    editorExecuteOnHost: EditorExecutionOptions & { code: string; language: string };
    editorRunCommand: { command: string; context: ExecutionContext };
  }
}
