import { createRef } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { NotificationType, StatusBarAlignment } from "../base";
import { requisitions } from "../messaging";
import { Button } from "./button";
import { Dialog } from "./dialogs/dialog";
import { Label } from "./label";
import { NotificationCenter } from "./notification-center";
import { TooltipProvider } from "./popups/tooltip-provider";
import { StatusBar } from "./status-bar";

const { Error: Failure, Information, Warning } = NotificationType;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});

afterEach(() => {
  vi.useRealTimers();
});

/** Lets time pass, with everything drawn that is due in it. */
async function pass(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds);
  await new Promise((resolve) => requestAnimationFrame(resolve));
}

const toasts = () =>
  Array.from(document.querySelectorAll(".toast .label"), (label) => label.textContent);
const bell = () => document.getElementById("showNotificationHistory")?.title;

async function showCenter() {
  const ref = createRef<NotificationCenter>();
  await render(
    <>
      <StatusBar />
      <NotificationCenter ref={ref} />
    </>,
  );
  return ref.current as NotificationCenter;
}

test("information passes by itself, a warning only leaves the screen", async () => {
  const center = await showCenter();
  const saved = center.showNotification({ type: Information, text: "Saved" });
  const slow = vi.fn();
  void center.showNotification({ type: Warning, text: "Slow" }).then(slow);
  await pass(100);
  await expect.poll(toasts).toEqual(["Slow", "Saved"]);
  await expect.poll(bell).toBe("2 New Notifications");

  // Also where no transition ends, as in a hidden window.
  await pass(5500);
  expect(await saved).toBeUndefined();
  await expect.poll(toasts).toEqual(["Slow"]);

  await pass(9500);
  await pass(500);
  await expect.poll(toasts).toEqual([]);
  expect(slow).not.toHaveBeenCalled();
  expect(bell()).toBe("1 New Notification");
});

test("a message that no longer holds leaves the screen before its time", async () => {
  const center = await showCenter();
  const holds = new AbortController();
  const until = holds.signal;
  const saved = center.showNotification({ type: Information, text: "Saved", until });
  void center.showNotification({ type: Failure, text: "Not saved", until });
  await pass(100);
  holds.abort();
  await pass(500);
  await expect.poll(toasts).toEqual([]);
  expect(await saved).toBeUndefined();
  await expect.poll(bell).toBe("1 New Notification");
});

test("the history keeps what was pushed off the screen, and settles it when cleared", async () => {
  const center = await showCenter();
  const answers = ["a", "b", "c", "d"].map((text) =>
    center.showNotification({ type: Failure, text }),
  );
  await pass(100);
  await expect.poll(toasts).toEqual(["d", "c", "b"]);

  document.getElementById("showNotificationHistory")?.click();
  await pass(0);
  expect(toasts()).toEqual(["d", "c", "b", "a"]);
  expect(document.querySelector("#historyHeader .label")?.textContent).toBe("4 NEW NOTIFICATIONS");
  expect(bell()).toBe("Hide Notifications");

  document.querySelector<HTMLElement>("[data-tooltip='Clear All Notifications']")?.click();
  expect(await Promise.all(answers)).toEqual([undefined, undefined, undefined, undefined]);
  await pass(0);
  expect(document.querySelector("#historyHeader .label")?.textContent).toBe("NO NOTIFICATIONS");
});

test("do not disturb lets only errors through, and a button answers its notification", async () => {
  const center = await showCenter();
  document.getElementById("showNotificationHistory")?.click();
  await pass(0);
  document.querySelector<HTMLElement>("[data-tooltip='Switch Do Not Disturb Mode']")?.click();
  document.getElementById("showNotificationHistory")?.click();
  await pass(0);

  void requisitions.execute("showWarning", "quiet");
  const answer = center.showNotification({ type: Failure, text: "loud", items: ["Retry", "Stop"] });
  await pass(100);
  await expect.poll(toasts).toEqual(["loud"]);
  expect(document.querySelector("#showNotificationHistory .codicon-bell-slash-dot")).not.toBeNull();

  document.querySelectorAll<HTMLElement>(".itemButton")[1].click();
  await pass(500);
  expect(await answer).toBe("Stop");
  await expect.poll(toasts).toEqual([]);
});

