import { errorText, isEmbedded, ui } from "../../base";
import { requisitions } from "../../messaging";
import {
  builtInThemes,
  ColorManipulator,
  completeColors,
  darkModernTheme,
  fontVariables,
  isValidColor,
  lightModernTheme,
  parseColor,
  type ThemeDocument,
  type ThemeFont,
  type ThemeType,
  themeStyleSheet,
  themeTypeOf,
  themeValueNameToCssVariable,
} from "../../themes";
import { Settings } from "../settings/settings";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    themeChanged: ThemeChange;
    /** The colours of a host that brings its own. */
    hostThemeChange: HostTheme;
  }
}

interface ThemeDefinition {
  type: ThemeType;
  css(): string;
  json(): ThemeDocument;
}

/** What "themeChanged" tells. */
export interface ThemeChange {
  /** The user's choice, which may be "Auto". */
  name: string;
  safeName: string;
  type: ThemeType;
  /** The theme that is really shown. */
  values: ThemeDocument;
}

export interface HostTheme {
  /** Declarations as in a style sheet. */
  css: string;
  themeClass: string;
}

const lightQuery = "(prefers-color-scheme: light)";

/** Gives the page its colours, follows the system and the user's choice, and tells of every switch. */
export class ThemeManager {
  private static instance?: ThemeManager;

  readonly colorManipulator = new ColorManipulator();
  readonly themeDefinitions = new Map<string, ThemeDefinition>();
  readonly themeStyleElement = document.createElement("style");

  private currentTheme = "";
  private safeThemeName = "";
  /** The manager writes the theme settings itself: no change of the user's. */
  private updating = false;
  /** An embedding application rules the colours; the user's theme settings count no more. */
  private hostThemeActive = false;

  static get get(): ThemeManager {
    ThemeManager.instance ??= new ThemeManager();
    return ThemeManager.instance;
  }

  private constructor() {
    for (const theme of isEmbedded() ? [darkModernTheme, lightModernTheme] : builtInThemes) {
      this.loadThemeDetails(theme);
    }
    this.themeStyleElement.id = "theme-colors";
    document.head.prepend(this.themeStyleElement);
    this.updating = true;
    this.switchTheme(startTheme());
    this.updating = false;
    matchMedia(lightQuery).addEventListener("change", this.handleOSThemeChange);
    void requisitions.register("settingsChanged", this.settingsChanged);
  }

  get installedThemes(): string[] {
    return [...this.themeDefinitions.keys()];
  }

  get activeTheme(): string {
    return this.currentTheme;
  }

  set activeTheme(name: string) {
    if (name === this.currentTheme) return;
    this.switchTheme(name);
    this.updateSettings();
  }

  /** The current name, fit for an identifier. */
  get activeThemeSafe(): string {
    return this.safeThemeName;
  }

  get activeThemeValues(): ThemeDocument | undefined {
    return this.shownTheme?.json();
  }

  get activeThemeType(): ThemeType | undefined {
    return this.shownTheme?.type;
  }

  /** The colour of a token type: the longest selector that begins it wins, then the first rule. */
  getTokenForegroundColor(scope: string): string | undefined {
    let best: { selector: string; color: string } | undefined;
    const theme = this.activeThemeValues;
    for (const { scope: scopes = [], settings } of theme?.tokenColors ?? theme?.settings ?? []) {
      const color = settings.foreground;
      if (!color) continue;
      for (const selector of typeof scopes === "string" ? scopes.split(",") : scopes) {
        const matches = scope.startsWith(selector.trim());
        if (matches && (!best || selector.length > best.selector.length))
          best = { selector, color };
      }
    }
    return best?.color;
  }

  getFontVariables(font?: ThemeFont): Record<string, string> {
    return fontVariables(font);
  }

  themeValueNameToCssVariable(key: string): string {
    return themeValueNameToCssVariable(key);
  }

  /** Installs a theme; of an installed one only the colours are renewed. */
  loadThemeDetails(source: ThemeDocument): string {
    const { name } = source;
    const colors = whenNeeded(() => completeColors(readable(source)));
    const css = whenNeeded(() => themeStyleSheet(colors(), source.font));
    const installed = this.themeDefinitions.get(name);
    if (installed) {
      installed.css = css;
      return name;
    }
    const { settings, ...theme } = source;
    theme.tokenColors ??= settings ?? [];
    if (theme.include || typeof theme.tokenColors === "string") {
      throw new Error(
        "This theme contains references to local files, which cannot be loaded automatically.",
      );
    }
    const json = whenNeeded(() => ({ ...theme, colors: colors() }));
    this.themeDefinitions.set(name, { type: themeTypeOf(source), css, json });
    return name;
  }

  switchTheme(name: string): void {
    this.loadTheme(this.resolve(name));
    if (name === "Auto") this.storeThemeName(name);
    this.sendChangeNotification(this.resolve(name));
  }

