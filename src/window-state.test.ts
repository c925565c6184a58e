import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { FakeWindow } from "./testing/fake-shell";
import { intersectsAnyDisplay, WindowStateFile } from "./window-state";

const folder = mkdtempSync(join(tmpdir(), "window-state-"));
afterAll(() => rmSync(folder, { recursive: true }));
const path = join(folder, "window-state.json");
const defaults = { width: 1400, height: 950, isMaximized: false, zoomFactor: 1 };

it.each([
  ["{ broken", defaults],
  ["null", defaults],
  ['{"x":"5","width":null,"isMaximized":"true","zoomFactor":5}', { ...defaults, zoomFactor: 3 }],
  [
    '{"x":1,"y":2,"width":1200,"height":800,"isMaximized":true,"zoomFactor":0.1}',
    { x: 1, y: 2, width: 1200, height: 800, isMaximized: true, zoomFactor: 0.5 },
  ],
])("reads %s", (text, state) => {
  writeFileSync(path, text);
  expect(new WindowStateFile(path, 0o600).readWindowState()).toEqual(state);
});

it("keeps the normal bounds of a maximised window, also when it is minimised", () => {
  const window = new FakeWindow({} as never);
  for (const state of ["maximized", "minimized"] as const) {
    window.currentState = state;
    new WindowStateFile(path, 0o600).persistWindowState(window);
  }
  expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({
    ...window.currentBounds,
    isMaximized: true,
    zoomFactor: 1,
  });
});

it("brings back the background of a chosen theme, but none that follows the system", () => {
  const file = new WindowStateFile(path, 0o600);
  const window = new FakeWindow({} as never);
  const values = { colors: { "editor.background": "#1f1f1f" } };
  for (const [name, background] of [
    ["Dark Modern", "#1f1f1f"],
    ["Auto", undefined],
  ]) {
    file.rememberTheme(window, { name, values });
    file.persistWindowState(window);
    expect(new WindowStateFile(path, 0o600).background).toBe(background);
  }
  file.cancelScheduled();
});

it.each([
  [{ x: 0, y: 0, width: 10, height: 10 }, true],
  [{ x: 1000, y: 0, width: 10, height: 10 }, false],
  [{ x: -10, y: 0, width: 10, height: 10 }, false],
  [{ x: -9, y: 799, width: 10, height: 10 }, true],
  [{ width: 10, height: 10 }, false],
])("%j lies on a display: %s", (bounds, visible) => {
  expect(intersectsAnyDisplay(bounds, [{ x: 0, y: 0, width: 1000, height: 800 }])).toBe(visible);
});
