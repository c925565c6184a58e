import type { editor } from "monaco-editor";
import { isMac } from "../../base/platform";
import type { EditorExecutionOptions } from "./block-runs";
import { followChosenSuggestion } from "./completion/chosen-suggestion";
import { monaco } from "./monaco";

const { KeyCode, KeyMod } = monaco;

/** What the actions do to the editor that they belong to. */
export interface ActionTarget {
  run(options: EditorExecutionOptions): unknown;
  switchLanguage(language: string): unknown;
  navigateHistory(backwards: boolean): unknown;
  deleteWithin(command: string, direction: "left" | "right"): unknown;
  deleteLines(): unknown;
  jump(direction: "left" | "right"): unknown;
  selectAll(): unknown;
  save(saveAs: boolean): unknown;
  acceptSuggestion(): unknown;
  removeAllResults(): unknown;
  useNotebookAsTemplate(): unknown;
  appendFromTemplate(): unknown;
  focusResult(above: boolean): unknown;
}

interface EditorAction {
  id: string;
  label: string;
  keys?: number[];
  /** Group and order in the context menu. */
  menu?: [group: string, order?: number];
  /** The condition for the action, beside that the text has the focus and nothing covers it. */
  when?: string;
  run(target: ActionTarget): unknown;
}

/** Suggestions come by themselves while one types: they must not take a key that runs or saves. */
const inText = "editorTextFocus && !renameInputVisible && !inSnippetMode && !quickFixWidgetVisible";

const common: EditorAction[] = [
  {
    id: "executeCurrentStatement",
    label: "Execute Current Statement",
    keys: [KeyMod.Shift | KeyMod.CtrlCmd | KeyCode.Enter],
    menu: ["2_execution", 3],
    run: (target) => target.run({ atCaret: true }),
  },
  {
    id: "executeToText",
    label: "Execute and Print as Text",
    keys: [KeyMod.Alt | KeyCode.Enter],
    menu: ["2_execution", 4],
    run: (target) => target.run({ advance: true, asText: true }),
  },
  {
    id: "explainStatement",
    label: "Explain Statement",
    menu: ["2_execution", 5],
    run: (target) => target.run({ atCaret: true, advance: true, asText: true, explain: true }),
  },
  {
    id: "explainAnalyzeStatement",
    label: "Explain Analyze Statement",
    menu: ["2_execution", 6],
    run: (target) =>
      target.run({ atCaret: true, advance: true, asText: true, explainAnalyze: true }),
  },
  {
    id: "visualExplainStatement",
    label: "Visual Explain Statement",
    menu: ["3_execution", 1],
    run: (target) => target.run({ visualExplain: true }),
  },
  {
    id: "visualExplainAnalyzeStatement",
    label: "Visual Explain Analyze Statement",
    menu: ["3_execution", 2],
    run: (target) => target.run({ visualExplain: true, visualExplainAnalyze: true }),
  },
  {
    id: "save",
    label: "Save",
    keys: [KeyMod.CtrlCmd | KeyCode.KeyS],
    run: (target) => target.save(false),
  },
  {
    id: "saveAs",
    label: "Save As",
    keys: [KeyMod.CtrlCmd | KeyMod.Shift | KeyCode.KeyS],
    run: (target) => target.save(true),
  },
  {
    id: "selectAll",
    label: "Select All",
    keys: [KeyMod.CtrlCmd | KeyCode.KeyA],
    menu: ["9_cutcopypaste"],
    run: (target) => target.selectAll(),
  },
  {
    id: "removeAllResults",
    label: "Remove All Results",
    menu: ["3_results", 1],
    run: (target) => target.removeAllResults(),
  },
  {
    id: "focusExecutionBlockResultAbove",
    label: "Focus Execution Block Result Above",
    keys: [KeyMod.Alt | KeyCode.UpArrow],
    run: (target) => target.focusResult(true),
  },
  {
    id: "focusExecutionBlockResultBelow",
    label: "Focus Execution Block Result Below",
    keys: [KeyMod.Alt | KeyCode.DownArrow],
    run: (target) => target.focusResult(false),
  },
];

