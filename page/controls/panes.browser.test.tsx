import { Component, createRef, type ReactNode } from "react";
import { beforeEach, describe, expect, it, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Accordion, type AccordionProperties } from "./accordion";
import { IconGlyph } from "./icon-glyph";
import { SplitContainer, type SplitPane } from "./split-container";
import { Tabview, type TabviewProperties } from "./tabview";

const log = vi.fn();

beforeEach(() => log.mockClear());

/** Moves the pointer from the middle of an element, as a hand would. */
function drag(element: Element, x: number, y: number): void {
  const { height, left, top, width } = element.getBoundingClientRect();
  const start = { clientX: left + width / 2, clientY: top + height / 2 };
  const send = (type: string, moved: number) =>
    element.dispatchEvent(
      new PointerEvent(type, {
        clientX: start.clientX + x * moved,
        clientY: start.clientY + y * moved,
        buttons: 1,
        bubbles: true,
      }),
    );
  element.setPointerCapture = () => {};
  for (const moved of [0.5, 1.5, 1]) {
    if (moved === 0.5) {
      send("pointerdown", 0);
    }
    send("pointermove", moved);
  }
  send("pointerup", 1);
}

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

    await vi.waitFor(() =>
      expect(closeTabs.mock.calls.map(([ids]: unknown[]) => ids)).toEqual(closed),
    );
  });

  test("moves a tab to where it is dropped", async () => {
    const { container } = await show({ canReorderTabs: true });
    const [first, , last] = container.querySelectorAll(".tabItem");
    const dataTransfer = new DataTransfer();
    const send = (element: Element, type: string) =>
      element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
    send(first, "dragstart");
    send(last, "dragenter");
    send(last, "dragover");
    send(last, "drop");

    expect(log.mock.calls).toEqual([["move", "One", 0, 2]]);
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
    const { container, sizes } = await show(600);
    expect(sizes()).toEqual([200, 300, 100]);

    drag(container.querySelector("#leftSash")!, 60, 0);
    expect(sizes()).toEqual([260, 240, 100]);
    expect(log).toHaveBeenCalledOnce();
    expect(ref.current!.getPaneSize("left")).toBe(260);

    drag(container.querySelector("#middleSash")!, 60, 0);
    expect(sizes()).toEqual([260, 240, 100]);
  });

  test("keeps its sizes while it is hidden", async () => {
    const { frame, sizes } = await show(600);
    frame.style.display = "none";
    await new Promise(requestAnimationFrame);
    frame.style.display = "";
    frame.style.width = "700px";

    await vi.waitFor(() => expect(sizes()).toEqual([200, 400, 100]));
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
    await vi.waitFor(() => expect(container.querySelector("#firstHost")!.clientHeight).toBe(22));

    container.querySelector<HTMLElement>("#first > .title")!.focus();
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

    expect(log.mock.calls).toEqual([
      ["action", "add"],
      ["action", ""],
      ["action", "sort"],
    ]);
  });
});
