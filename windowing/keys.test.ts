import { expect, it } from "vitest";
import { isPressed } from "./page/keys";

const press = (text: string, code = "") => {
  const parts = text.split(" ");
  const key = parts.pop() ?? "";
  const [ctrlKey, shiftKey, altKey, metaKey] = ["ctrl", "shift", "alt", "meta"].map((name) =>
    parts.includes(name),
  );
  return { key, code, ctrlKey, shiftKey, altKey, metaKey };
};

it.each([
  ["CmdOrCtrl+Enter", press("ctrl Enter"), true],
  ["CmdOrCtrl+Enter", press("ctrl shift Enter"), false],
  ["CmdOrCtrl+Enter", press("Enter"), false],
  ["Shift+CmdOrCtrl+Enter", press("ctrl shift Enter"), true],
  ["CmdOrCtrl+Plus", press("ctrl +"), true],
  ["CmdOrCtrl+Plus", press("ctrl shift +"), true],
  ["CmdOrCtrl+Plus", press("ctrl ="), true],
  ["CmdOrCtrl+-", press("ctrl -"), true],
  ["CmdOrCtrl+0", press("ctrl à", "Digit0"), true],
  ["Alt+Z", press("alt Ω", "KeyZ"), true],
  ["CmdOrCtrl+S", press("ctrl ы", "KeyS"), true],
  // On a keyboard that has S elsewhere, the place of the key does not count.
  ["CmdOrCtrl+S", press("ctrl o", "KeyS"), false],
  ["Shift+Alt+F", press("shift alt F", "KeyF"), true],
  ["F5", press("F5"), true],
])("%s is pressed by %o: %s", (accelerator, key, expected) => {
  expect(isPressed(accelerator, key, false)).toBe(expected);
});

it("takes the command key on a Mac", () => {
  expect(isPressed("CmdOrCtrl+F", press("meta f"), true)).toBe(true);
  expect(isPressed("CmdOrCtrl+F", press("ctrl f"), true)).toBe(false);
});
