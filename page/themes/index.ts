import { abyssTheme } from "./abyss";
import { darkHighContrastTheme } from "./dark-high-contrast";
import { darkModernTheme } from "./dark-modern";
import { darkPlusTheme } from "./dark-plus";
import { darkVisualStudioTheme } from "./dark-visual-studio";
import { kimbieDarkTheme } from "./kimbie-dark";
import { lightHighContrastTheme } from "./light-high-contrast";
import { lightModernTheme } from "./light-modern";
import { lightPlusTheme } from "./light-plus";
import { lightVisualStudioTheme } from "./light-visual-studio";
import { monokaiTheme } from "./monokai";
import { monokaiDimmedTheme } from "./monokai-dimmed";
import { quietLightTheme } from "./quiet-light";
import { redTheme } from "./red";
import { solarizedDarkTheme } from "./solarized-dark";
import { solarizedLightTheme } from "./solarized-light";
import type { ThemeDocument } from "./theme-document";
import { tomorrowNightBlueTheme } from "./tomorrow-night-blue";

export * from "./app-colors";
export * from "./color-manipulator";
export * from "./css-color";
export * from "./theme-colors";
export type * from "./theme-document";
export { darkModernTheme, lightModernTheme };

/**
 * Every built-in theme in the order of the choice list. The two Modern themes complete the others of
 * their type, so each comes before them.
 */
export const builtInThemes: readonly ThemeDocument[] = [
  darkModernTheme,
  abyssTheme,
  darkHighContrastTheme,
  kimbieDarkTheme,
  monokaiTheme,
  monokaiDimmedTheme,
  darkPlusTheme,
  redTheme,
  solarizedDarkTheme,
  tomorrowNightBlueTheme,
  darkVisualStudioTheme,
  lightModernTheme,
  lightHighContrastTheme,
  lightPlusTheme,
  quietLightTheme,
  solarizedLightTheme,
  lightVisualStudioTheme,
];
