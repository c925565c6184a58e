import type { editor } from "monaco-editor";
import { LoadingState } from "../../../base/ui-enums";
import type { ExecutionContext } from "../blocks/execution-context";
import { kindOf } from "./result-data";
import { heightOfTexts, largestHeight, resultHeight, resultHeights } from "./result-height";

/** The free space that tells a block from the next one. */
const gap = 12;

/** Free space above and below a result. */
const margins = 4 + gap;

/** So many rows stay in memory for results out of view: who scrolls a little finds them as they were. */
const rowsOutOfView = 200_000;
/** Even a small result takes its time whenever the page is drawn: it counts as so many rows. */
const smallResult = 10_000;

/**
 * Whatever comes, grows or goes between the lines, the first one in view stays where it is, and the one that
 * somebody writes in stays in view.
 */
export function keepPlace(surface: editor.ICodeEditor, change: () => void): void {
  const isBelowView = () =>
    surface.getBottomForLineNumber(surface.getPosition()?.lineNumber ?? 1) >
    surface.getScrollTop() + surface.getLayoutInfo().height;
  const isWriting = surface.hasTextFocus() && !isBelowView();
  const line = surface.getVisibleRanges()[0]?.startLineNumber ?? 1;
  const place = surface.getTopForLineNumber(line) - surface.getScrollTop();
  change();
  surface.setScrollTop(surface.getTopForLineNumber(line) - place);
  if (isWriting && isBelowView()) surface.revealPosition(surface.getPosition()!);
}

/** The place below a block in the editor. It is free as long as there is no result. */
class BlockZone {
  protected readonly zone: editor.IViewZone & { heightInPx: number };
  protected id = "";

  constructor(readonly block: ExecutionContext) {
    const domNode = document.createElement("div");
    // The editor takes a press there for one on the nearest line, and not the browser.
    const suppressMouseDown = true;
    this.zone = { afterLineNumber: block.endLine, domNode, heightInPx: gap, suppressMouseDown };
  }

  add(zones: editor.IViewZoneChangeAccessor): void {
    this.id = zones.addZone(this.zone);
  }

  remove(zones: editor.IViewZoneChangeAccessor): void {
    zones.removeZone(this.id);
  }

  get hasMoved(): boolean {
    return this.zone.afterLineNumber !== this.block.endLine;
  }

  /** The editor moves a zone with its line, but puts it back to the number told here. */
  moveWithBlock(zones: editor.IViewZoneChangeAccessor): void {
    if (!this.hasMoved) return;
    this.zone.afterLineNumber = this.block.endLine;
    zones.layoutZone(this.id);
  }
}

/** Whether the wheel still moves something below the pointer. Otherwise it is meant for the editor. */
function scrollsWithin(area: Element, { deltaX, deltaY, target }: WheelEvent): boolean {
  for (let one = target as Element | null; one && one !== area; one = one.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(one);
    const down = one.scrollHeight - one.clientHeight - one.scrollTop;
    const right = one.scrollWidth - one.clientWidth - one.scrollLeft;
    const [overflow, room] =
      Math.abs(deltaY) >= Math.abs(deltaX)
        ? [overflowY, deltaY < 0 ? one.scrollTop : down]
        : [overflowX, deltaX < 0 ? one.scrollLeft : right];
    if (/auto|scroll/.test(overflow) && room >= 1) return true;
  }
  return false;
}

/** Where the result of a block is drawn. */
export class ResultZone extends BlockZone {
  /** The result is drawn here. */
  readonly target = document.createElement("div");
  /** Rows are only drawn once they come into view, and until others need the memory. */
  isDrawn: boolean;
  /** How high a result would like to be that fits its content. */
  private contentHeight?: number;
  private dragged?: { from: number; y: number };
  /** Where the editor has scrolled to so that the result is seen. */
  private shownAt?: number;
  private wasMaximized = false;
  private readonly observer = new ResizeObserver(([{ borderBoxSize }]) => {
    // The editor cuts off what is more than whole pixels, as there is in a zoomed window.
    this.contentHeight = Math.ceil(borderBoxSize[0].blockSize);
    this.updateHeight();
  });

