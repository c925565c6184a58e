import { expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MessageType } from "../../base";
import { requisitions } from "../../messaging";
import { ActionOutput, type ResultTextItem } from "./action-output";

const show = (...output: ResultTextItem[]) =>
  render(<ActionOutput contextId="block" showIndexes output={output} />);

it("numbers the statements of several texts, which lead to them", async () => {
  const statement = document.createElement("textarea");
  statement.ariaLabel = "Code";
  statement.value = "SELECT 1";
  document.body.append(statement);
  const select = vi.fn(async () => {
    statement.select();
    return true;
  });
  requisitions.register("editorSelectStatement", select);
  const { container } = await show(
    { content: "first", index: 0 },
    { content: "third", index: 2, type: MessageType.Error },
    { content: "printed", index: -1 },
  );
  const rows = [...container.querySelectorAll(".outputRow")].map((row) => row.textContent);
  expect(rows).toEqual(["#1: first", "#3: third", "printed"]);
  await userEvent.click(page.getByText("printed"));
  await userEvent.click(page.getByText("third"));
  expect(select.mock.calls).toEqual([[{ contextId: "block", statementIndex: 2 }]]);
  (page.getByRole("link", { name: "first" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  expect([document.activeElement, statement.value]).toEqual([statement, "SELECT 1"]);
  requisitions.unregister("editorSelectStatement", select);
  statement.remove();
});

it("leaves what is typed to the text, also after a double click has marked a word", async () => {
  const code = document.createElement("textarea");
  document.body.append(code);
  const end = requisitions.register("editorTakeKeys", async () => {
    code.focus();
    return true;
  });
  await show({ content: "printed" });
  await userEvent.dblClick(page.getByText("printed"));
  await userEvent.keyboard("so");
  expect(code.value).toBe("so");
  end();
  code.remove();
});

it("shows objects as trees, with all digits, and other texts as they are", async () => {
  const { container } = await show(
    { content: ' {"id": 9007199254740993}', index: 0 },
    { content: "{ no object", index: 0 },
  );
  expect(container.querySelectorAll(".jsonView")).toHaveLength(1);
  expect(container.textContent).toContain("9007199254740993");
  expect(container.textContent).toContain("{ no object");
});

it("keeps the last text in sight, and of a long one the beginning", async () => {
  const lines = (count: number) => Array.from({ length: count }, (_, line) => `line ${line}`);
  const view = (texts: string[], height = 100) => (
    <div className="scrolled" style={{ height, overflow: "auto" }}>
      <ActionOutput output={texts.map((content) => ({ content }))} />
    </div>
  );
  const long = lines(50).join("\n");
  const { container, rerender } = await render(view([long]));
  const box = container.querySelector(".scrolled")!;
  expect(box.scrollTop).toBe(0);
  await rerender(view([long, "the end"]));
  await expect.element(page.getByText("the end")).toBeInViewport({ ratio: 1 });
  await rerender(view([long, `the end\n${long}`]));
  await expect.poll(() => box.scrollHeight - box.clientHeight - box.scrollTop).toBeLessThan(1);

  await rerender(view([...Array(420).fill("OK"), "an error\nin two lines", "the summary"]));
  await expect.element(page.getByText("the summary")).toBeInViewport({ ratio: 0.9 });

  // Below a block, the texts come before there is a place for them.
  const late = await render(view(["first", ...lines(50)], 0));
  await late.rerender(view(["first", ...lines(50)]));
  await expect.element(late.getByText("line 49", { exact: true })).toBeInViewport({ ratio: 1 });
});

it("copies what is selected, or else all", async () => {
  const copy = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  await show({ content: "one\u00a0two", index: 0 }, { content: "three" });
  const button = document.querySelector<HTMLElement>(".copyButton")!;
  const elsewhere = document.body.appendChild(document.createElement("p"));
  elsewhere.textContent = "marked elsewhere";
  document.getSelection()!.selectAllChildren(elsewhere);
  await userEvent.click(button);
  elsewhere.remove();
  await userEvent.dblClick(page.getByText("three"));
  document.getSelection()!.selectAllChildren(page.getByText("three").element());
  await userEvent.click(button);
  expect(copy.mock.calls).toEqual([["#1: one two\nthree"], ["three"]]);

  const output = page.getByRole("group", { name: "Output" }).element();
  output.focus();
  const selection = document.getSelection()!;
  for (const select of [() => selection.empty(), () => selection.selectAllChildren(output)]) {
    select();
    const copied = new Promise((resolve) =>
      document.addEventListener(
        "copy",
        ({ clipboardData }) => resolve(clipboardData!.getData("text/plain")),
        { once: true },
      ),
    );
    await userEvent.keyboard("{Control>}c{/Control}");
    expect(await copied).toBe("#1: one two\nthree");
  }
});

it("copies all of a long output as the keys do, also what is out of view", async () => {
  const copy = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  const contents = Array.from({ length: 500 }, (_, index) => `statement ${index}`);
  contents[150] = "Error:\n\n  in two lines\n";
  contents[250] = '{"id": 1, "list": [2, 3]}';
  const { container } = await render(
    <div style={{ height: 100, overflow: "auto" }}>
      <ActionOutput showIndexes output={contents.map((content, index) => ({ content, index }))} />
    </div>,
  );
  await userEvent.click(container.querySelector<HTMLElement>(".copyButton")!);
  document.getSelection()!.selectAllChildren(container.querySelector(".outputRows")!);
  await userEvent.click(container.querySelector<HTMLElement>(".copyButton")!);
  const [all, selected] = copy.mock.calls.slice(-2).flat();
  expect(all).toBe(selected);
  expect(all).toMatch(/^#1: statement 0\n.*\n#500: statement 499$/s);
});

it("copies a line that is laid out in pieces as one", async () => {
  const copy = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  const content = `${"😀 word ".repeat(6000)}end\nnext`;
  await show({ content });
  await userEvent.click(document.querySelector<HTMLElement>(".copyButton")!);
  expect(copy.mock.lastCall).toEqual([content]);
});

it("marks text under the pointer instead of dragging it away", async () => {
  await show({ content: "a long line of text" });
  const text = page.getByText("a long line");
  const [sourcePosition, targetPosition] = [2, 80].map((x) => ({ x, y: 8 }));
  await userEvent.dragAndDrop(text, text, { sourcePosition, targetPosition, steps: 5 });
  expect(String(document.getSelection())).toMatch(/^a long li/);
});
