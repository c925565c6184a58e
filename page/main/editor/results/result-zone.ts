import type { editor } from "monaco-editor";
import type { ExecutionContext } from "../blocks/execution-context";
import { kindOf } from "./result-data";
import { resultHeight } from "./result-height";

/** What zones use of the editor component. */
export type ZoneSurface = Pick<
  editor.ICodeEditor,
  "changeViewZones" | "getScrollTop" | "getTopForLineNumber" | "setScrollTop"
>;

/** Free space above and below a result. */
const margins = 4 + 12;

/** The place below a block in the editor, where its result is drawn. */
export class ResultZone {
  /** The result is drawn here. */
  readonly target = document.createElement("div");
  private readonly zone: editor.IViewZone & { heightInPx: number };
  private id = "";
  /** How high a result would like to be that fits its content. */
  private contentHeight?: number;
  private readonly observer = new ResizeObserver(([{ borderBoxSize }]) => {
    this.contentHeight = borderBoxSize[0].blockSize;
    this.updateHeight();
  });

  constructor(
    private readonly surface: ZoneSurface,
    readonly block: ExecutionContext,
  ) {
    const domNode = document.createElement("div");
    domNode.className = "zoneHost";
    domNode.append(this.target);
    // The editor looks here for what its keys mean, and finds nothing: no key in the zone is one of
    // its commands. The keys themselves go on to the window, where the menu bar hears them.
    domNode.setAttribute("data-keybinding-context", "-1");
    domNode.addEventListener("wheel", (event) => event.stopPropagation(), { passive: true });
    const marginDomNode = document.createElement("div");
    marginDomNode.className = `zoneMargin ${block.language}`;
    this.contentHeight = block.presentation.contentHeight;
    const heightInPx = this.height;
    this.zone = { afterLineNumber: block.endLine, domNode, marginDomNode, heightInPx };
  }

  add(zones: editor.IViewZoneChangeAccessor): void {
    this.id = zones.addZone(this.zone);
  }

  remove(zones: editor.IViewZoneChangeAccessor): void {
    this.observer.disconnect();
    this.block.presentation.contentHeight = this.contentHeight;
    zones.removeZone(this.id);
  }

  /** Follows the height of what is drawn, where that has one of its own. */
  observe(content: Element | null): void {
    this.observer.disconnect();
    if (content) this.observer.observe(content);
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

  updateHeight(): void {
    const { surface, zone } = this;
    const growth = this.height - zone.heightInPx;
    if (growth === 0) return;
    const isAbove = surface.getTopForLineNumber(zone.afterLineNumber) < surface.getScrollTop();
    zone.heightInPx += growth;
    surface.changeViewZones((zones) => zones.layoutZone(this.id));
    // What the user reads stays where it is.
    if (isAbove) surface.setScrollTop(surface.getScrollTop() + growth);
  }

  private get height(): number {
    const { currentHeight, data } = this.block.presentation;
    return resultHeight(kindOf(data) ?? "text", currentHeight, this.contentHeight) + margins;
  }
}

/** The zones of all blocks that have something to show. */
export class ResultZones {
  private zones: ResultZone[] = [];

  constructor(private readonly surface: ZoneSurface) {}

  [Symbol.iterator](): Iterator<ResultZone> {
    return this.zones[Symbol.iterator]();
  }

  /** True when zones have come or gone. */
  update(blocks: Iterable<ExecutionContext>): boolean {
    const shown = [...blocks].filter(({ presentation }) => kindOf(presentation.data));
    const gone = this.zones.filter(({ block }) => !shown.includes(block));
    const kept = new Map(this.zones.map((zone) => [zone.block, zone]));
    const added: ResultZone[] = [];
    this.zones = shown.map((block) => {
      const known = kept.get(block);
      if (known) return known;
      added.push(new ResultZone(this.surface, block));
      return added[added.length - 1];
    });
    const hasMoved = this.zones.some((zone) => zone.hasMoved);
    if (gone.length + added.length === 0 && !hasMoved) return false;
    this.surface.changeViewZones((accessor) => {
      for (const zone of gone) zone.remove(accessor);
      for (const zone of this.zones) zone.moveWithBlock(accessor);
      for (const zone of added) zone.add(accessor);
    });
    return gone.length + added.length > 0;
  }

  /** Before the editor shows another text, which takes all zones away. */
  clear(): void {
    this.update([]);
  }
}
