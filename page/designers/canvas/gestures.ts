/*
 * Turns pointer, wheel and key events of the canvas's host into changes of the view, the selection
 * and the places of figures. An event is first translated by the rules in the geometry module,
 * then applied to the shared state of the diagram, which is asked for a new frame. Drags, bands
 * and pans all run through one follower, which captures the pointer and hands on its place until
 * an abort signal ends it. At most one of them runs at a time, and whatever has to be tidied up
 * afterwards listens to that signal.
 */
import type { DiagramView } from "./diagram-view";
import { make } from "./elements";
import { Figure } from "./figures";
import * as g from "./geometry";
import { getModifierKeys, type ModifierKeys, togglesSelection } from "./modifier-keys";

const arrows: Readonly<Record<string, g.Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** Pointer and keys of a canvas: reads events, asks the rules what they mean, changes the diagram. */
export class Gestures {
  /**
   * Decides the mode together with the chosen tool, while the modifiers below decide whether a
   * selection is toggled.
   */
  private held = g.noKeys;
  private modifiers: ModifierKeys = new Set();
  /** Runs from a press to its release. */
  private running?: AbortController;
  private readonly band = make("div", "rubberBand");
  /**
   * Its signal is tied to the listeners on the host, so one abort removes them all.
   */
  private readonly ended = new AbortController();

  constructor(private readonly diagram: DiagramView) {
    const { host } = diagram;
    const { signal } = this.ended;
    host.addEventListener("pointerdown", this.press, { signal });
    // The canvas has the keys, not what lies in it.
    host.addEventListener("mousedown", (event) => event.preventDefault(), { signal });
    // In a passive listener preventDefault has no effect, and the page would scroll while the
    // canvas zooms.
    host.addEventListener("wheel", this.wheel, { signal, passive: false });
    host.addEventListener("keydown", this.keyDown, { signal });
    host.addEventListener("keyup", this.keyUp, { signal });
    host.addEventListener("focusin", this.showFocus, { signal });
    host.addEventListener("focusout", this.forgetKeys, { signal });
  }

  /**
   * Read anew for each frame, so a change of keys or of the interaction shows only after the
   * diagram is told that it changed. A rubber band keeps the cursor of its mode.
   */
  get cursor(): string {
    return g.cursorOf(this.mode, this.held.alt, this.running !== undefined && !this.isBanding);
  }

  /** Back to the chosen tool, whatever is held or under way. */
  returnToCurrentUiPointerMode(): void {
    this.stopInteraction();
    this.releaseKeys();
  }

  stopInteraction(): void {
    this.running?.abort();
  }

  end(): void {
    this.stopInteraction();
    this.ended.abort();
  }

  private get mode(): g.Mode {
    return g.modeOf(this.diagram.state.tool, this.held);
  }

  /**
   * The band is in the page exactly as long as it is being drawn, so no separate flag is needed.
   */
  private get isBanding(): boolean {
    return this.band.isConnected;
  }

  // Keys.

  private readonly keyDown = (event: KeyboardEvent): void => {
    const { key } = event;
    if (isOfButton(event)) return;
    if (key === "Escape") {
      this.returnToCurrentUiPointerMode();
      return;
    }
    // Or the page would scroll, and the menu bar take the keys.
    if (key === " " || key === "Alt") event.preventDefault();
    // A repeated key may move or zoom again, but must not count as newly held: after Escape, a
    // space bar that is still down stays without effect until it is pressed again.
    if (this.runKey(event) || event.repeat) return;
    // Space has no flag in later events, unlike Alt and Meta, so its state is carried over from
    // key to key. It can't begin to count during a rubber band.
    this.hold(event, this.held.space || (key === " " && !this.isBanding));
  };

  private readonly keyUp = (event: KeyboardEvent): void => {
    if (event.key === "Alt") event.preventDefault();
    this.hold(event, this.held.space && event.key !== " ");
  };

  /** No key-up comes from elsewhere. */
  private readonly forgetKeys = ({ relatedTarget }: FocusEvent): void => {
    // Focus that leaves the window has no related target; contains(null) is false, so the keys are
    // released then, too.
    if (!this.diagram.host.contains(relatedTarget as Node | null)) this.releaseKeys();
  };

  private releaseKeys(): void {
    this.held = g.noKeys;
    this.modifiers = new Set();
    this.diagram.changed();
  }

  private hold(event: KeyboardEvent, space: boolean): void {
    this.modifiers = getModifierKeys(event);
    this.held = { space, alt: event.altKey, meta: event.metaKey };
    this.diagram.changed();
  }

