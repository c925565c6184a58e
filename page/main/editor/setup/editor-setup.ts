import { pageLanguages } from "../../../app/code-editor/language-loaders";
import { type ThemeChange, ThemeManager } from "../../../app/theme/theme-manager";
import { requisitions } from "../../../messaging";
import { monaco } from "../monaco";
import { shareMenus } from "./editor-menu";
import { editorTheme } from "./editor-theme";
import { registerProviders } from "./language-providers";

/** Tells the editor component about the page's languages and colours, once. */
export function setUpEditor(): void {
  shareMenus();
  for (const { loader, ...language } of pageLanguages) {
    monaco.languages.register(language);
    monaco.languages.onLanguage(language.id, async () => {
      const { conf, language: rules } = await loader();
      monaco.languages.setMonarchTokensProvider(language.id, rules);
      monaco.languages.setLanguageConfiguration(language.id, conf);
    });
  }
  registerProviders();
  // What it opens stands outside of the editors, and needs the colours there.
  document.body.classList.add("monaco-component");
  void requisitions.register("themeChanged", updateTheme);
  const { activeThemeSafe, activeThemeType, activeThemeValues } = ThemeManager.get;
  if (!activeThemeType || !activeThemeValues) return;
  updateTheme({ safeName: activeThemeSafe, type: activeThemeType, values: activeThemeValues });
}

function updateTheme({ safeName, type, values }: Omit<ThemeChange, "name">): boolean {
  monaco.editor.remeasureFonts();
  monaco.editor.defineTheme(safeName, editorTheme(values, type));
  monaco.editor.setTheme(safeName);
  return true;
}
