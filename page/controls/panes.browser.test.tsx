import { Component, createRef, type ReactNode } from "react";
import { beforeEach, describe, expect, it, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Accordion, type AccordionProperties } from "./accordion";
import { Button } from "./button";
import { IconGlyph } from "./icon-glyph";
import { SplitContainer, type SplitPane } from "./split-container";
import { Tabview, type TabviewProperties } from "./tabview";

const log = vi.fn();

beforeEach(() => log.mockClear());

describe("a tab view", () => {
  const show = (properties: Partial<TabviewProperties> = {}) =>
    render(
      <Tabview
        id="view"
        style={{ width: 400, height: 200 }}
        selectedId="Two"
        pages={["One", "Two", "Three"].map((id) => ({
          id,
          caption: id,
          content: `content ${id}`,
          canClose: id !== "Three",
        }))}
        onSelectTab={(id) => log("select", id)}
        onMoveTab={(...move) => log("move", ...move)}
        {...properties}
      />,
    );

  test("shows the selected page alone and reports the choice of another", async () => {
    const { container, getByText } = await show();
    expect(container.querySelector(".tabContent")!.textContent).toBe("content Two");

    await userEvent.click(getByText("Three"));
    expect(log.mock.calls).toEqual([["select", "Three"]]);
  });

  test("drops what a page held when another is selected", async () => {
    const pages = ["a", "b"].map((id) => ({ id, content: <input defaultValue={id} /> }));
    const { container, rerender } = await render(<Tabview pages={pages} selectedId="a" />);
    await userEvent.fill(container.querySelector("input")!, "typed");
    await rerender(<Tabview pages={pages} selectedId="b" />);

    expect(container.querySelector("input")!.value).toBe("b");
  });

  it.each([
    ["One", "Close Others", [["Two"]]],
    ["One", "Close All", [["Two"]]],
    ["Two", "Close to the Right", []],
    ["Three", "Close", []],
  ])("on %s, %s closes what its owner allows", async (tab, command, closed) => {
    const closeTabs = vi.fn(async () => {});
    const screen = await show({ closeTabs, canCloseTab: async (id) => id !== "One" });
    await userEvent.click(screen.container.querySelector(`#${tab}`)!, { button: "right" });
    await userEvent.click(screen.getByText(command, { exact: true }), { force: true });

    await expect.poll(() => closeTabs.mock.calls.map(([ids]: unknown[]) => ids)).toEqual(closed);
  });

  test("moves a tab to where it is dropped, and leaves the focus where it was", async () => {
    const { container } = await show({ canReorderTabs: true });
    const [first, , last] = container.querySelectorAll(".tabItem");
    const field = document.body.appendChild(document.createElement("input"));
    field.focus();
    await userEvent.dragAndDrop(first, last, { steps: 5 });

    expect(log.mock.calls).toEqual([
      ["select", "One"],
      ["move", "One", 0, 2],
    ]);
    await expect.poll(() => document.activeElement).toBe(field);
    field.remove();
  });

  test("leaves the focus to what the press of a tab has shown", async () => {
    const { container } = await render(<TabOwner canReorderTabs takesFocus />);
    const field = document.body.appendChild(document.createElement("input"));
    field.focus();
    await userEvent.click(container.querySelector("#c")!);
    await expect
      .poll(() => document.activeElement)
      .toBe(container.querySelector(".tabContent input"));
    field.remove();
  });

  test("has given the focus back when the keys come that a busy window has kept waiting", async () => {
    const { container } = await render(<TabOwner canReorderTabs takesFocus />);
    const tab = container.querySelector<HTMLElement>("#c")!;
    // All in one turn, as the browser does it then.
    tab.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
    await Promise.resolve();
    tab.focus();
    tab.dispatchEvent(new MouseEvent("mouseup", { bubbles: true }));
    expect(document.activeElement).toBe(container.querySelector(".tabContent input"));
  });

  test.each([true, false])(
    "takes the focus that goes with a page, also when tabs can be moved: %s",
    async (canReorderTabs) => {
      const { container } = await render(<TabOwner canReorderTabs={canReorderTabs} />);
      container.querySelector("input")!.focus();
      await userEvent.click(container.querySelector("#c")!);
      // Behind what the press has left to do.
      await new Promise((resolve) => setTimeout(resolve));
      expect(document.activeElement?.id).toBe("c");
      await userEvent.click(container.querySelector("#a")!);
      await expect.poll(() => document.activeElement?.id).toBe("a");
    },
  );

  test("goes through its pages by keyboard, past the close buttons", async () => {
    const { container } = await render(<TabOwner />);
    await userEvent.keyboard("{Tab}{ArrowRight}");
    expect(document.activeElement?.id).toBe("c");
    await userEvent.keyboard("{ArrowRight}{End}{Home}{ArrowLeft}{ArrowLeft}{Tab}");
    expect(log.mock.calls.flat()).toEqual(["c", "a", "c", "a", "c", "b"]);

    expect(document.activeElement).toBe(container.querySelector("input"));
    await userEvent.keyboard("{Control>}{PageDown}{/Control}");
    expect(log).toHaveBeenLastCalledWith("c");
  });

  test("keeps what pages share, and leads to all tabs in a smaller window", async () => {
    const { container } = await render(<TabOwner contentKey="shared" />);
    const input = container.querySelector("input")!;
    await userEvent.fill(input, "typed");
    await userEvent.keyboard("{Control>}{PageDown}{/Control}");
    expect(container.querySelector("input")!.value).toBe("typed");

    const tab = container.querySelector("#c")!;
    const view = container.querySelector<HTMLElement>(".tabview")!;
    view.style.width = "150px";
    await expect
      .poll(() => tab.getBoundingClientRect().right)
      .toBeLessThanOrEqual(view.getBoundingClientRect().right);

    tab.dispatchEvent(new WheelEvent("wheel", { deltaY: -500, bubbles: true, cancelable: true }));
    expect(container.querySelector("#a")!.getBoundingClientRect().left).toBeGreaterThanOrEqual(
      view.getBoundingClientRect().left,
    );
  });

  it.each([
    [["b", "c"], "a", ["a"], undefined, "c"],
    [["b", "c"], "b", ["a"], undefined, "b"],
    [[], "a", ["a"], "home", "home"],
    [[], "a", ["a"], undefined, undefined],
  ])("leaves of %j, with %s shown and %j closing", (left, current, closing, fallback, expected) => {
    expect(Tabview.getSelectedPageId(left, current, closing, fallback)).toBe(expected);
  });
});

