import { createRef } from "react";
import { afterEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogResponseClosure, LibraryDialogType } from "../../base";
import { requisitions } from "../../messaging";
import { CreateLibraryDialog } from "./library-dialog";

// The script service would take most of the time.
vi.mock("../../main/editor/services/script-file", () => ({
  isReadableModule: async (text: string) => !text.endsWith("{"),
}));

afterEach(() => vi.restoreAllMocks());

async function openDialog(serverVersion = 90500) {
  const dialog = createRef<CreateLibraryDialog>();
  await render(<CreateLibraryDialog ref={dialog} />);
  const answer = dialog.current!.show({
    type: LibraryDialogType.CreateLibraryFrom,
    id: "createLibraryDialog",
    values: { schemaName: "shop", serverVersion },
  });
  await expect.element(page.getByRole("dialog")).toBeVisible();
  // In a record: who waits for the dialog does not wait for its answer yet.
  return { answer };
}

const ok = page.getByRole("button", { name: "OK" });
const field = (id: string) => document.getElementById(id) as HTMLInputElement;

/** As the host hands over what the user has chosen. */
const choose = (path: string, text: string, content = new TextEncoder().encode(text)) =>
  requisitions.execute("selectFile", {
    resourceId: "localFilePath",
    file: [{ path, content }],
  });

async function pick(label: string, choice: string) {
  await userEvent.click(field(label));
  await page.getByText(choice, { exact: true }).last().click();
}

it("takes a module from a file once it can be read, and names the library after it", async () => {
  const { answer } = await openDialog();
  for (const [path, text, message] of [
    ["/code/empty.js", "", "File is empty"],
    ["/code/notes.txt", "x", "Unknown file extension"],
    ["/code/open.js", "export function a( {", "Not a valid ES module"],
  ]) {
    await choose(path, text);
    await ok.click();
    await expect.element(page.getByText(message)).toBeVisible();
  }
  await choose("/code/latin.js", "", Uint8Array.of(0x2f, 0x2f, 0xe9));
  await ok.click();
  await expect.element(page.getByText("The code is not in UTF-8")).toBeVisible();
  const body = 'import { x } from "elsewhere";\nexport const a = await x;\n';
  await choose("/code/sums.mjs", body);
  await ok.click();
  expect(await answer).toEqual({
    schemaName: "shop",
    libraryName: "sums.mjs",
    language: "JavaScript",
    comment: "Loaded from /code/sums.mjs",
    body,
  });
});

it("keeps what the user has typed, and goes by the ending of the file", async () => {
  const { answer } = await openDialog();
  await userEvent.fill(field("libraryName"), "sums");
  await userEvent.fill(field("comment"), "Mine");
  await choose("/code/sums.wasm", "12345678901");
  await ok.click();
  expect(await answer).toMatchObject({
    libraryName: "sums",
    language: "WebAssembly",
    comment: "Mine",
    body: btoa("12345678901"),
  });
});

it("downloads from an address that answers, and has no comment on older servers", async () => {
  const { answer } = await openDialog(90300);
  expect(field("comment")).toBeNull();
  await pick("loadFrom", "URL");
  let answers = () => new Response("", { status: 404, statusText: "Not Found" });
  vi.spyOn(window, "fetch").mockImplementation(async () => answers());
  for (const [url, message] of [
    ["", "URL is missing"],
    ["file:///etc/passwd", /^Only addresses/],
    ["tools.js", /^Only addresses/],
    ["https://example.com/gone.js", "Response status: 404: Not Found"],
  ] as const) {
    await userEvent.fill(field("url"), url);
    await ok.click();
    await expect.element(page.getByText(message)).toBeVisible();
  }
  // Nothing has to be typed for another try.
  answers = () => new Response("export {};");
  await ok.click();
  expect(await answer).toMatchObject({ comment: "", body: "export {};" });
});

it("tells in the comment where the code comes from, also when the address was typed last", async () => {
  const { answer } = await openDialog();
  await pick("loadFrom", "URL");
  vi.spyOn(window, "fetch").mockImplementation(async () => new Response("export {};"));
  await userEvent.fill(field("url"), "https://example.com/tools.js");
  await userEvent.keyboard("{Enter}");
  const comment = "Downloaded from https://example.com/tools.js";
  expect(await answer).toMatchObject({ comment });
});

it("answers nothing when the user gives up", async () => {
  const { answer } = await openDialog();
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(await answer).toBe(DialogResponseClosure.Cancel);
});
