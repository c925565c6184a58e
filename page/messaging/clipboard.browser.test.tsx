import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { requisitions } from "./requisition-hub";
import { installTestHost } from "./testing/connect-test-backend";

let copied: string;

beforeEach(() => {
  copied = "";
  vi.spyOn(navigator.clipboard, "writeText").mockImplementation(async (text) => {
    copied = text;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

function field(tag: "input" | "textarea", value: string, start: number, end: number) {
  const element = document.createElement(tag);
  element.value = value;
  document.body.append(element);
  element.focus();
  element.setSelectionRange(start, end);
  return element;
}

it("cuts and pastes in the focused field when the host's menu asks for it", async () => {
  const host = installTestHost();
  const area = field("textarea", "one two three", 4, 8);
  const inputs: string[] = [];
  document.body.addEventListener("input", () => inputs.push(area.value));

  host.send("cut");
  await expect.poll(() => area.value).toBe("one three");
  expect(copied).toBe("two ");
  host.send("paste", { "text/plain": "and " });
  expect([area.value, area.selectionStart]).toEqual(["one and three", 8]);
  expect(inputs).toEqual(["one three", "one and three"]);
});

it("never copies from a password field", async () => {
  const password = field("input", "secret", 0, 6) as HTMLInputElement;
  password.type = "password";
  password.select();
  await requisitions.handleCutCopy(true);
  expect([copied, password.value]).toEqual(["", "secret"]);
});
