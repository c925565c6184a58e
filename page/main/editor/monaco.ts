import * as monaco from "monaco-editor";
import { createEditorWorker } from "../../app/code-editor/editor-workers";
import { ThemeManager } from "../../app/theme/theme-manager";
import { requisitions } from "../../messaging";

window.MonacoEnvironment = { getWorker: (_, label) => createEditorWorker(label) };

// Keys of the Run menu. The editor would use them up to insert lines, and the menu hear nothing.
const { KeyCode, KeyMod } = monaco;
const runKeys = [
  KeyMod.CtrlCmd | KeyCode.Enter,
  KeyMod.CtrlCmd | KeyMod.Shift | KeyCode.Enter,
  KeyMod.Alt | KeyCode.Enter,
];
monaco.editor.addKeybindingRules(runKeys.map((keybinding) => ({ keybinding, command: null })));

function followTheme(): boolean {
  const themes = ThemeManager.get;
  const style = getComputedStyle(document.documentElement);
  const color = (name: string) => style.getPropertyValue(`--${name.replace(".", "-")}`).trim();
  const names = ["editor.background", "editor.foreground", "editorLineNumber.foreground"];
  monaco.editor.defineTheme("page", {
    base: themes.activeThemeType === "light" ? "vs" : "vs-dark",
    inherit: true,
    colors: Object.fromEntries(
      names.flatMap((name) => (/^#/.test(color(name)) ? [[name, color(name)]] : [])),
    ),
    rules: ["keyword", "string", "number", "comment"].flatMap((token) => {
      const foreground = themes.getTokenForegroundColor(token)?.replace("#", "");
      return foreground ? [{ token, foreground }] : [];
    }),
  });
  monaco.editor.setTheme("page");
  return false;
}
void requisitions.register("themeChanged", followTheme);
followTheme();

export { monaco };
