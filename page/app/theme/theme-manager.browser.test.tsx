import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { cdp } from "vitest/browser";
import { requisitions, webSession } from "../../messaging";
import { darkModernTheme } from "../../themes";
import { Settings } from "../settings/settings";
import { type ThemeChange, ThemeManager } from "./theme-manager";

const system = (value: "dark" | "light") =>
  cdp().send("Emulation.setEmulatedMedia", {
    features: [{ name: "prefers-color-scheme", value }],
  });

const background = () =>
  getComputedStyle(document.documentElement).getPropertyValue("--editor-background");

const loadProfile = (theming: object) =>
  webSession.loadProfile({
    id: 1,
    userId: 1,
    name: "",
    description: "",
    options: { theming },
    state: {},
  });

const changes: Array<Pick<ThemeChange, "name" | "type">> = [];
requisitions.register("themeChanged", ({ name, type, values }: ThemeChange) => {
  changes.push({ name, type });
  return values.name !== "";
});

let manager: ThemeManager;
beforeAll(async () => {
  Settings.connect();
  await system("light");
  manager = ThemeManager.get;
  await vi.waitFor(() => expect(changes).toEqual([{ name: "Auto", type: "light" }]), 120_000);
});
beforeEach(async () => {
  vi.spyOn(webSession, "saveProfile").mockResolvedValue(true);
  // Nothing of an earlier host.
  Object.assign(manager, { hostThemeActive: false });
  manager.loadThemeDetails(darkModernTheme);
  await system("light");
  loadProfile({});
  await expect.poll(() => [manager.activeTheme, background()]).toEqual(["Auto", "#ffffff"]);
  // Listeners hear of it a little later.
  await new Promise((resolve) => setTimeout(resolve));
  changes.length = 0;
});

it("follows the system while the choice is Auto, and goes on calling it so", async () => {
  expect([manager.activeTheme, manager.activeThemeType, background()]).toEqual([
    "Auto",
    "light",
    "#ffffff",
  ]);
  await system("dark");
  await expect.poll(() => changes).toEqual([{ name: "Auto", type: "dark" }]);
  expect([document.body.getAttribute("theme"), background()]).toEqual(["dark", "#1f1f1f"]);
  expect(manager.getTokenForegroundColor("delimiter.colon.json")).toBeDefined();
});

it("shows the theme of the profile, and stores another choice at once", async () => {
  loadProfile({ currentTheme: "Monokai" });
  await expect.poll(() => changes).toEqual([{ name: "Monokai", type: "dark" }]);
  await system("light");
  expect(manager.activeTheme).toBe("Monokai");

  manager.activeTheme = "Solarized Light";
  expect(webSession.saveProfile).toHaveBeenCalledTimes(1);
  expect(Settings.get("theming.currentTheme")).toBe("Solarized Light");
  manager.activeTheme = "No such theme";
  expect(manager.activeTheme).toBe("Solarized Light");
});

it("takes nothing but colours from an added theme", async () => {
  const evil = "red;} body {display: none";
  const colors = {
    ...{ "editor.background": "#123456", "a;b": "#fff", "tab.border": evil },
    // Others are derived from this one.
    "editor.foreground": "#12",
  };
  const added = { name: "Mine", type: "dark", colors, font: { fontFamily: evil } };
  loadProfile({ themes: [added], currentTheme: "Mine" });
  await expect.poll(background).toBe("#123456");
  expect(manager.themeStyleElement.textContent).not.toContain("display");
  expect(manager.activeThemeSafe).toBe("Mine");
});

it("leaves out a theme that cannot be read, and takes the others", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const bad = { name: "Bad", type: "dark", include: "./other.json" };
  const good = { name: "Good", type: "dark", colors: { "editor.background": "#234567" } };
  loadProfile({ themes: [null, bad, good], currentTheme: "Good" });
  await expect.poll(background).toBe("#234567");
});

it("leaves the colours to an embedding host from its first word on", async () => {
  await requisitions.execute("settingsChanged");
  const css = "--vscode-editor-background: #102030; --vscode-editor-font-size: 13px; --x: 1px";
  await manager.hostThemeChange({ css, themeClass: "Dark Modern" });
  expect(background()).toBe("#102030");
  expect(manager.installedThemes.at(-1)).toBe("Dark Modern");
  expect(manager.themeStyleElement.textContent).toContain("\t--vyr-monospace-font-size: 13px;\n");
  loadProfile({ currentTheme: "Monokai" });
  expect(manager.activeTheme).toBe("Dark Modern");
});
