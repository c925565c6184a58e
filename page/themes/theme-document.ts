/** A colour theme: built in, added by the user, or handed over by an embedding host. */
export interface ThemeDocument {
  $schema?: string;
  /** The name shown in the choice list, which is also the theme's key. */
  name: string;
  type?: string;
  colors?: Record<string, string>;
  tokenColors?: TokenRule[];
  /** The older name of `tokenColors`. */
  settings?: TokenRule[];
  /** A reference to another file, which a page cannot follow. */
  include?: string;
  font?: ThemeFont;
}

export type ThemeType = "dark" | "light";

export interface TokenRule {
  name?: string;
  /** Selectors as a list, or as one text with commas between them. */
  scope?: string | string[];
  settings: { foreground?: string; background?: string; fontStyle?: string };
}

export interface ThemeFont {
  fontFamily?: string;
  fontWeight?: string;
  fontSize?: string;
  editorFontFamily?: string;
  editorFontSize?: string;
  editorFontWeight?: string;
}

/** For editing tools only. */
export const colorThemeSchema = "ostra-davenloft/color-theme";
