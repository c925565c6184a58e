import { createRef } from "react";
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CheckState } from "../base";
import { requisitions } from "../messaging";
import { Breadcrumb } from "./breadcrumb";
import { CheckList } from "./check-list";
import { CopyButton } from "./copy-button";
import { Icon } from "./icon";
import { IconGlyph, iconGlyphNames } from "./icon-glyph";
import { JsonView } from "./json-view";
import { Radiobutton } from "./radio-button";
import { Toggle } from "./toggle";
import { UIExplainer } from "./ui-explainer";

const log = vi.fn();

beforeEach(() => log.mockClear());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("an icon cuts the shapes of its overlays out of its own", async () => {
  const { container } = await render(
    <Icon src="/base.svg" overlays={[{ icon: "/dot.svg", mask: "/hole.svg" }]} />,
  );
  const host = container.querySelector(".iconHost")!;

  expect(host.children).toHaveLength(2);
  expect(getComputedStyle(host.children[0])).toMatchObject({
    maskImage: expect.stringMatching(/base\.svg.*hole\.svg/),
    maskComposite: "subtract, add",
  });
});

test("every glyph has the name that its member stands for", () => {
  const members = Object.values(IconGlyph).filter((member) => typeof member === "string");
  const fromNames = [...iconGlyphNames.values()].map((name) =>
    name.replace(/(?:^|-)(.)/g, (_, first) => first.toUpperCase()),
  );

  expect(["Undefined", ...fromNames]).toEqual(members);
});

test("a toggle asks for the other state and never switches itself", async () => {
  const { getByRole, rerender } = await render(
    <Toggle caption="On" onChange={(_event, state) => log(state)} />,
  );
  await userEvent.click(getByRole("switch"));
  await userEvent.keyboard(" ");
  expect(log.mock.calls).toEqual([[CheckState.Checked], [CheckState.Checked]]);
  await expect.element(getByRole("switch")).not.toBeChecked();

  await rerender(<Toggle caption="On" disabled checkState={CheckState.Checked} onChange={log} />);
  await userEvent.click(getByRole("switch"), { force: true });
  expect(log).toHaveBeenCalledTimes(2);
  await expect.element(getByRole("switch")).toBeChecked();
});

test("a list of check boxes is one stop of the Tab key, and has them by arrows and letters", async () => {
  const data = ["ansi", "strict", "traditional"].map((caption) => ({ id: caption, caption }));
  const { getByRole } = await render(
    <div style={{ height: 200 }}>
      <CheckList entries={data.map((each) => ({ data: each }))} onToggle={({ id }) => log(id)} />
      <button type="button">next</button>
    </div>,
  );
  await expect.element(getByRole("checkbox", { name: "strict" })).toBeVisible();
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown} t {Tab}");

  expect(log.mock.calls.flat()).toEqual(["strict", "traditional"]);
  await expect.element(getByRole("checkbox", { name: "strict" })).toBeChecked();
  await expect.element(getByRole("button", { name: "next" })).toHaveFocus();

  await userEvent.click(getByRole("checkbox", { name: "ansi" }));
  await userEvent.keyboard("{ArrowDown} ");
  await expect.element(getByRole("checkbox", { name: "strict" })).not.toBeChecked();
});

test("radio buttons of one name unmark each other, wherever they stand", async () => {
  const { container, getByRole, getByText } = await render(
    <>
      <div>
        <Radiobutton name="kind" caption="table" checkState={CheckState.Checked} />
      </div>
      <Radiobutton name="kind" caption="view" onChange={log} />
      <Radiobutton name="kind" caption="event" disabled onClick={log} />
    </>,
  );
  await userEvent.click(getByText("view"));
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowRight}{ArrowDown}");
  await expect.element(getByRole("radio", { name: "view" })).toHaveFocus();
  await userEvent.click(getByText("event"), { force: true });

  expect([...container.querySelectorAll("input")].map((input) => input.checked)).toEqual([
    false,
    true,
    false,
  ]);
  expect(log).toHaveBeenCalledTimes(3);
});

