/*
 * Keeps a scroll place for both directions and draws it by moving the content and the thumbs with
 * CSS translations. Setters, wheel, drags and presses on a bar write to the place first, possibly
 * out of range, and then call update(), which clamps it and redraws. The arithmetic is left to the
 * scroll rules, fed by axis() with the current sizes. Pointer distances arrive in screen pixels
 * and are divided by the zoom, since the box may be drawn scaled.
 */
import { make } from "./elements";
import {
  clampScroll,
  hasBar,
  pageOfPress,
  type ScrollAxis,
  ScrollbarOverflow,
  scrollOfThumb,
  thumbOf,
} from "./scroll-rules";

export interface ScrollableContainerOptions {
  boxWidth: number;
  boxHeight: number;
  /**
   * Also the room a visible bar takes from the page of the other direction.
   */
  scrollbarSize: number;
  scrollbarBackgroundAlpha: number;
  scrollbarForegroundAlpha: number;
  /** Shift the horizontal bar down and the vertical one to the right. */
  scrollbarOffsetHorizontal: number;
  scrollbarOffsetVertical: number;
  overflowX: ScrollbarOverflow;
  overflowY: ScrollbarOverflow;
  /** The content can be dragged. */
  dragScroll: boolean;
  /** The bars go some time after each change. */
  fadeScrollbar: boolean;
  fadeScrollbarTime: number;
  /**
   * Milliseconds before the fade begins; fadeScrollbarTime is how long it then lasts.
   */
  fadeScrollboxWait: number;
}

const scrollableContainerDefaults: ScrollableContainerOptions = {
  boxWidth: 100,
  boxHeight: 100,
  scrollbarSize: 8,
  scrollbarBackgroundAlpha: 1,
  scrollbarForegroundAlpha: 1,
  scrollbarOffsetHorizontal: 0,
  scrollbarOffsetVertical: 0,
  overflowX: ScrollbarOverflow.Auto,
  overflowY: ScrollbarOverflow.Auto,
  dragScroll: true,
  fadeScrollbar: true,
  fadeScrollbarTime: 500,
  fadeScrollboxWait: 1000,
};

type Direction = "horizontal" | "vertical";
const directions: readonly Direction[] = ["horizontal", "vertical"];

/**
 * A box whose content scrolls by bars of its own, by the wheel and by being dragged. Scrollers of the
 * browser would each be a layer: hundreds of them halve the frames of a diagram.
 */
export class ScrollableContainer {
  readonly element = make("div", "scrollBox");
  readonly content = make("div", "scrollContent");

  private readonly options: ScrollableContainerOptions;
  private readonly tracks = { horizontal: make("div"), vertical: make("div") };
  /**
   * First visible unit of the content. Between a write and the next update() it may lie out of
   * range.
   */
  private readonly place = { horizontal: 0, vertical: 0 };
  /** Of the content as drawn. It stays known while the box is off the page. */
  private readonly contentSize = { horizontal: 0, vertical: 0 };
  /**
   * Scroll sizes given to resize(); where one is undefined, the measured contentSize counts.
   */
  private readonly fixedSize: Partial<Record<Direction, number>> = {};
  private disabled = false;
  private fade?: Animation[];

  constructor(options: Partial<ScrollableContainerOptions>) {
    // A copy of its own, so that resize() can write to it without changing the caller's object or
    // the shared defaults.
    this.options = { ...scrollableContainerDefaults, ...options };
    const { element, tracks } = this;
    const { scrollbarBackgroundAlpha, scrollbarForegroundAlpha, scrollbarSize } = this.options;
    element.style.setProperty("--bar-size", `${scrollbarSize}px`);
    element.style.setProperty("--track-opacity", `${100 * scrollbarBackgroundAlpha}%`);
    element.style.setProperty("--thumb-opacity", `${100 * scrollbarForegroundAlpha}%`);
    tracks.horizontal.style.bottom = `${-this.options.scrollbarOffsetHorizontal}px`;
    tracks.vertical.style.right = `${-this.options.scrollbarOffsetVertical}px`;
    for (const direction of directions) {
      const track = tracks[direction];
      track.className = `scrollTrack ${direction}`;
      track.append(make("div", "scrollThumb"));
      track.addEventListener("pointerdown", (event) => this.pressBar(event, direction));
    }
    element.append(this.content, tracks.horizontal, tracks.vertical);
    this.content.addEventListener("pointerdown", this.pressContent);
    // The wheel handler calls preventDefault(), which a passive listener may not do.
    element.addEventListener("wheel", this.wheel, { passive: false });
    this.resize(this.options.boxWidth, this.options.boxHeight);
    // Reports once soon after observing starts and then on each change of size. Taking over a size
    // of 0 would make update() clamp the place to 0, and a box that returns to the page would have
    // lost its position.
    new ResizeObserver(([{ borderBoxSize }]) => {
      // Off the page it has no size.
      if (borderBoxSize[0].inlineSize === 0) return;
      this.contentSize.horizontal = borderBoxSize[0].inlineSize;
      this.contentSize.vertical = borderBoxSize[0].blockSize;
      this.update();
    }).observe(this.content);
  }

