import { shapeMask } from "../../controls";
import type { DiagramContainerEntry, DiagramValues } from "../diagram/diagram-entries";
import type { Connection } from "./connection";
import { make } from "./elements";
import type { ModifierKeys } from "./modifier-keys";

/** What a figure tells, after the figure itself. */
interface FigureEvents {
  select: [keys: ModifierKeys];
  unselect: [keys: ModifierKeys];
  move: [x: number, y: number];
}

type FigureListener<Name extends keyof FigureEvents> = (
  figure: Figure,
  ...details: FigureEvents[Name]
) => void;

type FigureListeners = { [Name in keyof FigureEvents]: Array<FigureListener<Name>> };

const figures = new WeakMap<Element, Figure>();

/** The handles of a selected figure, by their place and the way in which they would pull. */
const handles = [
  ["top left", "nwse"],
  ["top", "ns"],
  ["top right", "nesw"],
  ["right", "ew"],
  ["bottom right", "nwse"],
  ["bottom", "ns"],
  ["bottom left", "nesw"],
  ["left", "ew"],
] as const;

/** A box on the canvas. Its look follows the theme and its state by style rules. */
export class Figure {
  readonly element = make("div", "diagramFigure");
  readonly children: Figure[] = [];
  /** Those that end here. */
  readonly connections: Connection[] = [];
  isDraggable = false;

  protected readonly content = make("div", "figureContent");
  private readonly listeners: FigureListeners = { select: [], unselect: [], move: [] };

  /** While the pointer is over it, a figure with a fade from 0 to below 1 has this opacity. */
  constructor(
    readonly diagramValues: DiagramValues,
    hoverFade = 1,
  ) {
    const { height, selectable, width, x, y } = diagramValues;
    figures.set(this.element, this);
    this.element.append(this.content);
    if (selectable) this.element.tabIndex = 0;
    if (hoverFade >= 0 && hoverFade < 1) {
      this.element.classList.add("fading");
      this.element.style.setProperty("--hover-fade", `${hoverFade}`);
    }
    this.resize(width, height);
    this.move(x, y);
    if (diagramValues.selected) this.renderSelectionBoxes();
  }

  /** The figure in front that has a use for a press on an element of the page. */
  static pressedAt(target: Element): Figure | undefined {
    for (
      let at = target.closest(".diagramFigure");
      at;
      at = at.parentElement?.closest(".diagramFigure") ?? null
    ) {
      const figure = figures.get(at);
      if (figure?.isDraggable || figure?.diagramValues.selectable) return figure;
    }
    return undefined;
  }

  set alpha(opacity: number) {
    this.element.style.opacity = `${opacity}`;
  }

  get selected(): boolean {
    return this.diagramValues.selected === true;
  }

  set selected(value: boolean) {
    this.select(value, new Set());
  }

  /** With the keys held at the press that did it. */
  select(value: boolean, keys: ModifierKeys): void {
    if (!this.diagramValues.selectable || value === this.selected) return;
    this.diagramValues.selected = value;
    this.emitFigureEvent(value ? "select" : "unselect", keys);
    if (value) this.renderSelectionBoxes();
    else this.removeSelectionBoxes();
  }

  /** Some parts of a figure have another use for a drag. */
  isDraggedBy(_target: Element): boolean {
    return this.isDraggable;
  }

  addChild(...children: Figure[]): this {
    this.children.push(...children);
    this.content.append(...children.map(({ element }) => element));
    return this;
  }

  move(x: number, y: number): this {
    Object.assign(this.diagramValues, { x, y });
    this.element.style.translate = `${x}px ${y}px`;
    this.updateConnections();
    return this;
  }

  moveBy(dx: number, dy: number): this {
    return this.move(this.diagramValues.x + dx, this.diagramValues.y + dy);
  }

  updateConnections(): void {
    for (const connection of this.connections) connection.render();
  }

  onFigureEvent<Name extends keyof FigureEvents>(name: Name, listener: FigureListener<Name>): this {
    this.listeners[name].push(listener);
    return this;
  }

  offFigureEvent<Name extends keyof FigureEvents>(
    name: Name,
    listener: FigureListener<Name>,
  ): this {
    const index = this.listeners[name].indexOf(listener);
    if (index >= 0) this.listeners[name].splice(index, 1);
    return this;
  }

  emitFigureEvent<Name extends keyof FigureEvents>(
    name: Name,
    ...details: FigureEvents[Name]
  ): this {
    for (const listener of [...this.listeners[name]]) listener(this, ...details);
    return this;
  }

  protected resize(width: number, height: number): void {
    Object.assign(this.diagramValues, { width, height });
    this.element.style.width = `${width}px`;
    this.element.style.height = `${height}px`;
  }

  private renderSelectionBoxes(): void {
    this.element.classList.add("selected");
    for (const [place, way] of handles) {
      const handle = make("i", `handle ${place}`);
      if (this.diagramValues.resizable) handle.style.cursor = `${way}-resize`;
      this.element.append(handle);
    }
  }

  private removeSelectionBoxes(): void {
    this.element.classList.remove("selected");
    for (const handle of this.element.querySelectorAll(":scope > .handle")) handle.remove();
  }
}

const part = (width: number, height: number): DiagramValues => ({
  x: 0,
  y: 0,
  width,
  height,
  selectable: false,
  resizable: false,
});

/** The shape of a picture, in the colour of the text around it. */
export class ImageFigure extends Figure {
  constructor(address: string) {
    super(part(16, 16));
    this.element.classList.add("imageFigure");
    Object.assign(this.content.style, shapeMask(address));
  }

  setSize(width: number, height: number): this {
    this.resize(width, height);
    return this;
  }
}

export class TextFigure extends Figure {
  constructor(caption: string) {
    super(part(100, 30));
    this.element.classList.add("textFigure");
    this.content.textContent = caption;
  }
}

/** A group of figures, which move with it. */
export class ContainerFigure extends Figure {
  constructor(readonly dmEntry: DiagramContainerEntry) {
    super({ ...dmEntry.diagramValues });
    this.element.classList.add("containerFigure");
    this.element.role = "group";
    this.element.ariaLabel = dmEntry.caption;
    if (dmEntry.fillColor) this.content.style.background = dmEntry.fillColor;
    this.content.append(make("div", "containerCaption", dmEntry.caption));
  }
}