  /** What the pointer does, for those who work without it. */
  private runKey(event: KeyboardEvent): boolean {
    const { diagram } = this;
    const { clientHeight, clientWidth } = diagram.host;
    const { key } = event;
    // Combinations are left to others. Of the keys that toggle a selection only Shift can
    // therefore come with Enter.
    if (event.altKey || event.ctrlKey || event.metaKey) return false;
    if (key === "Enter") {
      const figure = Figure.pressedAt(event.target as Element);
      if (figure) this.select(figure, getModifierKeys(event));
      return figure !== undefined;
    }
    if (key === "+" || key === "-") {
      this.zoom({ x: clientWidth / 2, y: clientHeight / 2 }, key === "+" ? 1.1 : 0.9);
      return true;
    }
    const arrow = arrows[key];
    if (!arrow) return false;
    event.preventDefault();
    // In a locked diagram nothing is moved, so the arrows scroll instead, as they do without a
    // selection.
    const moved = diagram.state.locked ? [] : diagram.figures.filter(({ selected }) => selected);
    for (const figure of moved) {
      // One millimetre of the paper for each key event, whatever the zoom.
      figure.moveBy(arrow.x * diagram.unit, arrow.y * diagram.unit);
      reportMove(figure);
    }
    if (moved.length === 0) this.scroll({ x: 40 * arrow.x, y: 40 * arrow.y });
    return true;
  }

  /** A figure that the Tab key leads to comes into sight. */
  private readonly showFocus = ({ target }: FocusEvent): void => {
    const { host } = this.diagram;
    const figure = (target as Element).closest(".diagramFigure");
    if (!figure) return;
    const frame = host.getBoundingClientRect();
    const box = figure.getBoundingClientRect();
    // Gives the pixels to scroll along one axis, 0 if the figure is in sight. With limits 24 and
    // 792, a box from 780 to 900 scrolls by 108. One from 100 to 1000 scrolls by 76 instead of
    // 208, so that its start stays visible.
    const along = (start: number, end: number, from: number, to: number) =>
      start < from ? start - from : Math.min(start - from, Math.max(0, end - to));
    this.scroll({
      x: along(box.left, box.right, frame.left + 24, frame.right - 8),
      y: along(box.top, box.bottom, frame.top + 24, frame.bottom - 8),
    });
  };

  // Pointer.

  private readonly wheel = (event: WheelEvent): void => {
    event.preventDefault();
    this.zoom(this.at(event), g.wheelFactor(event.deltaY));
  };

  private readonly press = (event: PointerEvent): void => {
    const { host, state } = this.diagram;
    const target = event.target as Element;
    // The default of mousedown, which would move the focus, is prevented, so the host has to take
    // it here to receive keys.
    host.focus({ preventScroll: true });
    if (target.closest("button")) return;
    this.modifiers = getModifierKeys(event);
    const figure = Figure.pressedAt(target);
    const what = g.pressOf(
      this.mode,
      figure && {
        selectable: figure.diagramValues.selectable,
        isDraggable: figure.isDraggedBy(target),
      },
      state.locked,
    );
    // Comes before the check of the buttons, so a press with the right button selects as well.
    if (figure && (what === "drag" || what === "select")) this.select(figure, this.modifiers);
    if (event.buttons !== 1) return;
    if (what === "drag") this.drag(event, figure!);
    if (what === "band") this.sweep(event);
    if (what === "zoom") this.zoom(this.at(event), event.altKey ? 0.9 : 1.1);
    if (what === "pan") this.pan(event);
  };

  /**
   * Without a toggle key, a press on a selected figure changes nothing. That keeps a group
   * together when one of its figures is dragged.
   */
  private select(figure: Figure, keys: ModifierKeys): void {
    const toggles = togglesSelection(keys);
    const value = !toggles || !figure.selected;
    if (value === figure.selected || !figure.diagramValues.selectable) return;
    // In a locked diagram the others stay selected.
    if (!toggles && !this.diagram.state.locked) this.diagram.unselectAll(figure);
    figure.select(value, keys);
  }

  private zoom(at: g.Point, factor: number): void {
    this.diagram.state.view = g.zoomAt(this.diagram.state.view, at, factor);
    this.diagram.changed();
  }

  private scroll(by: g.Point): void {
    this.diagram.state.view = g.scrollBy(this.diagram.state.view, by);
    this.diagram.changed();
  }

  private pan(event: PointerEvent): void {
    const { state } = this.diagram;
    let last = this.at(event);
    this.follow(event, (at) => {
      // Counted in pixels, since the view itself moves with each step. A pointer that goes 10
      // pixels to the right moves the view 10 / scale units to the left.
      state.view = g.scrollBy(state.view, { x: last.x - at.x, y: last.y - at.y });
      last = at;
    });
  }