test("each press of Escape takes one more notification off the screen", async () => {
  const center = await showCenter();
  for (const text of ["a", "b", "c"]) void center.showNotification({ type: Failure, text });
  await pass(100);
  await userEvent.keyboard("{Escape}{Escape}");
  await pass(500);
  await expect.poll(toasts).toEqual(["a"]);
  await expect.poll(bell).toBe("3 New Notifications");
});

test("the timer of an earlier status message doesn't hide the later one", async () => {
  await render(<StatusBar />);
  const text = () => document.querySelector(".leftItems")?.textContent;

  StatusBar.setStatusBarMessage("first");
  await pass(3000);
  StatusBar.setStatusBarMessage("second");
  await pass(3000);
  expect(text()).toBe("second");
  await pass(2100);
  expect(text()).toBe("");

  StatusBar.setStatusBarMessage("third", Promise.reject(new Error("lost")));
  await pass(0);
  expect(text()).toBe("");
});

test("status items stand by priority, with their icons, and report their command", async () => {
  await render(<StatusBar />);
  const clicked = vi.fn((data: { type: string }) => data.type !== "");
  requisitions.register("statusBarButtonClick", clicked);
  for (const [priority, command] of [[undefined, "none"], [9], [990, "top"]] as const) {
    StatusBar.createStatusBarItem({
      text: `${priority} $(bell) $(Bell)`,
      command,
      priority,
      alignment: StatusBarAlignment.Right,
    });
  }
  await pass(0);

  const items = document.querySelectorAll<HTMLElement>(".rightItems > .button");
  expect(Array.from(items, (item) => item.textContent)).toEqual([
    "990  $(Bell)",
    "9  $(Bell)",
    "undefined  $(Bell)",
  ]);
  expect(items[0].querySelectorAll(".codicon-bell").length).toBe(1);
  items[0].click();
  items[1].click();
  expect(clicked.mock.calls.map(([{ type }]) => type)).toEqual(["top"]);
  requisitions.unregister("statusBarButtonClick", clicked);
});

test("without a status bar its items go to the host", () => {
  const sent = vi.spyOn(requisitions, "executeRemote").mockReturnValue(true);
  const item = StatusBar.createStatusBarItem({ id: "position", text: "Ln 1", timeout: 10 });
  item.text = "Ln 2";
  item.dispose();

  const common = { id: "vyr.position", tooltip: undefined, priority: undefined, alignment: 1 };
  expect(sent.mock.calls).toEqual([
    ["updateStatusBarItem", { ...common, state: "show", text: "Ln 1", timeout: 10 }],
    ["updateStatusBarItem", { ...common, state: "show", text: "Ln 2" }],
    ["updateStatusBarItem", { id: "vyr.position", state: "dispose" }],
  ]);
  sent.mockRestore();
});

test.each([
  ["a declared text", { "data-tooltip": "Clear" }, "x", "Clear"],
  ["a text that fits", {}, "short", undefined],
  ["a text that is cut off", {}, "y".repeat(600), "y".repeat(500)],
  [
    "JSON that is cut off, with every digit",
    { "data-tooltip-lang": "json" },
    '{"id": 12345678901234567890, "tags": [1, {}]}',
    '{\n    "id": 12345678901234567890,\n    "tags": [\n        1,\n        {}\n    ]\n}',
  ],
  ["markup as text", {}, "<b>bold</b> ".repeat(9), "<b>bold</b> ".repeat(9)],
])("the tooltip shows %s", async (_name, attributes, caption, expected) => {
  const screen = await render(
    <>
      <Label
        id="target"
        caption={caption}
        style={{ display: "block", width: 100 }}
        {...attributes}
      />
      <TooltipProvider showDelay={200} />
    </>,
  );

  await userEvent.hover(screen.getByText(caption.trim()));
  await pass(250);
  const tooltip = () => document.querySelector(".tooltip")?.textContent;
  await expect.poll(tooltip).toBe(expected);
  if ("data-tooltip" in attributes) {
    document.querySelector<HTMLElement>("#target")!.dataset.tooltip = "Newer";
    await expect.poll(tooltip).toBe("Newer");
    document.body.dispatchEvent(new MouseEvent("mouseleave"));
    await expect.poll(tooltip).toBeUndefined();
  }
  await userEvent.unhover(screen.getByText(caption.trim()));
});

