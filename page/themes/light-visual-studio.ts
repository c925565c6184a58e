import { colorThemeSchema, type ThemeDocument } from "./theme-document";

export const lightVisualStudioTheme: ThemeDocument = {
  $schema: colorThemeSchema,
  name: "Light (Visual Studio)",
  type: "light",
  colors: {
    "editor.background": "#ffffff",
    "editor.foreground": "#000000",
    "list.dropBackground": "#d6ebff",
    "sideBar.background": "#f3f3f3",
  },
  tokenColors: [
    {
      scope: [
        "meta.embedded",
        "source.groovy.embedded",
        "string meta.image.inline.markdown",
        "variable.legacy.builtin.python",
      ],
      settings: { foreground: "#000000" },
    },
    { scope: "emphasis", settings: { fontStyle: "italic" } },
    { scope: "strong", settings: { fontStyle: "bold" } },
    { scope: "comment", settings: { foreground: "#008000" } },
    { scope: "constant.language", settings: { foreground: "#0000FF" } },
    { scope: "constant.numeric", settings: { foreground: "#098658" } },
    { scope: "invalid", settings: { foreground: "#CD3131" } },
    { scope: "storage", settings: { foreground: "#0000FF" } },
    { scope: "storage.type", settings: { foreground: "#0000FF" } },
    { scope: "string", settings: { foreground: "#A31515" } },
    { scope: "string.regexp", settings: { foreground: "#811F3F" } },
    { scope: "keyword", settings: { foreground: "#0000FF" } },
    { scope: "keyword.control", settings: { foreground: "#0000FF" } },
    { scope: "keyword.operator", settings: { foreground: "#000000" } },
    { scope: "variable.language", settings: { foreground: "#0000FF" } },
    { scope: "token.info-token", settings: { foreground: "#316BCD" } },
    { scope: "token.warn-token", settings: { foreground: "#CD9731" } },
    { scope: "token.error-token", settings: { foreground: "#CD3131" } },
    { scope: "token.debug-token", settings: { foreground: "#800080" } },
  ],
};