const mixed: EditorAction[] = [
  {
    id: "deleteBackwards",
    label: "Delete Backwards",
    keys: [KeyCode.Backspace, KeyMod.Shift | KeyCode.Backspace],
    run: (target) => target.deleteWithin("deleteLeft", "left"),
  },
  {
    id: "deleteForward",
    label: "Delete Forward",
    keys: [KeyCode.Delete],
    run: (target) => target.deleteWithin("deleteRight", "right"),
  },
  {
    id: "deleteWordBackwards",
    label: "Delete Word Backwards",
    keys: [(isMac ? KeyMod.Alt : KeyMod.CtrlCmd) | KeyCode.Backspace],
    run: (target) => target.deleteWithin("deleteWordLeft", "left"),
  },
  {
    id: "deleteWordForward",
    label: "Delete Word Forward",
    keys: [(isMac ? KeyMod.Alt : KeyMod.CtrlCmd) | KeyCode.Delete],
    run: (target) => target.deleteWithin("deleteWordRight", "right"),
  },
  {
    id: "deleteLinesWithin",
    label: "Delete Line in the Current Statement Block",
    keys: [KeyMod.CtrlCmd | KeyMod.Shift | KeyCode.KeyK],
    run: (target) => target.deleteLines(),
  },
  {
    id: "jumpToBlockStart",
    label: "Move Cursor to the Start of the Current Statement Block",
    keys: [KeyMod.CtrlCmd | KeyMod.WinCtrl | KeyCode.UpArrow],
    menu: ["navigation", 3],
    run: (target) => target.jump("left"),
  },
  {
    id: "jumpToBlockEnd",
    label: "Move Cursor to the End of the Current Statement Block",
    keys: [KeyMod.CtrlCmd | KeyMod.WinCtrl | KeyCode.DownArrow],
    menu: ["navigation", 4],
    run: (target) => target.jump("right"),
  },
  {
    id: "useNotebookAsTemplate",
    label: "Use Notebook as Template",
    menu: ["9_cutcopypaste", 5],
    run: (target) => target.useNotebookAsTemplate(),
  },
  {
    id: "appendFromTemplate",
    label: "Append Codeblock from Template",
    keys: [KeyMod.CtrlCmd | KeyMod.Alt | KeyCode.KeyP],
    menu: ["9_cutcopypaste", 6],
    run: (target) => target.appendFromTemplate(),
  },
];

/** With the keys that the welcome of a notebook names. */
const history: EditorAction[] = [
  {
    id: "notebookPreviousCommand",
    label: "Previous Command",
    keys: [KeyMod.CtrlCmd | KeyCode.UpArrow],
    menu: ["navigation", 1],
    when: "notebookCanGoBackInHistory",
    run: (target) => target.navigateHistory(true),
  },
  {
    id: "notebookNextCommand",
    label: "Next Command",
    keys: [KeyMod.CtrlCmd | KeyCode.DownArrow],
    menu: ["navigation", 2],
    when: "notebookCanGoForwardInHistory",
    run: (target) => target.navigateHistory(false),
  },
];

const languages = [
  ["sql", "SQL"],
  ["typescript", "TypeScript"],
  ["javascript", "JavaScript"],
] as const;

interface ActionScope {
  isMixed: boolean;
  hasHistory: boolean;
  allowedLanguages: readonly string[];
}

function actionsFor({ allowedLanguages, hasHistory, isMixed }: ActionScope): EditorAction[] {
  const run: EditorAction[] = [
    {
      id: "executeCurrentAndAdvance",
      label: isMixed ? "Execute Block and Advance" : "Execute Script",
      keys: [KeyMod.CtrlCmd | KeyCode.Enter],
      menu: ["2_execution", 1],
      run: (target) => target.run({ advance: isMixed }),
    },
    {
      id: "executeCurrent",
      label: isMixed ? "Execute Block" : "Execute Script and Move Cursor",
      keys: [KeyMod.Shift | KeyCode.Enter],
      menu: ["2_execution", 2],
      run: (target) => target.run({}),
    },
  ];
  const switches = languages.flatMap(([language, name], index): EditorAction[] => {
    if (!isMixed || !allowedLanguages.includes(language)) return [];
    return [
      {
        id: `switchTo${name}`,
        label: `Switch Language of Current Block to ${name}`,
        menu: ["3_language", 3 + index],
        run: (target) => target.switchLanguage(language),
      },
    ];
  });
  return [
    ...run,
    ...common,
    ...(isMixed ? mixed : []),
    ...(hasHistory ? history : []),
    ...switches,
  ];
}

/** Gives an editor its commands, with their keys and places in the context menu. */
export function addActions(
  component: editor.IStandaloneCodeEditor,
  target: ActionTarget,
  scope: ActionScope,
): void {
  // The component leaves its actions behind, and would never be let go with them.
  const add = (action: editor.IActionDescriptor) => {
    const added = component.addAction(action);
    component.onDidDispose(() => added.dispose());
  };
  for (const { id, keys, label, menu, run, when } of actionsFor(scope)) {
    add({
      id,
      label,
      keybindings: keys,
      // The command list has the focus itself, so that only keys can ask for the text's.
      precondition: when,
      keybindingContext: inText,
      contextMenuGroupId: menu?.[0],
      contextMenuOrder: menu?.[1],
      run: async () => void (await run(target)),
    });
  }
  followChosenSuggestion(component, "hasChosenSuggestion");
  add({
    id: "acceptSuggestion",
    label: "Accept Selected Suggestion",
    keybindings: [KeyCode.Enter, KeyMod.CtrlCmd | KeyCode.Enter],
    precondition: "suggestWidgetVisible && hasChosenSuggestion",
    run: () => void target.acceptSuggestion(),
  });
  // The component has this one already, but its command list leaves it out: keys alone never left a text.
  add({
    id: "toggleTabKeyMovesFocus",
    label: "Toggle Tab Key Moves Focus",
    keybindings: [(isMac ? KeyMod.WinCtrl | KeyMod.Shift : KeyMod.CtrlCmd) | KeyCode.KeyM],
    run: () => component.trigger("keyboard", "editor.action.toggleTabFocusMode", undefined),
  });
}