test("a tooltip tells what holds when it comes up, and covers nothing at the window's edge", async () => {
  const screen = await render(
    <>
      <span data-tooltip="Stop" style={{ position: "fixed", bottom: 0 }}>
        Button
      </span>
      <TooltipProvider showDelay={200} />
    </>,
  );
  const button = screen.getByText("Button");
  await userEvent.hover(button);
  (button.element() as HTMLElement).dataset.tooltip = "Run";
  await pass(250);
  await expect.poll(() => document.querySelector(".tooltip")?.textContent).toBe("Run");
  const { bottom } = document.querySelector(".tooltip")!.getBoundingClientRect();
  expect(bottom).toBeLessThan(button.element().getBoundingClientRect().top);
  await userEvent.unhover(button);
});

test("an icon tells its name to the keys, too, and a button with words doesn't repeat it", async () => {
  await render(
    <>
      <Button data-tooltip="Discard Changes" />
      <Button data-tooltip="Words" caption="Words" />
      <TooltipProvider showDelay={200} />
    </>,
  );
  const tooltip = () => document.querySelector(".tooltip")?.textContent;
  await userEvent.keyboard("{Tab}");
  await pass(250);
  await expect.poll(tooltip).toBe("Discard Changes");
  await userEvent.keyboard("{Tab}");
  await pass(250);
  expect(tooltip()).toBeUndefined();
});

test("no tooltip covers what a key has opened beside the pointer", async () => {
  const cell = (text: string) => (
    <>
      <span key={text} data-tooltip={text}>
        Cell
      </span>
      <TooltipProvider showDelay={200} />
    </>
  );
  const screen = await render(cell("Old"));
  const tooltip = () => document.querySelector(".tooltip")?.textContent;
  await userEvent.hover(screen.getByText("Cell"));
  await pass(250);
  await expect.poll(tooltip).toBe("Old");
  await userEvent.keyboard("{Tab}");
  await screen.rerender(cell("New"));
  // The browser takes its time to notice that something else lies below the pointer.
  for (let frame = 0; frame < 20; frame++) await pass(50);
  expect(tooltip()).toBeUndefined();
  await userEvent.hover(screen.getByText("Cell"), { position: { x: 2, y: 2 } });
  await pass(250);
  await expect.poll(tooltip).toBe("New");
  await userEvent.unhover(screen.getByText("Cell"));
});

test("notifications leave the buttons of a dialog free, and those of a result", async () => {
  const center = await showCenter();
  const dialog = createRef<Dialog>();
  await render(
    <Dialog
      ref={dialog}
      caption="Low"
      content={<div style={{ height: 5000 }} />}
      actions={{ end: [<Button key="ok" id="ok" caption="OK" />] }}
    />,
  );
  void center.showNotification({ type: Failure, text: "Not saved" });
  await pass(500);
  // It has stood there for a while.
  for (let frame = 0; frame < 20; frame++) await pass(0);
  dialog.current!.open();
  const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();

  await expect.poll(() => document.querySelector("#ok")).not.toBeNull();
  await expect.poll(() => box(".toast").bottom <= box("#ok").top).toBe(true);
  dialog.current!.close(true);
  await expect.poll(() => window.innerHeight - box(".toast").bottom).toBeLessThan(40);
  const status = document.createElement("div");
  status.className = "vyr resultStatus";
  status.style.cssText = "position: fixed; inset: auto 0 0; height: 32px";
  document.body.append(status);
  await expect.poll(() => box(".toast").bottom <= box(".resultStatus").top).toBe(true);
  status.remove();
});
