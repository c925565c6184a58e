import { editor } from "monaco-editor";
import { createRoot } from "react-dom/client";
import { Gallery } from "./controls/gallery/gallery";
import {
  appColorDefaults,
  colorAdjustments,
  darkModernTheme,
  lightModernTheme,
  type ThemeType,
} from "./themes";

/** The development page of the control library: `gallery.html?theme=light`. */
function showGallery(): void {
  const type = new URLSearchParams(location.search).get("theme") === "light" ? "light" : "dark";
  applyTheme(type);
  // An editor brings the icon font and the colours of code into the page.
  editor.create(document.createElement("div"), { theme: type === "dark" ? "vs-dark" : "vs" });
  createRoot(document.getElementById("root") as HTMLElement).render(
    <Gallery theme={type} onThemeChange={applyTheme} />,
  );
}

/** Colours derived by arithmetic are left to the theme manager; here they equal their base. */
function applyTheme(type: ThemeType): void {
  const theme = type === "dark" ? darkModernTheme : lightModernTheme;
  const colors: Record<string, string> = { ...appColorDefaults[type], ...theme.colors };
  for (const [key, entry] of Object.entries(colorAdjustments)) {
    const base = typeof entry === "string" ? entry.slice(1) : entry.baseColorKey;
    colors[key] ??= colors[base];
  }

  document.body.setAttribute("theme", type);
  for (const [key, color] of Object.entries(colors)) {
    document.documentElement.style.setProperty(`--${key.replaceAll(".", "-")}`, color);
  }
}

showGallery();
