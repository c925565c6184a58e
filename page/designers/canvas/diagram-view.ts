import type { Connection } from "./connection";
import { make, makeSvg } from "./elements";
import { Figure } from "./figures";
import type { Tool, View } from "./geometry";
import { Gestures } from "./gestures";
import { drawPaper, drawRuler, millimetre, type Paper, type PaperMarks } from "./paper";
import { PerformanceOverlay } from "./performance-overlay";

export type CanvasElement = Figure | Connection;

/** What the user has done with a canvas. Its owner can keep it while the canvas is away. */
export interface CanvasState extends PaperMarks {
  view: View;
  tool: Tool;
  /** Figures can't be dragged. */
  locked: boolean;
}

export function createCanvasState(): CanvasState {
  return {
    view: { x: -20, y: -20, scale: 1 },
    tool: "normal",
    showGrid: true,
    showMargins: true,
    showPageBorders: true,
    showRulers: true,
    locked: false,
  };
}

/** Figures are elements of the page below one transformed parent; canvases draw what lies behind. */
export class DiagramView {
  framesDrawn = 0;
  readonly gestures: Gestures;

  private elements: readonly CanvasElement[] = [];
  private pending = 0;
  private overlay?: PerformanceOverlay;
  private readonly sheet = make("canvas", "sheet");
  private readonly world = make("div", "world");
  private readonly rulers = [make("canvas", "ruler top"), make("canvas", "ruler left")];
  private readonly sizes = new ResizeObserver(() => this.changed());

  constructor(
    readonly host: HTMLElement,
    readonly state: CanvasState,
    private paper: Paper,
  ) {
    host.append(this.sheet, this.world, ...this.rulers);
    this.gestures = new Gestures(this);
    this.sizes.observe(host);
  }

  end(): void {
    cancelAnimationFrame(this.pending);
    this.gestures.end();
    this.sizes.disconnect();
    this.overlay?.dispose();
    this.host.replaceChildren();
  }

  /** Without those inside others. */
  get figures(): Figure[] {
    return this.elements.filter((element) => element instanceof Figure);
  }

  /** A millimetre of the paper. */
  get unit(): number {
    return millimetre(this.paper);
  }

  update(paper: Paper, elements: readonly CanvasElement[], isLogging: boolean): void {
    this.paper = paper;
    if (elements !== this.elements) {
      this.elements = elements;
      this.world.replaceChildren(...layersOf(elements));
    }
    if (isLogging !== (this.overlay !== undefined)) {
      this.overlay?.dispose();
      this.overlay = isLogging ? new PerformanceOverlay(() => this.framesDrawn) : undefined;
      if (this.overlay) this.host.append(this.overlay.element);
    }
    this.changed();
  }

  /** All figures but one, also those inside others. */
  unselectAll(except?: Figure, figures: readonly Figure[] = this.figures): void {
    for (const figure of figures) {
      if (figure !== except) figure.selected = false;
      this.unselectAll(except, figure.children);
    }
  }

  /** Any number of changes make one frame. Without changes there is none. */
  changed(): void {
    this.pending ||= requestAnimationFrame(this.draw);
  }

  private readonly draw = (): void => {
    this.pending = 0;
    this.framesDrawn++;
    const { host, overlay, paper, state, world } = this;
    const { scale, x, y } = state.view;
    world.style.transform = `scale(${scale}) translate(${-x}px, ${-y}px)`;
    // Text has less than four pixels there.
    world.classList.toggle("far", scale < 0.4);
    host.classList.toggle("locked", state.locked);
    host.style.cursor = this.gestures.cursor;
    const lines = drawPaper(this.sheet, state.view, paper, state);
    if (overlay && lines > 0) console.log(`Grid lines: ${lines}, scale: ${scale}`);
    for (const ruler of this.rulers) {
      ruler.hidden = !state.showRulers;
      if (state.showRulers) drawRuler(ruler, state.view, paper);
    }
  };
}

/** In their order. Connections that follow each other share a layer. */
function layersOf(elements: readonly CanvasElement[]): Element[] {
  const layers: Element[] = [];
  for (const element of elements) {
    if (element instanceof Figure) {
      element.element.classList.toggle("draggable", element.isDraggable);
      layers.push(element.element);
      continue;
    }
    let layer = layers.at(-1);
    if (!(layer instanceof SVGElement)) {
      layer = makeSvg("svg", { class: "connectionLayer" });
      layers.push(layer);
    }
    layer.append(element.element);
  }
  return layers;
}
