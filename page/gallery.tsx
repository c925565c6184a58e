import { editor } from "monaco-editor";
import { createRoot } from "react-dom/client";
import { ThemeManager } from "./app/theme/theme-manager";
import { Gallery } from "./controls/gallery/gallery";

/** The development page of the control library, e.g. `gallery.html?theme=light&section=menus`. */
function showGallery(): void {
  // An editor brings the icon font and the colours of code into the page.
  editor.create(document.createElement("div"));

  const asked = new URLSearchParams(location.search).get("theme") ?? "dark";
  const theme = { dark: "Dark Modern", light: "Light Modern" }[asked] ?? asked;
  applyTheme(theme);
  createRoot(document.getElementById("root") as HTMLElement).render(
    <Gallery theme={theme} themes={ThemeManager.get.installedThemes} onThemeChange={applyTheme} />,
  );
}

function applyTheme(name: string): void {
  ThemeManager.get.switchTheme(name);
  editor.setTheme(ThemeManager.get.activeThemeType === "dark" ? "vs-dark" : "vs");
}

showGallery();
