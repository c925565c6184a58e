import {
  appColorDefaults,
  editorPromptColors,
  fixedColorReferences,
  migrationColors,
} from "./app-colors";
import { ColorManipulator } from "./color-manipulator";
import { isValidColor } from "./css-color";
import { darkModernTheme } from "./dark-modern";
import { lightModernTheme } from "./light-modern";
import type { ThemeDocument, ThemeFont, ThemeType } from "./theme-document";

type Colors = Record<string, string>;

const manipulator = new ColorManipulator();

export function themeTypeOf({ name, type }: ThemeDocument): ThemeType {
  if (name === "vscode-high-contrast") return "dark";
  if (name === "vscode-high-contrast-light") return "light";
  if (type) return type === "dark" ? "dark" : "light";
  return /dark/i.test(name) ? "dark" : "light";
}

/** The colours that complete every theme of a type: those of its Modern theme, themselves completed. */
const modernColors: Partial<Record<ThemeType, Colors>> = {};

function defaultColors(type: ThemeType): Colors {
  const modern = type === "dark" ? darkModernTheme : lightModernTheme;
  modernColors[type] ??= complete(modern.colors ?? {}, modern.colors ?? {}, type);
  return modernColors[type];
}

/** The theme's own colours, completed by derived colours and the defaults of its type. */
export function completeColors(document: ThemeDocument): Colors {
  const type = themeTypeOf(document);
  const modern = type === "dark" ? darkModernTheme : lightModernTheme;
  if (document === modern) return defaultColors(type);
  return complete(document.colors ?? {}, defaultColors(type), type);
}

function complete(own: Colors, modern: Colors, type: ThemeType): Colors {
  const defaults = {
    ...editorPromptColors,
    ...appColorDefaults[type],
    ...modern,
    ...migrationColors,
  };
  const theme = { ...defaults, ...own };
  return {
    ...defaults,
    ...manipulator.getAdjustedColors(theme, fixedColorReferences, type),
    ...manipulator.getAdjustedColors(theme, manipulator.colorAdjustments, type),
    ...own,
  };
}

/** "editor.background" becomes "--editor-background". */
export function themeValueNameToCssVariable(key: string): string {
  return `--${key.replaceAll(".", "-")}`;
}

/** The style sheet that gives the page its colours and fonts. */
export function themeStyleSheet(colors: Colors, font?: ThemeFont): string {
  // Themes come from users too: nothing but plain colours may reach the page's style sheet.
  const safe = Object.entries(colors).filter(
    ([key, value]) => /^[a-z\d.]+$/i.test(key) && isValidColor(value),
  );
  const variables = { ...fontVariables(font), ...Object.fromEntries(safe) };
  const lines = Object.entries(variables).map(
    ([key, value]) => `\t${themeValueNameToCssVariable(key)}: ${value};\n`,
  );
  return `:root {\n${lines.join("")}}\n`;
}

export function fontVariables(font: ThemeFont = {}): Record<string, string> {
  const optional = {
    "vyr-monospace-font-size": font.editorFontSize,
    "vyr-monospace-font-weight": font.editorFontWeight,
  };
  return {
    "vyr-standard-font-family": font.fontFamily ?? "'Helvetica Neue', Helvetica, Arial, sans-serif",
    "vyr-standard-font-weight": font.fontWeight ?? "400",
    "vyr-monospace-font-family":
      font.editorFontFamily ?? "'SourceCodePro+Powerline+Awesome+Ostra', monospace",
    "vyr-standard-font-size": font.fontSize ?? "14px",
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== undefined)),
  };
}
