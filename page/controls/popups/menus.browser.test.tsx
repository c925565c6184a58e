/*
 * Drives the menus in a real browser with pointer and keys, and compares what the user does with
 * what the callbacks receive. Most tests go through showMenu, whose button opens the menu by way
 * of the shared ref; the callbacks write to the shared log, so one comparison covers both the
 * calls and their order. The last test puts a fake host bridge on the window instead: requests
 * collects what the page sends, and sendEvent plays the host's answers.
 */
import { createRef } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { NativeMenuEvent, NativeMenuRequest } from "../../../protocol/native-menus";
import { ComponentPlacement } from "../../base";
import { Button } from "../button";
import { SplitButton } from "../split-button";
import { Menu, MenuItem, type MenuProperties } from "./menu";

const log = vi.fn();
const ref = createRef<Menu>();

beforeEach(() => log.mockClear());

/**
 * The given properties are spread last, so a test can replace a default callback; one that
 * replaces onItemClick no longer gets choices in the log.
 */
async function showMenu(properties: MenuProperties = {}) {
  return render(
    <>
      <Button
        id="opener"
        caption="Menu"
        onClick={(event) =>
          ref.current?.open(event.currentTarget.getBoundingClientRect(), false, {}, "payload")
        }
      />
      <Menu
        ref={ref}
        placement={ComponentPlacement.BottomLeft}
        isItemDisabled={({ id }) => id === "paste"}
        onItemClick={({ id }, altActive, payload) => {
          // The braces matter: the handler answers undefined, which lets the menu close, whereas
          // an answer of false would keep it open.
          log(id, altActive, payload);
        }}
        onOpen={() => log("open")}
        onClose={(cancelled) => log("close", cancelled)}
        {...properties}
      >
        <MenuItem command={{ title: "-", command: "" }} />
        <MenuItem id="paste" command={{ title: "Paste", command: "paste" }} />
        <MenuItem
          id="copy"
          checked
          command={{ title: "Copy", command: "copy" }}
          altCommand={{ title: "Copy All", command: "copyAll" }}
        />
        <MenuItem id="more" command={{ title: "More", command: "" }}>
          <MenuItem id="first" command={{ title: "First", command: "first" }} />
          <MenuItem id="last" command={{ title: "Last", command: "last" }} />
        </MenuItem>
      </Menu>
    </>,
  );
}

test("the keyboard goes through a menu and its sub-menu, wherever the pointer rests", async () => {
  const screen = await showMenu();
  await screen.getByText("Menu").click();
  // Leaves the pointer resting where More appears, then closes everything and clears the log, so
  // that the second opening is by keyboard alone with the pointer in the way.
  await userEvent.hover(screen.getByText("More"));
  await userEvent.keyboard("{Escape}{Escape}");
  log.mockClear();
  document.getElementById("opener")?.focus();
  const openMenus = () => document.querySelectorAll(".popup.menu").length;

  await userEvent.keyboard("{Enter}");
  await expect.poll(openMenus).toBe(1);
  // With no entry active yet, ArrowUp goes to the last one, More, and ArrowRight opens its
  // sub-menu.
  await userEvent.keyboard("{ArrowUp}{ArrowRight}");
  await expect.poll(openMenus).toBe(2);
  await userEvent.keyboard("{ArrowLeft}");
  await expect.poll(openMenus).toBe(1);
  await userEvent.keyboard("{ArrowRight}");
  await expect.poll(openMenus).toBe(2);
  // The sub-menu opened by key starts on First, so a single ArrowDown reaches Last.
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.poll(openMenus).toBe(0);

  expect(log.mock.calls).toEqual([["open"], ["last", false, "payload"], ["close", false]]);
  expect(document.activeElement?.id).toBe("opener");
});