  /** Shows all of its content, without bars. */
  get isDisabled(): boolean {
    return this.disabled;
  }

  set isDisabled(disabled: boolean) {
    if (disabled === this.disabled) return;
    this.disabled = disabled;
    this.element.classList.toggle("disabled", disabled);
    this.update();
  }

  get isHorizontalScrollbarVisible(): boolean {
    const { boxWidth, overflowX } = this.options;
    // Compares with the whole boxWidth, not with what the vertical bar leaves. axis() asks these
    // two getters which bars there are, so using contentWidth here would recurse without end. A
    // content of 100 in a box of 100 therefore gets no horizontal bar, even beside a vertical one.
    return !this.disabled && hasBar(overflowX, boxWidth, this.scrollWidth);
  }

  get isVerticalScrollbarVisibile(): boolean {
    const { boxHeight, overflowY } = this.options;
    return !this.disabled && hasBar(overflowY, boxHeight, this.scrollHeight);
  }

  /** What the bars leave of the box. */
  get contentWidth(): number {
    // A box 100 wide with a vertical bar of 8 leaves 92.
    return this.pageOf("horizontal");
  }

  get contentHeight(): number {
    return this.pageOf("vertical");
  }

  get scrollWidth(): number {
    return this.fixedSize.horizontal ?? this.contentSize.horizontal;
  }

  get scrollHeight(): number {
    return this.fixedSize.vertical ?? this.contentSize.vertical;
  }

  /** By the user. */
  get canScroll(): boolean {
    return !this.disabled && directions.some((direction) => this.leads(direction));
  }

  get scrollTop(): number {
    return this.place.vertical;
  }

  set scrollTop(top: number) {
    // Takes any number, as update() clamps it: with a box of 100, a content of 400 and no
    // horizontal bar, 500 reads back as 300.
    this.place.vertical = top;
    this.update();
  }

  get scrollLeft(): number {
    return this.place.horizontal;
  }

  set scrollLeft(left: number) {
    this.place.horizontal = left;
    this.update();
  }

  /** Without a scroll size of its own, the box scrolls over its content as it is. */
  resize(boxWidth: number, boxHeight: number, scrollWidth?: number, scrollHeight?: number): void {
    Object.assign(this.options, { boxWidth, boxHeight });
    // Omitted sizes are copied as undefined, which clears those of an earlier call.
    Object.assign(this.fixedSize, { horizontal: scrollWidth, vertical: scrollHeight });
    this.element.style.width = `${boxWidth}px`;
    this.element.style.height = `${boxHeight}px`;
    this.update();
  }

  /** Scrolls no further than needed. */
  ensureVisible(x: number, y: number, width: number, height: number): void {
    const { horizontal, vertical } = this.place;
    this.place.horizontal = Math.min(x, Math.max(horizontal, x + width - this.contentWidth));
    // At 100 with a page of 100, a target at 350 of height 50 gives max(100, 300) = 300, just
    // enough to show its end. The outer minimum favours the start: with a height of 150, max(100,
    // 400) is cut to 350.
    this.place.vertical = Math.min(y, Math.max(vertical, y + height - this.contentHeight));
    this.update();
  }

  private update(): void {
    for (const direction of directions) {
      const axis = this.axis(direction);
      // Clamps before the thumb is reckoned. With a content of 300, a box of 100 and another bar
      // of 8, the furthest place is 208, so that the last units can come out from behind that bar.
      this.place[direction] = clampScroll(axis.at, axis);
      // axis.at was read before clamping, hence the override.
      const { length, start } = thumbOf({ ...axis, at: this.place[direction] });
      const isHorizontal = direction === "horizontal";
      const track = this.tracks[direction];
      track.hidden = !(isHorizontal
        ? this.isHorizontalScrollbarVisible
        : this.isVerticalScrollbarVisibile);
      const { style } = track.firstElementChild as HTMLElement;
      style.translate = isHorizontal ? `${start}px` : `0 ${start}px`;
      style[isHorizontal ? "width" : "height"] = `${length}px`;
    }
    this.content.style.translate = `${-this.scrollLeft}px ${-this.scrollTop}px`;
    if (this.options.fadeScrollbar) this.fadeBars();
  }

  private axis(direction: Direction): ScrollAxis {
    const { boxHeight, boxWidth, scrollbarSize } = this.options;
    const isHorizontal = direction === "horizontal";
    // The bar of the other direction shortens this one: a horizontal bar lies across the end of
    // the vertical axis.
    const hasOther = isHorizontal
      ? this.isVerticalScrollbarVisibile
      : this.isHorizontalScrollbarVisible;
    return {
      box: isHorizontal ? boxWidth : boxHeight,
      content: isHorizontal ? this.scrollWidth : this.scrollHeight,
      at: this.place[direction],
      otherBar: hasOther ? scrollbarSize : 0,
    };
  }

