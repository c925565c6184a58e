import { createRef } from "react";
import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DataType, DialogResponseClosure, DialogType, HexGrouping } from "../../../base";
import { FieldEditor } from "./field-editor";
import { hexLines } from "./hex-editor";

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

async function open(dataType: DataType, value: Uint8Array) {
  const ref = createRef<FieldEditor>();
  await render(<FieldEditor ref={ref} />);
  const parameters = { dataType, value };
  const result = ref.current!.show({ id: "fieldEditor", type: DialogType.Prompt, parameters });
  const tabs = () =>
    page
      .getByRole("tab")
      .elements()
      .map((tab) => tab.textContent);
  await expect.poll(() => tabs().length).toBeGreaterThan(1);
  return { result, tabs: tabs() };
}

it.each([
  [DataType.Json, bytes("{}"), ["Text", "Binary", "JSON"]],
  [DataType.Binary, bytes("\x89PNG\r\n\x1a\n"), ["Text", "Binary", "Image"]],
  [DataType.Blob, bytes("\xff\xd8\xff\xe0"), ["Text", "Binary", "Image"]],
  [DataType.TinyBlob, bytes("\x89PNG\r\n\x1a\n"), ["Text", "Binary"]],
])("shows a value of the type %i as what it may be", async (type, value, names) => {
  const { result, tabs } = await open(type, value);
  expect(tabs).toEqual(names);
  await userEvent.keyboard("{Escape}");
  expect(await result).toBe(DialogResponseClosure.Cancel);
});

it("keeps the line breaks of a text whose other lines are changed, in whichever tab", async () => {
  const { result } = await open(DataType.Json, bytes("[1,\r\n2]"));
  await page.getByRole("tab", { name: "JSON" }).click();
  await page.getByRole("textbox").fill("[1,\n3]");
  await page.getByRole("tab", { name: "Binary" }).click();
  await expect.element(page.getByText("[1,..3]")).toBeVisible();
  await page.getByRole("button", { name: "OK" }).click();
  expect(await result).toEqual({ dataType: DataType.Json, value: bytes("[1,\r\n3]") });
});

it.each([
  ["bytes that are no text", DataType.Blob, bytes("\xff\0\xfe")],
  ["a text that no field can lay out", DataType.Text, bytes("line\n".repeat(20_000))],
])("gives back %s as they were", async (_, dataType, value) => {
  const { result } = await open(dataType, value);
  await expect.element(page.getByRole("textbox")).toHaveAttribute("readonly");
  await page.getByRole("button", { name: "OK" }).click();
  expect(await result).toEqual({ dataType, value });
});

it.each([
  [5, HexGrouping.Byte, 0, ["00", "01", "02", "03", "04"]],
  [3, HexGrouping.Word, 0, ["0001", "02"]],
  [16, HexGrouping.QuadWord, 0, ["0001020304050607", "08090A0B0C0D0E0F"]],
  [4, HexGrouping.None, -3, ["00", "01", "02", "03"]],
  [4, HexGrouping.Byte, 2, ["02", "03"]],
  [4, HexGrouping.Byte, 9, []],
])("shows %i bytes with %s from %i on", (count, grouping, start, cells) => {
  const { buffer } = Uint8Array.from({ length: count }, (_, byte) => byte);
  expect(hexLines(buffer, grouping, start).flatMap((line) => line.cells)).toEqual(cells);
});