test("the Alt key shows and chooses the other commands; disabled entries do nothing", async () => {
  const screen = await showMenu();
  await screen.getByText("Menu").click();

  // Paste is disabled through isItemDisabled: the press must neither log anything nor close the
  // menu, or the next step would find no Copy All.
  await screen.getByText("Paste").click();
  // Holds Alt down until the matching release below, so the click happens while the other titles
  // show.
  await userEvent.keyboard("{Alt>}");
  await screen.getByText("Copy All").click();
  await userEvent.keyboard("{/Alt}");
  await expect.poll(() => log.mock.lastCall).toEqual(["close", false]);

  // The id stays "copy" for either command; only the second argument tells that the alternative
  // was chosen.
  expect(log.mock.calls).toEqual([["open"], ["copy", true, "payload"], ["close", false]]);
});

test.each([
  ["stays open after an answer of false", () => false, true],
  ["closes once a promise comes true", () => Promise.resolve(true), false],
  ["stays open after a promise of false", () => Promise.resolve(false), true],
])("a menu %s", async (_name, onItemClick, isOpen) => {
  const screen = await showMenu({ onItemClick });
  await screen.getByText("Menu").click();
  await screen.getByText("Copy").click();
  // Gives a late close time to happen. Without the wait, the cases that expect an open menu would
  // pass at once, before the promise had been dealt with.
  await new Promise((resolve) => setTimeout(resolve, 20));

  await expect.poll(() => document.querySelectorAll(".popup.menu").length > 0).toBe(isOpen);
  await userEvent.keyboard("{Escape}");
});

test("Enter leads into a sub-menu", async () => {
  // Answers false for More alone, the answer that keeps a menu open.
  const screen = await showMenu({ onItemClick: ({ id }) => id !== "more" });
  await screen.getByText("Menu").click();
  await userEvent.keyboard("{ArrowUp}{Enter}");
  await expect.element(screen.getByText("First")).toBeVisible();
  expect(document.querySelector(".submenu .menuItem.active")?.textContent).toBe("First");
  await userEvent.keyboard("{Escape}{Escape}");
});

test("an entry means one thing, however often it is pressed before the menu has gone", async () => {
  const screen = await showMenu();
  await screen.getByText("Menu").click();
  // Takes the element once and clicks it twice in the same task, so the second press comes before
  // the menu can be gone.
  const entry = screen.getByText("Copy").element() as HTMLElement;
  for (const _ of [1, 2]) entry.click();
  await expect.poll(() => log.mock.lastCall).toEqual(["close", false]);
  expect(log.mock.calls).toEqual([["open"], ["copy", false, "payload"], ["close", false]]);
});

test("a press anywhere else closes the menu before it has its own effect", async () => {
  // Returns how many menus are open at the moment of the click; 0 proves that the mousedown had
  // already closed the menu, since the click listener on the body closes it only after a timeout.
  const pressed = vi.fn(() => document.querySelectorAll(".popup.menu").length);
  const screen = await showMenu();
  // The margin keeps this button clear of the open menu, which would otherwise cover it.
  await render(<Button id="other" caption="Other" onClick={pressed} style={{ marginLeft: 300 }} />);
  await screen.getByText("Menu").click();

  await userEvent.click(document.getElementById("other") as HTMLElement);
  expect(log.mock.calls).toEqual([["open"], ["close", false]]);
  expect(pressed).toHaveReturnedWith(0);
});

test("a split button acts, or opens the menu of its alternatives", async () => {
  const show = (disabled: boolean) => (
    <SplitButton
      caption="Run"
      disabled={disabled}
      onClick={() => log("run")}
      menu={
        <Menu useNativeMenu={false} onItemClick={({ id }) => void log(id)}>
          <MenuItem id="explain" command={{ title: "Explain", command: "" }} />
        </Menu>
      }
    />
  );
  const { getByRole, getByText, rerender } = await render(show(false));
  await getByText("Run").click();
  // On the primary part ArrowDown opens nothing; Tab then moves to the part that does.
  document.querySelector<HTMLElement>(".splitButtonPrimary")!.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(log.mock.calls).toEqual([["run"]]);

  await userEvent.keyboard("{Tab}{ArrowDown}");
  await expect.element(getByText("Explain")).toBeVisible();
  await userEvent.keyboard("{Enter}");
  expect(log).toHaveBeenLastCalledWith("explain");
  await getByRole("button", { name: "More" }).click();
  await getByText("Explain").click();
  // One "run" and two "explain", by key and by pointer. The count must not grow once the button is
  // disabled.
  expect(log).toHaveBeenCalledTimes(3);

  await rerender(show(true));
  // Without force the click would wait for the disabled button to become enabled.
  await getByText("Run").click({ force: true });
  await getByRole("button", { name: "More" }).click({ force: true });
  expect(log).toHaveBeenCalledTimes(3);
  expect(document.querySelector(".popup.menu")).toBeNull();
});

