import { Assets } from "../../controls";
import { Connection, ConnectionLineStyle } from "../canvas/connection";
import type { CanvasElement } from "../canvas/diagram-view";
import { ContainerFigure, Figure, ImageFigure, TextFigure } from "../canvas/figures";
import { TableFigure } from "../canvas/table-figure";
import {
  type DiagramContainerEntry,
  type DiagramEntry,
  DiagramEntryType,
  type DiagramTableEntry,
} from "./diagram-entries";
import type { DiagramDataModel } from "./diagram-model";

const networkIcon = new URL("./network.svg?no-inline", import.meta.url).href;

/** Four servers of a sample, the lines between them, and what the model holds. */
export function generateCanvasElementsFromDataModel({
  document,
}: DiagramDataModel): CanvasElement[] {
  const local = generateElement("Local Server", "localhost:3306", 100, 100);
  const first = generateElement("Shop Database", "10.0.0.21:3306", 500, 250);
  const second = generateElement("Shop Reports", "10.0.0.22:3306", 900, 150);
  const cloud = generateElement("Cloud Server", "cloud.example:3306", 120, 400);
  return [
    ...[local, first, second, cloud],
    new Connection(local, first, ConnectionLineStyle.Bezier),
    new Connection(first, second, ConnectionLineStyle.Ellbow),
    new Connection(cloud, first, ConnectionLineStyle.Straight),
    ...document.entries.flatMap((entry) => {
      const figure = figureOf(entry);
      if (!figure) return [];
      figure.isDraggable = true;
      if (entry.type === DiagramEntryType.Table) follow(figure, entry);
      return [figure];
    }),
  ];
}

/** Those in containers move with them alone. Other kinds have no figure. */
function figureOf(entry: DiagramEntry): Figure | undefined {
  if (entry.type === DiagramEntryType.Table) return new TableFigure(entry);
  if (entry.type !== DiagramEntryType.Container) return undefined;
  const figure = new ContainerFigure(entry);
  addChildElementsToContainer(entry, figure);
  return figure;
}

function addChildElementsToContainer(entry: DiagramContainerEntry, figure: Figure): void {
  figure.addChild(...entry.children.flatMap((child) => figureOf(child) ?? []));
}

/** The model knows where the user has put a table, and whether it is selected. */
function follow(figure: Figure, { caption, diagramValues }: DiagramTableEntry): void {
  figure.onFigureEvent("move", (_, x, y) => {
    if (x === diagramValues.x && y === diagramValues.y) return;
    Object.assign(diagramValues, { x, y });
    console.log(`Table ${caption} moved to new position: ${x}/${y}`);
  });
  const mark = (selected: boolean, what: string) => {
    if (selected === (diagramValues.selected === true)) return;
    diagramValues.selected = selected;
    console.log(`Table ${caption} ${what}`);
  };
  figure.onFigureEvent("select", () => mark(true, "selected"));
  figure.onFigureEvent("unselect", () => mark(false, "deselected"));
}

function generateElement(caption: string, address: string, x: number, y: number): Figure {
  const box = { x, y, width: 250, height: 100, selectable: false, resizable: false };
  const server = new Figure(box, 0.5);
  server.element.classList.add("serverFigure");
  server.isDraggable = true;
  const logo = new ImageFigure(Assets.db.ostraConnectionIcon).setSize(50, 50).move(190, 20);
  logo.alpha = 0.1;
  const network = new ImageFigure(networkIcon).setSize(20, 17).move(15, 38);
  network.alpha = 0.5;
  const texts = [new TextFigure(caption).move(15, 10), new TextFigure(address).move(45, 36)];
  return server.addChild(...texts, logo, network);
}
