import { makeSvg } from "./elements";
import type { Figure } from "./figures";
import type { Box, Point } from "./geometry";

export enum ConnectionLineStyle {
  Straight = 0,
  Bezier = 1,
  Ellbow = 2,
}

/** A line between two figures, which follows them. */
export class Connection {
  readonly element = makeSvg("g", { class: "connectionLine" });

  private readonly line = makeSvg("path");
  private readonly ends = [makeSvg("circle", { r: 4 }), makeSvg("circle", { r: 4 })];

  constructor(
    readonly start: Figure,
    readonly end: Figure,
    readonly type: ConnectionLineStyle,
  ) {
    start.connections.push(this);
    end.connections.push(this);
    this.element.append(this.line, ...this.ends);
    this.render();
  }

  render(): void {
    const [from, to] = connectionEnds(this.start.diagramValues, this.end.diagramValues);
    this.line.setAttribute("d", connectionPath(from, to, this.type));
    for (const [index, { x, y }] of [from, to].entries()) {
      this.ends[index].setAttribute("cx", `${x}`);
      this.ends[index].setAttribute("cy", `${y}`);
    }
  }
}

/** From the right edge of one figure to the left edge of the other, wherever they stand. */
function connectionEnds(from: Box, to: Box): [Point, Point] {
  return [
    { x: from.x + from.width - 2, y: from.y + from.height / 2 },
    { x: to.x, y: to.y + to.height / 2 },
  ];
}

function connectionPath(from: Point, to: Point, style: ConnectionLineStyle): string {
  const middle = (from.x + to.x) / 2;
  const start = `M${from.x} ${from.y}`;
  switch (style) {
    case ConnectionLineStyle.Straight:
      return `${start}L${to.x} ${to.y}`;
    case ConnectionLineStyle.Bezier:
      return `${start}C${middle} ${from.y} ${middle} ${to.y} ${to.x} ${to.y}`;
    case ConnectionLineStyle.Ellbow:
      return `${start}H${middle}V${to.y}H${to.x}`;
  }
}
