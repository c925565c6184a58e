import { Component, createRef, type ReactNode } from "react";
import { describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ComponentPlacement } from "../../base";
import { Dropdown, type DropdownProperties } from "../dropdown";
import { DropdownItem } from "../dropdown-item";
import { typeWord } from "../testing/type-word";
import { clampToScreen, computeFlippedPosition } from "./placement";
import { Popup } from "./popup";

const { BottomLeft, BottomRight, RightBottom, RightTop, TopCenter, TopLeft, TopRight } =
  ComponentPlacement;

// The visible area is 400 by 300, the anchor 20 by 20, the distance 10.
test.each([
  ["goes where it was asked to", TopLeft, [200, 200], [100, 80], [200, 110], TopLeft],
  ["flips below without room above", TopLeft, [200, 20], [100, 80], [200, 50], BottomLeft],
  ["flips both ways in a corner", TopLeft, [370, 20], [100, 80], [290, 50], BottomRight],
  ["flips up beside the anchor", RightTop, [20, 250], [100, 80], [50, 190], RightBottom],
  ["is pushed up without room for a flip", RightTop, [20, 150], [100, 200], [50, 100], RightTop],
  ["is pushed right without room for a flip", TopRight, [200, 200], [350, 80], [50, 110], TopRight],
  ["keeps its centre over the anchor", TopCenter, [390, 200], [100, 80], [350, 110], TopCenter],
] as const)("content %s", (_name, placement, [x, y], [width, height], [left, top], style) => {
  const container = document.createElement("div");
  container.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 400px; height: 300px";
  const content = document.createElement("div");
  content.style.cssText = `width: ${width}px; height: ${height}px`;
  content.className = placement;
  document.body.append(container, content);

  const anchor = new DOMRect(x, y, 20, 20);
  const position = computeFlippedPosition(placement, content, anchor, 10, true, container);
  const result = { ...position, style: content.className };
  container.remove();
  content.remove();

  expect(result).toEqual({ left, top, style });
});

test("a rectangle is kept inside the window", () => {
  expect(clampToScreen(new DOMRect(-30, 20, 100, 40), -5, -2)).toEqual([0, 18]);
});

test("a pop-up is placed by the size of its content, also when that grows later", async () => {
  const ref = createRef<Popup>();
  const popup = (height: number) => (
    <Popup ref={ref} placement={TopLeft} showArrow={false} pinned>
      <div style={{ width: 80, height }} />
    </Popup>
  );
  const screen = await render(popup(40));
  ref.current?.open(new DOMRect(100, 400, 50, 20));
  await expect.poll(() => ref.current?.clientRect?.bottom).toBe(400);

  await screen.rerender(popup(120));
  await expect.poll(() => ref.current?.clientRect?.bottom).toBe(400);
  expect(ref.current?.clientRect?.height).toBeGreaterThan(120);
});

test("a press outside a pop-up closes it, a press inside doesn't", async () => {
  const ref = createRef<Popup>();
  const onClose = vi.fn((_cancelled: boolean) => {});
  const screen = await render(
    <Popup ref={ref} placement={BottomLeft} onClose={onClose}>
      Inside
    </Popup>,
  );
  ref.current?.open(new DOMRect(100, 100, 50, 20));

  await screen.getByText("Inside").click();
  expect(ref.current?.isOpen).toBe(true);
  await userEvent.click(document.querySelector(".popupPortal") as Element, {
    position: { x: 5, y: 5 },
  });
  expect(onClose.mock.calls).toEqual([[true, expect.anything()]]);
});

const log = vi.fn();

class DropdownOwner extends Component<DropdownProperties> {
  override state = { selection: this.props.selection ?? new Set<string>() };

  override render(): ReactNode {
    return (
      <Dropdown
        id="kind"
        {...this.props}
        selection={this.state.selection}
        onSelect={(final, selection) => {
          log(final, [...selection].join());
          this.setState({ selection });
        }}
        onCancel={() => log("cancel")}
      >
        {["table", "view", "event"].map((kind) => (
          <DropdownItem key={kind} id={kind} caption={kind.toUpperCase()} />
        ))}
      </Dropdown>
    );
  }
}

test.each([
  [
    "the arrows choose at once while the list is closed",
    "{ArrowDown}{ArrowUp}{ArrowUp}",
    [
      [true, "view"],
      [true, "table"],
      [true, "event"],
    ],
  ],
  ["Enter chooses from the open list", " {ArrowDown}{ArrowDown}{Enter}", [[true, "event"]]],
  ["typing finds an entry", " {End}{Home}e{Enter}", [[true, "event"]]],
  [
    "Escape leaves the choice and the place",
    " {ArrowDown}{Escape}{ArrowDown}",
    [["cancel"], [true, "view"]],
  ],
  ["Tab dismisses the open list", " {Tab}", [["cancel"], ["cancel"]]],
])("in a drop-down %s", async (_name, keys, expected) => {
  log.mockClear();
  await render(<DropdownOwner selection="table" />);
  document.getElementById("kind")?.focus();

  await userEvent.keyboard(keys);
  expect(log.mock.calls).toEqual(expected);
});

