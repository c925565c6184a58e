import type { editor } from "monaco-editor";
import { formatColor, parseColor, type ThemeDocument, type ThemeType } from "../../../themes";

/** A theme of the page as one of the editor component. */
export function editorTheme(
  { colors = {}, tokenColors = [] }: ThemeDocument,
  type: ThemeType,
): editor.IStandaloneThemeData {
  return {
    base: type === "light" ? "vs" : "vs-dark",
    inherit: false,
    colors: {
      ...Object.fromEntries(
        Object.entries(colors).map(([name, color]) => [name, hexColor(color)!]),
      ),
      // Themes that name none would have a stripe in the colour of another one.
      "editorGutter.background": "#00000000",
    },
    rules: tokenColors.flatMap(({ scope = [], settings }) => {
      const { background, fontStyle, foreground } = settings;
      const style = {
        foreground: hexColor(foreground),
        background: hexColor(background),
        fontStyle: fontStyle?.trim(),
      };
      const scopes = typeof scope === "string" ? scope.split(",") : scope;
      return scopes.map((token) => ({ token: token.trim(), ...style }));
    }),
  };
}

function hexColor(color?: string): string | undefined {
  return color ? formatColor(parseColor(color)) : undefined;
}