/** Starts at the second of three pages, each with a close button. */
class TabOwner extends Component<{
  canReorderTabs?: boolean;
  contentKey?: string;
  takesFocus?: boolean;
}> {
  override state = { selectedId: "b" };

  override render(): ReactNode {
    return (
      <Tabview
        style={{ width: 400 }}
        stretchTabs={false}
        canReorderTabs={this.props.canReorderTabs}
        selectedId={this.state.selectedId}
        pages={["a", "b", "c"].map((id) => ({
          id,
          caption: `Page ${id}`,
          content: <input autoFocus={this.props.takesFocus} />,
          contentKey: this.props.contentKey,
          auxiliary: <Button caption="x" />,
        }))}
        onSelectTab={(selectedId) => {
          log(selectedId);
          this.setState({ selectedId });
        }}
      />
    );
  }
}

describe("a split container", () => {
  const panes: SplitPane[] = [
    { id: "left", initialSize: 200, minSize: 100, resizable: true },
    { id: "middle", stretch: true, minSize: 50 },
    { id: "right", initialSize: 100 },
  ];
  const ref = createRef<SplitContainer>();

  async function show(width: number) {
    const screen = await render(
      <div id="frame" style={{ width, height: 100 }}>
        <SplitContainer ref={ref} panes={panes} onPaneResized={log} />
      </div>,
    );
    const sizes = () =>
      panes.map(({ id }) => screen.container.querySelector(`#${id}Host`)!.clientWidth);
    return { ...screen, sizes, frame: screen.container.querySelector<HTMLElement>("#frame")! };
  }

  test("follows a drag and reports it once, with the sizes to keep", async () => {
    const { frame, sizes } = await show(600);
    const drag = (from: number, to: number) =>
      userEvent.dragAndDrop(frame, frame, {
        sourcePosition: { x: from, y: 50 },
        targetPosition: { x: to, y: 50 },
      });
    expect(sizes()).toEqual([200, 300, 100]);

    await drag(200, 260);
    expect(sizes()).toEqual([260, 240, 100]);
    expect(log).toHaveBeenCalledOnce();
    expect(ref.current!.getPaneSize("left")).toBeCloseTo(260, 0);
    // What is typed next goes where it went before.
    expect(document.activeElement).toBe(document.body);

    // The last pane has a fixed size.
    await drag(500, 560);
    expect(sizes()).toEqual([260, 240, 100]);
  });

  test("is moved by keys, as far as its panes allow", async () => {
    const { sizes, getByRole } = await show(600);
    const [sash] = getByRole("separator").elements() as HTMLElement[];
    sash.focus();
    await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowLeft}{ArrowDown}");
    expect([sizes(), sash.ariaValueNow]).toEqual([[220, 280, 100], "37"]);
    await userEvent.keyboard("{ArrowLeft}".repeat(9));
    expect(sizes()).toEqual([100, 400, 100]);
    expect(log).toHaveBeenCalled();
  });

  test("keeps its sizes while it is hidden", async () => {
    const { frame, sizes } = await show(600);
    frame.style.display = "none";
    await new Promise(requestAnimationFrame);
    frame.style.display = "";
    frame.style.width = "700px";

    await expect.poll(sizes).toEqual([200, 400, 100]);
  });

  test("leaves no keys to a hidden pane, and gives them back with its place", async () => {
    const draw = (initialSize: number) => (
      <div style={{ width: 600, height: 100 }}>
        <SplitContainer panes={[{ initialSize, content: <input /> }, { stretch: true }]} />
      </div>
    );
    const { container, rerender } = await render(draw(200));
    const input = container.querySelector("input")!;
    input.focus();
    await rerender(draw(0));
    await userEvent.keyboard("unseen");
    await rerender(draw(200));
    await userEvent.keyboard("seen");
    expect(input.value).toBe("seen");
  });
});

