import { expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { DocumentTab } from "../documents/open-document";
import { typeAhead } from "./type-ahead";

it("keeps the keys for a new text, and gives them back when none comes", async () => {
  const former = document.body.appendChild(document.createElement("input"));
  former.focus();
  const insertText = vi.fn();
  await typeAhead(async () => {
    await userEvent.keyboard("a{Tab}b");
    return { document: { insertText } } as unknown as DocumentTab;
  });
  expect(insertText).toHaveBeenCalledExactlyOnceWith("a\tb");

  const failing = typeAhead(() => Promise.reject(new Error("It cannot be shown.")));
  await expect(failing).rejects.toThrow("It cannot be shown.");
  await userEvent.keyboard("c");
  expect(former.value).toBe("c");
  former.remove();
});
