/*
 * Renders controls into a real page and checks them from outside, through dispatched events,
 * computed styles, classes and text. Probe turns the base class's hooks into entries in one shared
 * mock, to which the caller's click handler also writes, so a single call list shows who ran and
 * in what order. The label tests poll for their first result, so they don't rely on the text being
 * drawn as soon as rendering resolves.
 */
import type { DragEvent, MouseEvent, ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { DragEventType, type MouseEventType } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Divider } from "./divider";
import { Grid, GridCell } from "./grid";
import { Label } from "./label";
import { Orientation } from "./layout";
import { TagInput } from "./tag-input";

/**
 * The first test compares the whole call list, so Probe events recorded before it and not cleared
 * would break it.
 */
const seen = vi.fn();

class Probe extends ComponentBase<ComponentProperties & { secret?: string }> {
  constructor(props: ComponentProperties) {
    super(props);
    // Keeps the property out of unhandledProperties, which render spreads onto the div.
    this.addHandledProperties("secret");
    // Makes these two events reach the hooks even though the tests pass no handler for them.
    this.connectEvents("onMouseMove", "onDragOver");
  }

  override render(): ReactNode {
    return <div className={this.getEffectiveClassNames(["probe"])} {...this.unhandledProperties} />;
  }

  protected override handleMouseEvent(_type: MouseEventType, event: MouseEvent): boolean {
    seen("hook", event.type);
    // False stops the event before the caller's handler, so a ctrl click leaves only a hook entry.
    return !event.ctrlKey;
  }

  protected override handleDragEvent(type: DragEventType, _event: DragEvent): boolean {
    // The enum's reverse lookup records a readable name, such as "Over" for dragover.
    seen("hook", DragEventType[type]);
    return true;
  }
}

test("an event passes the control's hook before the caller, and neither when disabled", async () => {
  const probe = (disabled: boolean) => (
    <Probe
      id="probe"
      secret="x"
      className="vyr mine"
      size={2}
      disabled={disabled}
      onClick={(event, props) => seen("caller", event.type, props.id)}
    />
  );
  const screen = await render(probe(false));
  const element = document.getElementById("probe") as HTMLElement;
  // React listens at its root, so an event that doesn't bubble would never reach the control.
  const fire = (type: string, options: MouseEventInit = {}) =>
    element.dispatchEvent(new globalThis.MouseEvent(type, { bubbles: true, ...options }));

  fire("click");
  fire("click", { ctrlKey: true });
  fire("mousemove");
  // React updates the same div in place, so the element fetched earlier stays valid.
  await screen.rerender(probe(true));
  fire("click");
  // Unlike the click before it, a dragover still reaches the hook of a disabled control.
  fire("dragover");

  expect(seen.mock.calls).toEqual([
    ["hook", "click"],
    ["caller", "click", "probe"],
    ["hook", "click"],
    ["hook", "mousemove"],
    ["hook", "Over"],
  ]);
  // Fixes the class order: vyr once in front, the control's own class, the caller's other class,
  // then the size.
  expect(element.className).toBe("vyr probe mine 2");
  expect(element.hasAttribute("secret")).toBe(false);
});

test("a disabled control lets through the keys of commands alone", async () => {
  await render(<Probe id="probe" disabled onClick={() => {}} onKeyDown={() => {}} />);
  // dispatchEvent returns false once a handler has called preventDefault, so true means the event
  // got through.
  const passes = (event: Event) => document.getElementById("probe")!.dispatchEvent(event);
  // Without cancelable, preventDefault has no effect and every result would be true.
  const more = { bubbles: true, cancelable: true };
  const press = (key: string, ctrlKey = false) =>
    passes(new globalThis.KeyboardEvent("keydown", { key, ctrlKey, ...more }));
  expect([press("Tab"), press("F5"), press("s", true)]).toEqual([true, true, true]);
  const click = new globalThis.MouseEvent("click", { ctrlKey: true, ...more });
  // "F" is blocked while "F5" passes, and ctrl excuses a key but not a click.
  expect([press("F"), press("Enter"), passes(click)]).toEqual([false, false, false]);
});

test("a caller's style wins on a container and loses on a grid", async () => {
  await render(
    <>
      <Container
        id="container"
        orientation={Orientation.TopDown}
        style={{ flexDirection: "row-reverse" }}
      />
      <Grid id="grid" columns={[120, "auto"]} rowGap={8} style={{ rowGap: 1, width: 300 }}>
        <GridCell id="cell" columnSpan={2} rowSpan={3} />
      </Grid>
    </>,
  );
  const style = (id: string) => getComputedStyle(document.getElementById(id) as HTMLElement);

  expect(style("container").flexDirection).toBe("row-reverse");
  // The grid's own gap of 8 beats the style's 1, while the width of 300 still applies and leaves
  // 300 - 120 = 180 for the auto column.
  expect([style("grid").rowGap, style("grid").gridTemplateColumns]).toEqual(["8px", "120px 180px"]);
  expect([style("cell").gridColumn, style("cell").gridRow]).toEqual(["span 2", "span 3"]);
});