// In the desktop host.

const requests: NativeMenuRequest[] = [];
let sendEvent: ((event: NativeMenuEvent) => void) | undefined;
const bridge = {
  showNativeMenu: async (request: NativeMenuRequest) => {
    requests.push(request);
  },
  closeNativeMenu: async () => {},
  setNativeMenuHandler: (handler: typeof sendEvent) => {
    sendEvent = handler;
  },
  postMessage: () => {},
};

// NativeMenu looks up the bridge at each opening, so one left behind would send later menus to the
// host.
afterEach(() => Object.assign(window, { hostBridge: undefined }));

test("the host gets the whole menu, and its owner the entry that was chosen there", async () => {
  Object.assign(window, { hostBridge: bridge });
  await showMenu({
    customCommand: ({ id, command }, payload) =>
      id === "first" ? { title: `First ${payload}`, command: "" } : command,
  });
  const anchor = new DOMRect(10, 20, 100, 30);
  ref.current?.open(anchor, true, undefined, "row");

  const [{ id, items, positioningItem, x, y }] = requests;
  // The bottom left corner of the anchor: x = 10 + 100 * 0 and y = 20 + 30 * 1. Item 0 is a
  // separator and item 1 is disabled, which makes 2 the first enabled one.
  expect({ x, y, positioningItem }).toEqual({ x: 10, y: 50, positioningItem: 2 });
  // Ids count positions among the children, separators included. "First row" shows that
  // customCommand received the payload.
  expect(items).toEqual([
    { id: "root.0", type: "separator" },
    { id: "root.1", type: "normal", label: "Paste", enabled: false, checked: false },
    { id: "root.2", type: "normal", label: "Copy", enabled: true, checked: true },
    {
      id: "root.3",
      label: "More",
      enabled: true,
      submenu: [
        { id: "root.3.0", type: "normal", label: "First row", enabled: true, checked: false },
        { id: "root.3.1", type: "normal", label: "Last", enabled: true, checked: false },
      ],
    },
  ]);

  // A select leaves the registration in place and the first close deletes it, so the repeated
  // close reaches nobody.
  sendEvent?.({ type: "select", requestId: id, itemId: "root.3.1" });
  sendEvent?.({ type: "close", requestId: id, cancelled: false });
  sendEvent?.({ type: "close", requestId: id, cancelled: false });
  expect(log.mock.calls).toEqual([["open"], ["last", false, "row"], ["close", false]]);

  // A context menu leaves the place to the pointer.
  ref.current?.open(new DOMRect(10, 20, 2, 2), false);
  // An anchor at most 2 wide and high, opened without activating an entry, counts as the pointer,
  // so no coordinates are sent.
  expect(requests.at(-1)).not.toHaveProperty("x");

  // Asked for by a key, it belongs to what has the focus, wherever the pointer rests.
  const field = document.body.appendChild(document.createElement("button"));
  field.addEventListener("contextmenu", (event) => ref.current?.openFor(event));
  field.focus();
  // Shift+F10 raises contextmenu on the focused element without any pointer press.
  await userEvent.keyboard("{Shift>}{F10}{/Shift}");
  const { bottom, left } = field.getBoundingClientRect();
  expect(requests.at(-1)).toMatchObject({ x: left, y: bottom, positioningItem: 2 });
  // Appended by hand, outside render, so it has to be removed by hand.
  field.remove();
});
