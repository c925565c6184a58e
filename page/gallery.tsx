import { createRoot } from "react-dom/client";
import { installCodiconStyles } from "./app/start/icon-font";
import { ThemeManager } from "./app/theme/theme-manager";
import { registerTokenColorSource } from "./controls/code-colors";
import { Gallery } from "./controls/gallery/gallery";
import { installControls } from "./controls/install-controls";

/** The development page of the control library, e.g. `gallery.html?theme=light&section=menus`. */
function showGallery(): void {
  const asked = new URLSearchParams(location.search).get("theme") ?? "dark";
  const theme = { dark: "Dark Modern", light: "Light Modern" }[asked] ?? asked;
  const themes = ThemeManager.get;
  const applyTheme = (name: string) => themes.switchTheme(name);
  installCodiconStyles();
  installControls();
  registerTokenColorSource((scope) => themes.getTokenForegroundColor(scope));
  applyTheme(theme);
  createRoot(document.getElementById("root") as HTMLElement).render(
    <Gallery theme={theme} themes={themes.installedThemes} onThemeChange={applyTheme} />,
  );
}

showGallery();