test("a divider lights up under a resting pointer only", async () => {
  // Only timeouts are faked, before the divider can start one; other timing functions stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await render(<Divider id="divider" />);
  const element = document.getElementById("divider") as HTMLElement;
  const fire = (type: string) =>
    element.dispatchEvent(new globalThis.MouseEvent(type, { bubbles: true }));

  fire("mouseover");
  // Stops just short of the delay, which lies between 290 and 310 ms; the further 500 ms show that
  // leaving cancels the pending highlight.
  vi.advanceTimersByTime(290);
  fire("mouseout");
  vi.advanceTimersByTime(500);
  expect(element).not.toHaveClass("hover");

  fire("mouseover");
  vi.advanceTimersByTime(310);
  expect(element).toHaveClass("hover");
  vi.useRealTimers();
});

test("a label draws terminal colours and takes everything else as text", async () => {
  const label = (caption: string) => <Label id="label" language="ansi" caption={caption} />;
  // Codes 1, 31 and 44 set bold, red on blue, and 7 swaps the two colours, so the text turns blue
  // on red. Code 0 resets all of it. Palette colour 196 is 16 + 5 * 36, full red without green or
  // blue.
  const screen = await render(label("\x1b[1;31;44;7mbad\x1b[0m <b>&amp;</b>\x1b[38;5;196m!"));
  const runs = () =>
    Array.from(document.querySelectorAll<HTMLElement>("#label > span"), (run) => [
      run.textContent,
      run.style.color,
      run.style.backgroundColor,
      run.className,
    ]);

  await expect.poll(runs).toEqual([
    ["bad", "rgb(45, 125, 215)", "rgb(222, 74, 70)", "ansi-bold"],
    [" <b>&amp;</b>", "", "", ""],
    ["!", "rgb(255, 0, 0)", "", ""],
  ]);

  // A window title and an erase-line sequence draw nothing, so only the plain word remains.
  await screen.rerender(label("\x1b]0;title\x07\x1b[2Kgood"));
  await expect.poll(runs).toEqual([["good", "", "", ""]]);
});

test("a tag can be dropped where its caption is new", async () => {
  const onAdd = vi.fn((_caption: string) => {});
  const screen = await render(
    <>
      <TagInput id="source" tags={["red", "blue"].map((id) => ({ id, caption: id }))} />
      <TagInput id="target" tags={[{ id: "1", caption: "blue" }]} onAdd={onAdd} />
    </>,
  );
  // Both inputs show "blue": the first match is the source's tag, the last the target's.
  const target = screen.getByText("blue").last();

  // Refused although the ids differ ("blue" and "1"), because the captions are equal.
  await screen.getByText("blue").first().dropTo(target);
  await screen.getByText("red").dropTo(target);
  expect(onAdd.mock.calls).toEqual([["red", expect.anything()]]);
});

test("a highlighted label follows its text", async () => {
  const label = (caption: string) => <Label id="code" language="json" caption={caption} />;
  const screen = await render(label('{"a": 1}'));
  const element = document.getElementById("code") as HTMLElement;
  // More than two spans show that highlighting ran; the text shows that no character was lost or
  // added.
  const text = () => [element.querySelectorAll("span").length > 2, element.textContent];

  await expect.poll(text).toEqual([true, '{"a": 1}']);
  await screen.rerender(label('["<b>"]'));
  await expect.poll(text).toEqual([true, '["<b>"]']);
  // Markup inside the caption must stay text and never become an element.
  expect(element.querySelector("b")).toBeNull();
});

test("a comment in a highlighted label has its colour, also before a line break", async () => {
  const code = "# one\n# two\r\nkey=3";
  await render(<Label id="lines" language="ini" caption={code} />);
  // Reads the inline colour as written, not the computed one, from the first span holding the
  // text.
  const colorOf = (text: string) =>
    [...document.querySelectorAll<HTMLElement>("#lines span")].find((run) =>
      run.textContent?.includes(text),
    )?.style.color;

  await expect.poll(() => colorOf("# one")).toContain("comment");
  expect(colorOf("# two")).toBe(colorOf("# one"));
  expect(colorOf("key")).not.toBe(colorOf("# one"));
  // Both kinds of line break, \n and \r\n, must survive unchanged.
  expect(document.getElementById("lines")?.textContent).toBe(code);
});
