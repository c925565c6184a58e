import { StandaloneServices } from "monaco-editor/editor/standalone/browser/standaloneServices";
import { IConfigurationService } from "monaco-editor/platform/configuration/common/configuration";
import { pageLanguages } from "../../../app/code-editor/language-loaders";
import { type ThemeChange, ThemeManager } from "../../../app/theme/theme-manager";
import { requisitions } from "../../../messaging";
import { monaco } from "../monaco";
import { shareMenus } from "./editor-menu";
import { editorTheme } from "./editor-theme";
import { registerProviders } from "./language-providers";
import { takePiecesWhole } from "./typed-pieces";

/** Tells the editor component about the page's languages and colours, once. */
export function setUpEditor(): void {
  shareMenus();
  takePiecesWhole();
  // All texts begin with the same indentation. To guess one, the component would read ten thousand lines.
  StandaloneServices.get(IConfigurationService).updateValue("editor.detectIndentation", false);
  for (const { loader, ...language } of pageLanguages) {
    monaco.languages.register(language);
    monaco.languages.onLanguage(language.id, async () => {
      const { conf, language: rules } = await loader();
      monaco.languages.setMonarchTokensProvider(language.id, rules);
      monaco.languages.setLanguageConfiguration(language.id, conf);
    });
  }
  registerProviders();
  // That of the menu bar. The component has another one on Linux.
  monaco.editor.addKeybindingRule({
    keybinding: monaco.KeyMod.Shift | monaco.KeyMod.Alt | monaco.KeyCode.KeyF,
    command: "editor.action.formatDocument",
    when: "editorTextFocus && !editorReadonly",
  });
  // What it opens stands outside of the editors, and needs the colours there.
  document.body.classList.add("monaco-component");
  void requisitions.register("themeChanged", updateTheme);
  // The component has followed the system by then, and forgotten the theme.
  forcedColors.addEventListener("change", takeTheme);
  takeTheme();
}

const forcedColors = matchMedia("(forced-colors: active)");

function takeTheme(): void {
  const {
    activeThemeSafe: safeName,
    activeThemeType: type,
    activeThemeValues: values,
  } = ThemeManager.get;
  if (type && values) updateTheme({ safeName, type, values });
}

function updateTheme({ safeName, type, values }: Omit<ThemeChange, "name">): boolean {
  monaco.editor.remeasureFonts();
  monaco.editor.defineTheme(safeName, editorTheme(values, type));
  const highContrast = type === "light" ? "hc-light" : "hc-black";
  monaco.editor.setTheme(forcedColors.matches ? highContrast : safeName);
  return true;
}