  /** The other selected figures come along. */
  private drag(event: PointerEvent, target: Figure): void {
    const { figures, state } = this.diagram;
    // A set, because a selected target is also among the figures and would otherwise move twice as
    // far.
    const moved = new Set([target, ...figures.filter(({ selected }) => selected)]);
    let last = g.toWorld(this.at(event), state.view);
    const signal = this.follow(
      event,
      (at) => {
        // Converted with the present view: when the edge scrolls, the same pixel means another
        // place, and the figures keep up with a resting pointer.
        const next = g.toWorld(at, state.view);
        for (const figure of moved) {
          figure.moveBy(next.x - last.x, next.y - last.y);
          reportMove(figure);
        }
        last = next;
      },
      true,
    );
    // Reports the final place once more, even if the pointer never moved.
    signal.addEventListener("abort", () => reportMove(target));
  }

  private sweep(event: PointerEvent): void {
    const { band, diagram } = this;
    const { state } = diagram;
    if (!togglesSelection(this.modifiers)) diagram.unselectAll();
    // Kept as a place of the diagram, so this corner stays with the figures while the view
    // scrolls.
    const start = g.toWorld(this.at(event), state.view);
    let last = new Set<Figure>();
    const cover = (at: g.Point) => {
      const box = g.boxBetween(start, g.toWorld(at, state.view));
      const { scale, x, y } = state.view;
      // The band lies in the host, outside the transformed world, so its box is turned back into
      // pixels here.
      band.style.translate = `${(box.x - x) * scale}px ${(box.y - y) * scale}px`;
      band.style.width = `${box.width * scale}px`;
      band.style.height = `${box.height * scale}px`;
      const { figures } = diagram;
      const hits = new Set(figures.filter(({ diagramValues }) => g.overlap(diagramValues, box)));
      const toggles = togglesSelection(this.modifiers);
      for (const figure of figures) {
        figure.selected = g.sweep(figure.selected, last.has(figure), hits.has(figure), toggles);
      }
      // Only a crossing of the border changes a figure. Without the last hits, a toggled figure
      // would flip at every step.
      last = hits;
    };
    const signal = this.follow(event, cover, true);
    signal.addEventListener("abort", () => band.remove());
    // Gives the band its place and size before it is shown.
    cover(this.at(event));
    diagram.host.append(band);
  }

  /**
   * Hands on the pointer's place, wherever it goes, until it is released or Escape is pressed. What
   * scrolls goes on while the pointer rests at the edge.
   */
  private follow(press: PointerEvent, move: (at: g.Point) => void, scrolls = false): AbortSignal {
    const { diagram } = this;
    const { host, state } = diagram;
    // Must come before the new controller is stored: the abort runs its listeners at once, and
    // they clear the running field.
    this.stopInteraction();
    const running = new AbortController();
    const { signal } = running;
    this.running = running;
    let at = this.at(press);
    let frame = 0;
    const step = () => {
      move(at);
      diagram.changed();
      if (scrolls) frame ||= requestAnimationFrame(scroll);
    };
    // Moves the view, then repeats the step with the unchanged place, which asks for the next
    // frame. Away from the edge it returns early, and the loop rests until the pointer moves.
    const scroll = () => {
      frame = 0;
      const by = g.edgeScroll(at, { width: host.clientWidth, height: host.clientHeight });
      if (!by.x && !by.y) return;
      state.view = g.scrollBy(state.view, by);
      step();
    };
    const moved = (event: PointerEvent) => {
      this.modifiers = getModifierKeys(event);
      at = this.at(event);
      step();
    };
    signal.addEventListener("abort", () => {
      cancelAnimationFrame(frame);
      this.running = undefined;
      diagram.changed();
    });
    // Reports all moves and the end, also outside the window.
    host.setPointerCapture(press.pointerId);
    host.addEventListener("pointermove", moved, { signal });
    // The browser gives up the capture on release and also when it cancels the pointer, so both
    // end here.
    host.addEventListener("lostpointercapture", () => running.abort(), { signal });
    diagram.changed();
    return signal;
  }

  private at({ clientX, clientY }: MouseEvent): g.Point {
    const { left, top } = this.diagram.host.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }
}

/**
 * Moving a figure tells its listeners nothing by itself; only gestures report through here.
 */
function reportMove(figure: Figure): void {
  const { x, y } = figure.diagramValues;
  figure.emitFigureEvent("move", x, y);
}

/** A button in the diagram is pressed by these keys itself. */
function isOfButton({ key, target }: KeyboardEvent): boolean {
  return (key === " " || key === "Enter") && (target as Element).closest("button") !== null;
}