  constructor(
    private readonly surface: editor.ICodeEditor,
    block: ExecutionContext,
    private readonly owner: Pick<ResultZones, "inUse" | "noteInView">,
  ) {
    super(block);
    this.zone.suppressMouseDown = false;
    const { domNode } = this.zone;
    domNode.className = "zoneHost";
    this.isDrawn = block.presentation.sets.length === 0;
    domNode.append(this.target);
    // The editor looks here for what its keys mean, and finds nothing: no key in the zone is one of
    // its commands. The keys themselves go on to the window, where the menu bar hears them.
    domNode.setAttribute("data-keybinding-context", "-1");
    const keepWheel = (event: WheelEvent) =>
      scrollsWithin(domNode, event) && event.stopPropagation();
    domNode.addEventListener("wheel", keepWheel, { passive: true });
    // Whoever presses the free space around the result means the text next to it.
    domNode.addEventListener("mousedown", (event) => {
      if (event.target !== domNode && event.target !== this.target) return;
      event.preventDefault();
      if (event.offsetY < this.zone.heightInPx / 2) this.goToEndOfBlock();
      else surface.setPosition({ lineNumber: block.endLine + 1, column: 1 });
      surface.focus();
    });
    const marginDomNode = document.createElement("div");
    marginDomNode.className = `zoneMargin ${block.language}`;
    const { contentHeight, data } = block.presentation;
    const isText = kindOf(data) === "text";
    this.contentHeight = contentHeight ?? (isText ? heightOfTexts(data.output) : undefined);
    this.wasMaximized = block.presentation.maximizedResult;
    this.zone.marginDomNode = marginDomNode;
    this.zone.onDomNodeTop = () => this.isInView && owner.noteInView(this);
    this.zone.heightInPx = this.height;
  }

  override add(zones: editor.IViewZoneChangeAccessor): void {
    super.add(zones);
    // The editor takes zones for mere decoration, which screen readers need not know of.
    this.zone.domNode.parentElement?.removeAttribute("aria-hidden");
  }

  override remove(zones: editor.IViewZoneChangeAccessor): void {
    this.observer.disconnect();
    this.block.presentation.contentHeight = this.contentHeight;
    this.giveFocusBack();
    super.remove(zones);
  }

  get isInView(): boolean {
    return this.zone.domNode.hasAttribute("monaco-visible-view-zone");
  }

  /** How many rows are in memory to be drawn here. */
  get rowCount(): number {
    return this.block.presentation.sets.reduce((sum, { rows }) => sum + rows.length, 0);
  }

  /** Whoever is at work in it, or in a dialog of it, is to find it again. */
  get isInUse(): boolean {
    return this.owner.inUse === this || this.block.presentation.sets.some((set) => set.editing);
  }

  noteFocus(): void {
    this.owner.inUse = this;
    // To the editor the focus is still within it, and Escape belongs to the result now.
    this.surface.trigger("result", "hideSuggestWidget", null);
  }

  /** Whoever runs something from within the result means its block. */
  bringCaret(): void {
    const { block, surface } = this;
    if (!this.hasFocus) return;
    const { lineNumber = 0 } = surface.getPosition() ?? {};
    if (lineNumber >= block.startLine && lineNumber <= block.endLine) return;
    this.goToEndOfBlock();
  }

  private goToEndOfBlock(): void {
    const { endColumn, endLineNumber } = this.block.fullRange;
    this.surface.setPosition({ lineNumber: endLineNumber, column: endColumn });
  }

  /** Whoever is in it goes on in the text. */
  giveFocusBack(): void {
    if (this.hasFocus) this.surface.focus();
  }

  private get hasFocus(): boolean {
    return this.zone.domNode.matches(":focus-within");
  }

  /** Takes the height that the result needs now. Some follow what is drawn in them. */
  follow(content: Element | null): void {
    this.observer.disconnect();
    if (content) this.observer.observe(content);
    this.updateHeight();
  }

  /** After the editor has got another height. */
  fitView(): void {
    if (this.block.presentation.maximizedResult) this.updateHeight();
  }

  startDrag(y: number): void {
    // The editor would else go back to where it stood when the text was longer, and the edge with it.
    this.surface.setScrollTop(this.surface.getScrollTop());
    this.dragged = { from: this.zone.heightInPx - margins, y };
  }

  /** Answers with the limit that has been reached. */
  drag(y: number): "minimum" | "maximum" | undefined {
    if (!this.dragged) return undefined;
    const { presentation } = this.block;
    const height = this.dragged.from + y - this.dragged.y;
    const { smallest } = resultHeights[kindOf(presentation.data) ?? "text"];
    if (height < smallest) return "minimum";
    if (height > largestHeight) return "maximum";
    presentation.show({ manualHeight: height });
    return undefined;
  }

  endDrag(): void {
    this.dragged = undefined;
  }

  /** Puts the caret into the text above or below. */
  leave(isUp: boolean): void {
    const { endLine, startLine } = this.block;
    const position = { lineNumber: isUp ? startLine : endLine + 1, column: 1 };
    this.surface.setPosition(position);
    this.surface.revealPosition(position);
    this.surface.focus();
  }