class SideBar extends Component<AccordionProperties, { expanded: boolean }> {
  override state = { expanded: true };

  override render(): ReactNode {
    return (
      <div style={{ width: 200, height: 400 }}>
        <Accordion
          sections={[
            {
              id: "first",
              caption: "First",
              expanded: this.state.expanded,
              stretch: true,
              actions: [
                { icon: IconGlyph.Add, command: { command: "add", title: "Add" } },
                {
                  icon: IconGlyph.Ellipsis,
                  choices: [{ command: { command: "sort", title: "Sort" } }],
                },
              ],
            },
            { id: "second", caption: "Second", stretch: true },
          ]}
          onSectionExpand={(_props, id, expanded) => {
            log("expand", id, expanded);
            this.setState({ expanded });
          }}
          onSectionAction={({ command }) => log("action", command)}
        />
      </div>
    );
  }
}

describe("an accordion", () => {
  test("opens and closes sections by pointer and keys", async () => {
    const { container, getByText } = await render(<SideBar />);
    await userEvent.click(getByText("First"));
    await expect.poll(() => container.querySelector("#firstHost")!.clientHeight).toBe(22);

    container.querySelector<HTMLElement>("#first .caption")!.focus();
    await userEvent.keyboard("{Enter}");
    expect(log.mock.calls).toEqual([
      ["expand", "first", false],
      ["expand", "first", true],
    ]);
  });

  test("reports actions and leaves the section as it is", async () => {
    const { container, getByText } = await render(<SideBar />);
    await userEvent.hover(getByText("First"));
    await userEvent.click(container.querySelector("#add")!);
    container.querySelector<HTMLElement>(".menuItem.accordionAction")!.focus();
    await userEvent.keyboard("{Enter}");
    await userEvent.click(getByText("Sort"));
    await expect.element(getByText("Sort")).not.toBeInTheDocument();
    await userEvent.keyboard("{Enter}");
    await expect.element(getByText("Sort")).toBeVisible();
    await userEvent.keyboard("{ArrowDown}{Enter}");

    expect(log.mock.calls).toEqual([
      ["action", "add"],
      ["action", ""],
      ["action", "sort"],
      ["action", ""],
      ["action", "sort"],
    ]);
  });
});