test("a breadcrumb reports the path up to the chosen segment", async () => {
  const path = [3, 7, 9].map((id) => ({ id, caption: `folder ${id}` }));
  const { getByText } = await render(<Breadcrumb path={path} separator="/" onSelect={log} />);
  await userEvent.click(getByText("folder 7"));

  expect(log).toHaveBeenCalledExactlyOnceWith([3, 7]);
});

test("a copy button copies the text of the moment and says so for a while", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const write = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  let text = "old";
  const { container } = await render(<CopyButton value={() => text} />);
  text = "new";
  await userEvent.click(container.querySelector(".copyButton")!);

  expect(write).toHaveBeenCalledExactlyOnceWith("new");
  await expect.poll(() => container.querySelector(".copied")).not.toBeNull();
  vi.advanceTimersByTime(2000);
  await expect.poll(() => container.querySelector(".copied")).toBeNull();
});

describe("a JSON view", () => {
  const json = '{"id": 12345678901234567890, "a\\n": [1, "<b>"], "url": "/drop", "empty": {}}';

  test("shows every value as it was written", async () => {
    const { container } = await render(<JsonView json={json} />);

    expect(container.textContent!.replaceAll("\u00A0", " ")).toBe(
      '{"id": 12345678901234567890,"a\\n": [1,"<b>"],"url": "/drop","empty": {}}',
    );
  });

  test("lets no value of the data replace the page", async () => {
    const { container } = await render(
      <JsonView json={{ a: "/drop", b: "https://example.com" }} />,
    );

    expect([...container.querySelectorAll("a")].map(({ rel, target }) => [rel, target])).toEqual(
      Array(2).fill(["noopener noreferrer", "_blank"]),
    );
  });

  it.each([
    [{}, ["a"]],
    [{ altKey: true }, ["a", "b"]],
  ])("collapses what is clicked with %j", async (keys, expected) => {
    const { container } = await render(<JsonView json={{ a: { x: 1 }, b: { y: 2 } }} />);
    getSelection()?.removeAllRanges();
    const [, first] = container.querySelectorAll(".e");
    first.dispatchEvent(new MouseEvent("click", { bubbles: true, ...keys }));

    const collapsed = container.querySelectorAll(".collapsed > .k");
    expect([...collapsed].map((key) => key.textContent)).toEqual(expected);
  });
});

describe("a guided tour", () => {
  const ref = createRef<UIExplainer>();
  const [first, second] = [1, 2].map(() => createRef<HTMLParagraphElement>());

  const show = () =>
    render(
      <>
        <button type="button">Before</button>
        <p ref={first}>One</p>
        <p ref={second}>Two</p>
        <UIExplainer
          ref={ref}
          steps={[
            { id: "one", target: first, title: "First", content: "The first thing" },
            { id: "two", target: second, content: "The second thing" },
          ]}
          onClose={log}
        />
      </>,
    );

  test("goes through its steps and gives the focus back", async () => {
    const { getByText } = await show();
    (getByText("Before").element() as HTMLElement).focus();
    expect(ref.current!.start()).toBe(true);
    await expect.element(getByText("The first thing")).toBeVisible();

    await userEvent.click(getByText("Next"));
    await userEvent.click(getByText("Finish"));
    expect(log).toHaveBeenCalledExactlyOnceWith(true);
    await expect.element(getByText("Before")).toHaveFocus();
  });

  test("keeps the Tab key inside its balloon, and counts Escape as leaving", async () => {
    const { getByText } = await show();
    ref.current!.start(1);
    await expect.element(getByText("Finish")).toBeVisible();
    const visited: Array<string | null> = [];
    for (let step = 0; step < 4; step++) {
      await userEvent.keyboard("{Tab}");
      visited.push(document.activeElement!.className.match(/close|back|next/)?.[0] ?? null);
    }
    expect(visited).toEqual(["close", "back", "next", "close"]);

    await userEvent.keyboard("{Escape}");
    expect(log).toHaveBeenCalledExactlyOnceWith(false);
  });

  test("does not start where there is nothing to explain", async () => {
    await show();

    expect(ref.current!.start(5)).toBe(false);
    expect(ref.current!.isOpen).toBe(false);
  });
});
