import type { editor } from "monaco-editor";
import { codeEditorDefaults } from "../../app/code-editor/language-records";
import { isLong, marksOfText } from "./long-texts";

/** How the owner of an editor wants it to look and behave. */
export interface EditorLook {
  readonly?: boolean;
  /** Follows the setting for word wrap. */
  allowSoftWrap?: boolean;
  detectLinks?: boolean;
  useTabStops?: boolean;
  showIndentGuides?: boolean;
  lineNumbers?: editor.LineNumbersType;
  lineDecorationsWidth?: number;
  renderLineHighlight?: "none" | "gutter" | "line" | "all";
  font?: Pick<
    editor.IEditorOptions,
    "fontFamily" | "fontWeight" | "fontSize" | "lineHeight" | "letterSpacing"
  >;
  minimap?: editor.IEditorMinimapOptions;
  scrollbar?: editor.IEditorScrollbarOptions;
  suggest?: editor.ISuggestOptions;
}

type ReadSetting = <Value>(path: string, defaultValue: Value) => Value;

/** The options that follow a setting, by the settings that they follow. */
export function optionsFromSettings(
  read: ReadSetting,
  { allowSoftWrap, minimap }: EditorLook,
  model: editor.ITextModel,
): editor.IEditorOptions {
  const showsHidden = read("editor.showHidden", false);
  const hasMinimap = read("editor.showMinimap", true) && read("dbEditor.useMinimap", false);
  const wordWrap = allowSoftWrap && !isLong(model) ? read("editor.wordWrap", "off") : "off";
  return {
    wordWrap,
    // For screen readers, the component would wrap the long lines of a dump all the same, for a minute.
    wordWrapOverride1: wordWrap === "off" ? "off" : "inherit",
    wordWrapColumn: read("editor.wordWrapColumn", 120),
    // It would look for other forms of what is pasted, and drop all of it when the user types on meanwhile.
    pasteAs: { enabled: false },
    renderWhitespace: showsHidden ? "all" : "none",
    renderControlCharacters: showsHidden,
    ...marksOfText(model, { ...minimap, enabled: hasMinimap }),
  };
}

export function editorOptions(
  look: EditorLook,
  isMixed: boolean,
  isTerminal: boolean,
): editor.IStandaloneEditorConstructionOptions {
  return {
    readOnly: look.readonly,
    // Menus, hovers and suggestions may reach beyond a small editor.
    fixedOverflowWidgets: true,
    wrappingIndent: "indent",
    wrappingStrategy: "advanced",
    cursorSurroundingLines: 2,
    find: {
      seedSearchStringFromSelection: "selection",
      autoFindInSelection: "never",
      addExtraSpaceOnTop: false,
    },
    fontLigatures: true,
    fontFamily: "var(--vyr-monospace-font-family)",
    fontSize: 12,
    lineHeight: 18,
    ...look.font,
    links: look.detectLinks ?? codeEditorDefaults.detectLinks,
    contextmenu: !isTerminal,
    suggest: look.suggest ?? { preview: false },
    // What stands in a text was typed. Only a selection gets brackets around it.
    autoClosingBrackets: "never",
    autoClosingComments: "never",
    autoClosingQuotes: "never",
    autoSurround: "brackets",
    // The mixed language counts as a string, where nothing would be suggested while letters are typed.
    quickSuggestions: true,
    wordBasedSuggestions: "off",
    // Its words name a setting that is not there.
    hover: { showLongLineWarning: false },
    emptySelectionClipboard: false,
    occurrencesHighlight: "off",
    // Twice on a value is meant for that value, also for the first one in a list.
    doubleClickSelectsBlock: false,
    codeLens: !isMixed,
    folding: !isMixed,
    showFoldingControls: "always",
    glyphMargin: false,
    lightbulb: { enabled: "off" as editor.ShowLightbulbIconMode },
    guides: { indentation: look.showIndentGuides ?? false },
    renderLineHighlight: look.renderLineHighlight ?? "none",
    useTabStops: look.useTabStops ?? codeEditorDefaults.useTabStops,
    scrollbar: look.scrollbar,
    lineNumbers: look.lineNumbers ?? codeEditorDefaults.lineNumbers,
    lineNumbersMinChars: isMixed ? 5 : 4,
    lineDecorationsWidth: look.lineDecorationsWidth ?? (isMixed ? 49 : 20),
    // A text may hold any of them. The editor would ask, and take them out.
    unusualLineTerminators: "off",
    // Only what the user has chosen: see `followChosenSuggestion`.
    acceptSuggestionOnEnter: "off",
    scrollBeyondLastLine: false,
    // The indentation of SQL tells nothing of what a line belongs to.
    stickyScroll: { enabled: false },
    padding: { top: 8, bottom: 8 },
    "semanticHighlighting.enabled": true,
  };
}