  /** Shows an installed theme; of another name nothing happens. */
  loadTheme(name: string): void {
    const definition = this.themeDefinitions.get(name);
    if (!definition) return;
    document.body.setAttribute("theme", definition.type);
    this.themeStyleElement.textContent = definition.css();
    this.storeThemeName(name);
  }

  parseHostTheme({ css, themeClass }: HostTheme): ThemeDocument {
    const font: Record<string, string> = {};
    const colors: Record<string, string> = {};
    for (const declaration of css.split(/[;{}]/)) {
      const [property, value] = declaration.split(":").map((part) => part.trim());
      if (!property || !value) continue;
      const name = property.replace(/--(vscode-)?/, "");
      if (/font-(size|family|weight)/.test(name)) {
        font[name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())] = value;
      } else if (isValidColor(value)) {
        colors[name.replaceAll("-", ".")] = value;
      }
    }
    const base = themeTypeOf({ name: themeClass }) === "dark" ? darkModernTheme : lightModernTheme;
    return { name: themeClass, colors, font, tokenColors: base.tokenColors };
  }

  readonly hostThemeChange = async (theme: HostTheme): Promise<boolean> => {
    this.hostThemeActive = true;
    this.themeDefinitions.delete(theme.themeClass);
    this.loadThemeDetails(this.parseHostTheme(theme));
    this.switchTheme(theme.themeClass);
    return true;
  };

  private readonly settingsChanged = async (change?: { key: string }): Promise<boolean> => {
    if (this.hostThemeActive || (change?.key && !change.key.startsWith("theming."))) return false;
    if (this.updating) return true;
    for (const theme of Settings.get<ThemeDocument[]>("theming.themes", [])) this.addTheme(theme);
    const chosen = Settings.get("theming.currentTheme", "Auto");
    if (chosen !== this.currentTheme) this.switchTheme(chosen);
    return true;
  };

  /** One that cannot be read costs itself alone. */
  private addTheme(source: ThemeDocument): void {
    try {
      // Fonts come from an embedding host alone: their texts go into the style sheet as they are.
      const { font, ...theme } = source;
      this.loadThemeDetails(theme);
    } catch (error) {
      const name = source?.name ?? "without a name";
      void ui.showErrorMessage(`The theme ${name} was left out: ${errorText(error)}`);
    }
  }

  private readonly handleOSThemeChange = (): void => {
    if (this.currentTheme === "Auto") this.switchTheme("Auto");
  };

  private get shownTheme(): ThemeDefinition | undefined {
    return this.themeDefinitions.get(this.resolve(this.currentTheme));
  }

  /** What "Auto" stands for now; every other name stands for itself. */
  private resolve(name: string): string {
    if (name !== "Auto") return name;
    return matchMedia(lightQuery).matches ? "Light Modern" : "Dark Modern";
  }

  private storeThemeName(name: string): void {
    this.currentTheme = name;
    this.safeThemeName = name.replace(/[^a-z]+/gi, "-");
  }

  private sendChangeNotification(shown: string): void {
    const definition = this.themeDefinitions.get(shown);
    if (!definition) return;
    const change: ThemeChange = {
      name: this.currentTheme,
      safeName: this.safeThemeName,
      type: definition.type,
      values: definition.json(),
    };
    // Listeners run once the switch is over.
    setTimeout(() => void requisitions.execute("themeChanged", change));
  }

  private updateSettings(): void {
    if (this.updating) return;
    this.updating = true;
    const added = this.installedThemes.filter((name) => !/^(Dark|Light) Modern$/.test(name));
    const themes = added.map((name) => this.themeDefinitions.get(name)!.json());
    Settings.set("theming.themes", themes);
    Settings.set("theming.currentTheme", this.currentTheme);
    void Settings.saveSettings();
    this.updating = false;
  }
}

/** A colour that cannot be read costs itself alone. */
function readable(source: ThemeDocument): ThemeDocument {
  const colors = Object.entries(source.colors ?? {});
  const known = colors.filter(([, value]) => isValidColor(value));
  return known.length === colors.length ? source : { ...source, colors: Object.fromEntries(known) };
}

/** The host knows the colour of the last theme, long before the user's profile is there. */
function startTheme(): string {
  const { documentElement: page } = document;
  const background = getComputedStyle(page).getPropertyValue("--window-background").trim();
  if (!isValidColor(background)) return "Auto";
  const isLight = parseColor(background).lightness > 50;
  if (isLight === matchMedia(lightQuery).matches) return "Auto";
  return isLight ? "Light Modern" : "Dark Modern";
}

/** Most themes are never shown, so the page doesn't work out their colours when it starts. */
function whenNeeded<T extends string | object>(make: () => T): () => T {
  let made: T | undefined;
  return () => {
    made ??= make();
    return made;
  };
}