test("a press on the list of a drop-down, or beside it, leaves the focus where it was", async () => {
  log.mockClear();
  const screen = await render(<DropdownOwner selection="table" optional />);

  await userEvent.click(document.getElementById("kind") as HTMLElement);
  const list = document.querySelector(".dropdownList") as HTMLElement;
  expect(list.getBoundingClientRect().width).toBe(
    document.getElementById("kind")?.getBoundingClientRect().width,
  );
  await screen.getByText("VIEW").click();
  expect(log.mock.calls).toEqual([[true, "view"]]);
  expect(document.activeElement?.id).toBe("kind");

  await userEvent.click(document.getElementById("kind") as HTMLElement);
  await screen.getByText("empty").click();
  expect(log.mock.lastCall).toEqual([true, ""]);

  await userEvent.click(document.getElementById("kind") as HTMLElement);
  await userEvent.click(document.querySelector(".popupPortal") as Element, {
    position: { x: 600, y: 5 },
  });
  expect(log.mock.lastCall).toEqual(["cancel"]);
  expect(document.activeElement?.id).toBe("kind");
});

test("a drop-down with several choices stays open and shows them as tags", async () => {
  log.mockClear();
  const screen = await render(<DropdownOwner multiSelect selection={new Set(["view"])} />);

  await userEvent.click(document.getElementById("kind") as HTMLElement);
  await screen.getByRole("checkbox", { name: "EVENT" }).click();
  await screen.getByRole("checkbox", { name: "VIEW" }).click();

  expect(log.mock.calls).toEqual([
    [true, "view,event"],
    [true, "event"],
  ]);
  const tags = Array.from(document.querySelectorAll("#kind .tag"), (tag) => tag.textContent);
  expect(tags).toEqual(["EVENT"]);
});

test("the arrows go on from a choice that the owner has made", async () => {
  log.mockClear();
  const dropdown = (selection: string) => (
    <Dropdown id="kind" selection={selection} onSelect={(_final, chosen) => log([...chosen][0])}>
      {["a", "b", "c", "d"].map((id) => (
        <DropdownItem key={id} id={id} caption={id} />
      ))}
    </Dropdown>
  );
  const screen = await render(dropdown("a"));
  await screen.rerender(dropdown("c"));

  document.getElementById("kind")?.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(log.mock.calls).toEqual([["d"]]);
});

test("a space chooses, unless it goes on in a name", async () => {
  log.mockClear();
  await render(
    <Dropdown id="kind" onSelect={(_final, [id]) => log(id)}>
      {["Dark Blue", "Dark Red"].map((id) => (
        <DropdownItem key={id} id={id} caption={id} />
      ))}
    </Dropdown>,
  );
  document.getElementById("kind")?.focus();
  await userEvent.keyboard("{Enter}");
  typeWord("dark r");
  await userEvent.keyboard(" ");
  expect(log.mock.calls).toEqual([["Dark Red"]]);
});

describe("the list of a drop-down", () => {
  const show = async (count: number, selection?: string) => {
    log.mockClear();
    const screen = await render(
      <Dropdown
        id="kind"
        style={{ width: 200 }}
        selection={selection}
        onSelect={(_final, [id]) => log(id)}
      >
        {Array.from({ length: count }, (_, index) => `table_${index}`).map((id) => (
          <DropdownItem key={id} id={id} caption={id} />
        ))}
      </Dropdown>,
    );
    document.getElementById("kind")?.focus();
    return screen;
  };

  test("heeds the pointer only when it moves", async () => {
    await show(60);
    // Where an entry of the open list will be.
    await userEvent.hover(document.body, { position: { x: 100, y: 200 } });
    await userEvent.keyboard("{Enter}");
    typeWord("table_45");
    await new Promise((resolve) => setTimeout(resolve, 100));
    await userEvent.keyboard("{Enter}");
    expect(log.mock.calls).toEqual([["table_45"]]);

    await userEvent.keyboard("{Enter}");
    await userEvent.hover(document.querySelector("#table_40")!);
    await userEvent.keyboard("{Enter}");
    expect(log).toHaveBeenLastCalledWith("table_40");
  });

  test("draws of ten thousand entries those in view, wherever it starts", async () => {
    await show(10_000, "table_7000");
    await userEvent.keyboard("{Enter}");
    await expect.element(page.getByText("table_7000").last()).toBeVisible();
    const list = document.querySelector(".dropdownList")!;
    list.scrollTop = 3000 * 24;
    await expect.element(page.getByText("table_3003")).toBeVisible();
    await userEvent.keyboard("{End}{ArrowUp}");
    await expect.element(page.getByText("table_9998")).toBeVisible();
    expect(document.querySelectorAll(".dropdownItem").length).toBeLessThan(100);
    await userEvent.keyboard("{Enter}");
    expect(log.mock.calls).toEqual([["table_9998"]]);
  });

  test("says that it is empty", async () => {
    const screen = await show(0);
    await userEvent.keyboard("{Enter}");
    await expect.element(screen.getByText("No entries")).toBeVisible();
  });
});
