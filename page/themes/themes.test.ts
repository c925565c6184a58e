import { describe, expect, it } from "vitest";
import { builtInThemes, ColorManipulator, completeColors, themeStyleSheet, themeTypeOf } from ".";

const colorsOf = (name: string) =>
  completeColors(builtInThemes.find((theme) => theme.name === name)!);

describe("completed theme colours", () => {
  it.each([
    ["Dark Modern", "editorZone.background", "#151515"],
    ["Dark Modern", "editorPrompt.result", "#151515"],
    ["Dark Modern", "menu.blurredBackground", "#1f1f1f99"],
    ["Dark Modern", "resultView.headerForeground", "#8f8f8f"],
    ["Dark Modern", "window.background", "#1a1a1a"],
    ["Light Modern", "editorZone.background", "#ebebeb"],
    ["Light Modern", "resultView.headerForeground", "#888888"],
    ["Light Modern", "tooltip.border", "#7C7A7F"],
    ["Abyss", "editorZone.background", "#000204"],
    ["Abyss", "selection.background", "#770811"],
    ["Kimbie Dark", "dropdown.listBackground", "#51412c"],
    ["Dark High Contrast", "statusBar.background", "#000000"],
    ["Dark High Contrast", "selection.background", "#008000"],
    ["Light High Contrast", "statusBar.background", "#ffffff"],
    ["Light+", "input.border", "#cecece"],
    ["Quiet Light", "input.border", "#7C7A7F"],
    ["Red", "migration.steps.noNimbraAccess.color", "red"],
  ])("gives %s as %s the colour %s", (theme, key, color) => {
    expect(colorsOf(theme)[key]).toBe(color);
  });

  it("lets a theme without colours look like the Modern theme of its type", () => {
    const bare = completeColors({ name: "Mine in the dark" });
    expect(bare["dropdown.listBackground"]).toBe("#313131");
    expect(bare["scrollbarSlider.background"]).toBe("#8f8f8f");
    expect(bare["editor.background"]).toBe("#1f1f1f");
  });

  it("refuses a colour that it would have to derive from but cannot read", () => {
    const broken = { name: "Broken", type: "dark", colors: { "editor.background": "no colour" } };
    expect(() => completeColors(broken)).toThrow("no colour");
  });
});

it("limits changed channels and keeps an opaque colour at six digits", () => {
  const manipulator = new ColorManipulator();
  expect(manipulator.calculateHsl("#0d0d0d", { lightness: { absolute: -8 } })).toBe("#000000");
  expect(manipulator.calculateHsl("#123456", { alpha: { absolute: 0.5 } })).toBe("#123456");
  expect(manipulator.calculateHsl("#ff0000", { hue: { absolute: -120 } })).toBe("#0000ff");
});

it.each([
  ["Darkroom", undefined, "dark"],
  ["Paper", undefined, "light"],
  ["Paper", "Dark", "light"],
  ["vscode-high-contrast", "light", "dark"],
])("takes %s of type %s as %s", (name, type, expected) => {
  expect(themeTypeOf({ name, type })).toBe(expected);
});

it("writes one variable a line", () => {
  const sheet = themeStyleSheet({ "editor.background": "#fff" }, { editorFontSize: "13px" });
  expect(sheet).toContain(":root {\n\t--vyr-standard-font-family: ");
  const foreign = themeStyleSheet({
    "a}b": "#fff",
    "a.b": "red;} body{display:none",
    "a.c": "red",
  });
  expect(foreign).toMatch(/14px;\n\t--a-c: red;\n}\n$/);
  expect(sheet).toContain("\t--vyr-monospace-font-size: 13px;\n\t--editor-background: #fff;\n}\n");
});