  /** Also while it grows, until somebody scrolls elsewhere. */
  comeIntoView(): void {
    const { surface, zone } = this;
    const end = surface.getBottomForLineNumber(zone.afterLineNumber) + zone.heightInPx;
    // The code that it belongs to stays in view.
    const top = Math.min(
      surface.getTopForLineNumber(zone.afterLineNumber),
      end - surface.getLayoutInfo().height,
    );
    if (top > surface.getScrollTop()) surface.setScrollTop(top);
    this.shownAt = surface.getScrollTop();
  }

  private updateHeight(): void {
    const { height, surface, zone } = this;
    const { maximizedResult } = this.block.presentation;
    const isMaximizedNow = maximizedResult && !this.wasMaximized;
    this.wasMaximized = maximizedResult;
    if (height === zone.heightInPx && !isMaximizedNow) return;
    const change = () =>
      surface.changeViewZones((zones) => {
        zone.heightInPx = height;
        zones.layoutZone(this.id);
      });
    // An edge that is dragged goes with the pointer, and all below it.
    if (this.dragged) change();
    else keepPlace(surface, change);
    if (isMaximizedNow) surface.setScrollTop(surface.getTopForLineNumber(zone.afterLineNumber));
    else if (!this.dragged && this.shownAt === surface.getScrollTop()) this.comeIntoView();
  }

  private get height(): number {
    const { currentHeight, data, maximizedResult } = this.block.presentation;
    const kind = kindOf(data);
    // Until the next result is there, the place of the last one stays.
    if (!kind) return this.zone.heightInPx;
    // A line of code stays in view.
    if (maximizedResult) return this.surface.getLayoutInfo().height - 36;
    return resultHeight(kind, currentHeight, this.contentHeight) + margins;
  }
}

/** The results of all blocks that have something to show, and the gaps below the others. */
export class ResultZones {
  /** Where the focus was last. */
  inUse?: ResultZone;
  private zones = new Map<ExecutionContext, BlockZone>();
  /** Those drawn, in the order in which they were last in view. */
  private readonly seen = new Set<ResultZone>();

  constructor(
    private readonly surface: editor.ICodeEditor,
    /** Other zones are to be drawn. */
    private readonly onDrawnChange: () => void,
  ) {}

  of(block?: ExecutionContext): ResultZone | undefined {
    const zone = block && this.zones.get(block);
    return zone instanceof ResultZone ? zone : undefined;
  }

  *[Symbol.iterator](): Iterator<ResultZone> {
    for (const zone of this.zones.values()) if (zone instanceof ResultZone) yield zone;
  }

  /** True when zones have come or gone. */
  update(blocks: readonly ExecutionContext[]): boolean {
    const former = this.zones;
    this.zones = new Map();
    const added: BlockZone[] = [];
    for (const block of blocks) {
      const known = former.get(block);
      const isRunning = block.loadingState !== LoadingState.Idle;
      const hasResult =
        kindOf(block.presentation.data) !== undefined || (isRunning && known instanceof ResultZone);
      // There is nothing to be told from the last block.
      if (!hasResult && block === blocks.at(-1)) continue;
      if (known && known instanceof ResultZone === hasResult) {
        this.zones.set(block, known);
        former.delete(block);
        continue;
      }
      const zone = hasResult ? new ResultZone(this.surface, block, this) : new BlockZone(block);
      if (zone instanceof ResultZone && zone.isDrawn) this.seen.add(zone);
      this.zones.set(block, zone);
      added.push(zone);
    }
    const gone = [...former.values()];
    for (const zone of gone) if (zone instanceof ResultZone) this.seen.delete(zone);
    this.letRowsGo();
    const moved = [...this.zones.values()].filter((zone) => zone.hasMoved);
    if (gone.length + added.length + moved.length === 0) return false;
    keepPlace(this.surface, () =>
      this.surface.changeViewZones((accessor) => {
        for (const zone of gone) zone.remove(accessor);
        for (const zone of moved) zone.moveWithBlock(accessor);
        for (const zone of added) zone.add(accessor);
      }),
    );
    return gone.length + added.length > 0;
  }

  noteInView(zone: ResultZone): void {
    this.seen.delete(zone);
    this.seen.add(zone);
    if (zone.isDrawn) return;
    zone.isDrawn = true;
    this.letRowsGo();
    this.onDrawnChange();
  }

  /** Of the results that were in view longest ago. */
  private letRowsGo(): void {
    let room = rowsOutOfView;
    for (const zone of [...this.seen].reverse()) {
      if (zone.isInView || zone.rowCount === 0) continue;
      room -= Math.max(zone.rowCount, smallResult);
      if (room >= 0 || zone.isInUse) continue;
      zone.isDrawn = false;
      this.seen.delete(zone);
      this.onDrawnChange();
    }
  }

  /** Before the editor goes, and all zones with it. */
  clear(): void {
    this.update([]);
  }
}