  /** Along the bars; without any, only up and down. */
  private leads(direction: Direction): boolean {
    const isAcross = this.isHorizontalScrollbarVisible;
    // Without any bar, as with Hidden overflow, a content that is too tall can still be moved up
    // and down by wheel or drag.
    const isLed =
      direction === "horizontal" ? isAcross : this.isVerticalScrollbarVisibile || !isAcross;
    // Clamping Infinity gives the furthest place; 0 means that there is nothing to scroll.
    return isLed && clampScroll(Infinity, this.axis(direction)) > 0;
  }

  private pageOf(direction: Direction): number {
    const { box, otherBar } = this.axis(direction);
    return box - otherBar;
  }

  /** A change during a running fade leaves it alone. */
  private fadeBars(): void {
    // The wait counts as running too, so further changes don't prolong it: with the defaults the
    // bars are gone 1500 ms after the change that started the fade.
    if (this.fade?.some(({ playState }) => playState === "running")) return;
    const { fadeScrollbarTime: duration, fadeScrollboxWait: delay } = this.options;
    const timing = { delay, duration, easing: "cubic-bezier(0.37, 0, 0.63, 1)" };
    // Filling both ways holds opacity 1 during the wait, which brings faded bars back at once, and
    // 0 after the end.
    this.fade = directions.map((direction) =>
      this.tracks[direction].animate({ opacity: [1, 0] }, { ...timing, fill: "both" }),
    );
  }

  private readonly wheel = (event: WheelEvent): void => {
    // With Ctrl the wheel zooms everywhere.
    if (event.ctrlKey || !this.canScroll) return;
    // Reached even at the end of the content, because canScroll asks for room and not for the
    // current place. The page behind thus stays still; a box with nothing to scroll lets the event
    // pass.
    event.preventDefault();
    event.stopPropagation();
    // Shift turns an upright wheel sideways: deltaY 120 becomes dx 120. Where the browser has
    // already swapped them, deltaX isn't 0 and both are taken as they are.
    const isAcross = event.shiftKey && event.deltaX === 0;
    this.scrollBy(isAcross ? event.deltaY : event.deltaX, isAcross ? 0 : event.deltaY);
  };

  private scrollBy(dx: number, dy: number): void {
    // A direction that doesn't lead ignores its share of the movement.
    if (this.leads("horizontal")) this.place.horizontal += dx;
    if (this.leads("vertical")) this.place.vertical += dy;
    this.update();
  }

  private readonly pressContent = (event: PointerEvent): void => {
    // Exactly 1 means that the primary button alone is held.
    if (event.buttons !== 1 || !this.options.dragScroll || !this.canScroll) return;
    // The content follows the pointer, so dragging down by 40 lowers scrollTop by 40.
    this.follow(event, (dx, dy) => this.scrollBy(-dx, -dy));
  };

  private pressBar(event: PointerEvent, direction: Direction): void {
    if (event.buttons !== 1) return;
    event.stopPropagation();
    // Stays as it was at the press, so the whole drag reckons with the same sizes.
    const axis = this.axis(direction);
    const isHorizontal = direction === "horizontal";
    const { left, top } = this.element.getBoundingClientRect();
    // At half size, 45 screen pixels from the top are 90 units.
    const place = (isHorizontal ? event.clientX - left : event.clientY - top) / this.zoom;
    const page = pageOfPress(place, axis) * this.pageOf(direction);
    if (page !== 0) {
      this.scrollBy(isHorizontal ? page : 0, isHorizontal ? 0 : page);
      return;
    }
    // Adds up unclamped while update() clamps the place: a pointer that overshoots the end must
    // come back as far before the thumb moves again.
    let { start } = thumbOf(axis);
    this.follow(event, (dx, dy) => {
      start += isHorizontal ? dx : dy;
      this.place[direction] = scrollOfThumb(start, axis);
      this.update();
    });
  }

  /** Hands on the pointer's movements, in units of the box, until it is released. */
  private follow(event: PointerEvent, move: (dx: number, dy: number) => void): void {
    const target = event.currentTarget as HTMLElement;
    const { zoom } = this;
    // Removes both listeners at once; otherwise each press would leave another pair behind.
    const released = new AbortController();
    const { signal } = released;
    let last = event;
    // Keeps the moves coming when the pointer leaves the element, and makes a release or a
    // cancelled pointer end in lostpointercapture.
    target.setPointerCapture(event.pointerId);
    target.addEventListener(
      "pointermove",
      (event) => {
        move((event.clientX - last.clientX) / zoom, (event.clientY - last.clientY) / zoom);
        last = event;
      },
      { signal },
    );
    target.addEventListener("lostpointercapture", () => released.abort(), { signal });
  }

  /** Pixels of the screen to a unit. */
  private get zoom(): number {
    // 50 pixels for a boxWidth of 100 give 0.5. Off the page the width is 0, and 1 keeps the
    // divisions by zoom finite.
    return this.element.getBoundingClientRect().width / this.options.boxWidth || 1;
  }
}
