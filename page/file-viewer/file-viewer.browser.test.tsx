import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { FileViewerReadRequest } from "../../protocol/page-bridges";
import { FileViewer } from "./file-viewer";

afterEach(() => vi.unstubAllGlobals());

const megabyte = 1024 ** 2;

/** A host that reads as the desktop's does, from a text that the test may change. */
function stubHost(file: { text: string }): void {
  const read = async ({ maxBytes = megabyte, offset, readMode }: FileViewerReadRequest) => {
    const size = file.text.length;
    const follows = offset !== undefined && offset <= size && size - offset <= maxBytes;
    const start =
      readMode === "range" || follows ? Math.min(offset ?? 0, size) : Math.max(0, size - maxBytes);
    const content = file.text.slice(start, start + maxBytes);
    return { content, size, offset: start, fileName: "shell.log" };
  };
  vi.stubGlobal("fileViewer", { read, browse: vi.fn() });
}

const text = () => page.getByRole("textbox", { name: "Text of the file" });
const shownText = () => (text().element() as HTMLTextAreaElement).value;
const status = (message: string) =>
  expect.element(page.getByRole("status")).toHaveTextContent(message);
const click = (name: string) => page.getByRole("button", { name, exact: true }).click();

it("loads earlier parts, what was appended, and all anew when the file has shrunk", async () => {
  const line = `${"0123456789abcdef".repeat(64).slice(1)}\n`;
  const file = { text: line.repeat((3 * megabyte) / line.length) };
  stubHost(file);
  await render(<FileViewer />);
  await status("Showing last 1.0 MB of 3.0 MB");

  await click("Load Earlier");
  await status("Showing last 2.0 MB of 3.0 MB");
  file.text += "appended";
  await click("Refresh");
  await status("Showing last 2.0 MB of 3.0 MB");
  expect(shownText() === file.text.slice(megabyte)).toBe(true);
  await click("Load Earlier");
  await status("3.0 MB loaded");
  expect(shownText() === file.text).toBe(true);
  await expect
    .element(page.getByRole("button", { name: "Load Earlier" }))
    .toHaveAttribute("aria-disabled", "true");

  file.text = "new log";
  await click("Refresh");
  await status("7 B loaded");
  expect(shownText()).toBe("new log");

  file.text = line.repeat((2 * megabyte) / line.length);
  await click("Refresh");
  await status("Showing last 1.0 MB of 2.0 MB");
  file.text = "0123";
  // What lies before the text on the screen is that of another log by now.
  await click("Load Earlier");
  await status("4 B loaded");
  expect(shownText()).toBe("0123");
});

it("selects one match after the other, whatever their case", async () => {
  stubHost({ text: "İx ABCx\nabc" });
  await render(<FileViewer />);
  await status("11 B loaded");
  await page.getByPlaceholder("Search").fill("abc");
  const selected = () => (text().element() as HTMLTextAreaElement).selectionStart;

  for (const position of [3, 8, 3]) {
    await userEvent.keyboard("{Enter}");
    await status(`Match at character ${position + 1}`);
    expect(selected()).toBe(position);
  }
  await page.getByPlaceholder("Search").fill("abcd");
  await userEvent.keyboard("{Enter}");
  await status("No matches");
});

it("tells why nothing is shown, and reads again", async () => {
  await render(<FileViewer />);
  await status("Unable to read file.");
  stubHost({ text: "" });
  await click("Refresh");
  await status("0 B loaded");
});
