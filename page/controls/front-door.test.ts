import { expect, test } from "vitest";

test("the controls load without a browser, so that rules of pages are tested in Node", async () => {
  const { Tabview } = await import(".");
  expect(Tabview.getSelectedPageId(["b"], "a", ["a"])).toBe("b");
});
