/** Window background until the page has drawn its own. */
export function windowBackground(isDark: boolean) {
  return isDark ? "#181818" : "#f6f8fa";
}

/** The system's appearance as a theme that a page can take over. */
export function buildHostThemeData(isDark: boolean) {
  const name = isDark ? "Dark Modern" : "Light Modern";
  return {
    themeClass: name,
    themeName: name,
    themeId: isDark ? "desktop-dark-modern" : "desktop-light-modern",
    css: declarations
      .map(([property, dark, light = dark]) => `--vscode-${property}: ${isDark ? dark : light}`)
      .join("; "),
  };
}

/** Property, value in dark, value in light where it differs. */
const declarations: [property: string, dark: string, light?: string][] = [
  ["font-family", "-apple-system, BlinkMacSystemFont, 'Segoe UI', sans-serif"],
  ["font-size", "13px"],
  ["font-weight", "400"],
  ["editor-font-family", "'SFMono-Regular', Consolas, 'Liberation Mono', monospace"],
  ["editor-font-size", "13px"],
  ["foreground", "#d4d4d4", "#24292f"],
  ["editor-foreground", "#d4d4d4", "#24292f"],
  ["editor-background", "#1f1f1f", "#ffffff"],
  ["sideBar-background", "#181818", "#f6f8fa"],
  ["panel-background", "#1f1f1f", "#ffffff"],
  ["titleBar-activeBackground", "#181818", "#f6f8fa"],
  ["titleBar-activeForeground", "#f4f4f4", "#24292f"],
];
