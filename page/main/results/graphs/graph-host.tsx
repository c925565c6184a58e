import { Component, createRef, type ReactNode } from "react";
import { MessageType } from "../../../base";
import { Message } from "../../../controls";
import { drawBars } from "./bar-graph";
import { type Look, palette, plainColor } from "./drawing";
import type { IGraphConfiguration, IGraphOptions } from "./graph-options";
import { drawLines } from "./line-graph";
import { drawPie } from "./pie-graph";
import "./graph-host.css";

export interface GraphHostProperties {
  id?: string;
  options: IGraphOptions;
}

/** In pixels; none before it was on the screen. */
interface GraphHostState {
  width?: number;
  height?: number;
}

/** Draws any number of graphs from their options, and goes on from what it has drawn before. */
export class GraphHost extends Component<GraphHostProperties, GraphHostState> {
  override state: GraphHostState = {};

  private readonly hostRef = createRef<SVGSVGElement>();
  private readonly observer = new ResizeObserver(([{ contentRect }]) => {
    const width = Math.trunc(contentRect.width);
    const height = Math.trunc(contentRect.height);
    // A hidden host keeps its last size.
    if (width > 0 && height > 0) this.setState({ width, height });
  });

  override componentDidMount(): void {
    this.followSize();
    this.draw();
  }

  override shouldComponentUpdate(next: GraphHostProperties, state: GraphHostState): boolean {
    const { height, width } = this.state;
    return next !== this.props || state.width !== width || state.height !== height;
  }

  override componentDidUpdate(): void {
    this.followSize();
    this.draw();
  }

  override componentWillUnmount(): void {
    this.observer.disconnect();
  }

  override render(): ReactNode {
    const { id, options } = this.props;
    const refused = options.series?.find((series) => !/^[a-z]/i.test(series.id));
    if (refused) {
      const problem = `The id of a graph begins with a letter, which "${refused.id}" does not.`;
      return <Message type={MessageType.Error}>{problem}</Message>;
    }
    const { height, left, top, width } = this.viewport;
    return (
      <svg
        ref={this.hostRef}
        id={id}
        className="graphHost"
        viewBox={`${left} ${top} ${width} ${height}`}
        preserveAspectRatio={options.preserveAspectRatio ?? "xMidYMid"}
      />
    );
  }

  private get viewport() {
    const { resizeToHost, viewport } = this.props.options;
    const { height, width } = this.state;
    const measured = resizeToHost && width && height ? { width, height } : {};
    return { left: 0, top: 0, width: 1200, height: 900, ...viewport, ...measured };
  }

  private followSize(): void {
    if (this.hostRef.current) this.observer.observe(this.hostRef.current);
  }

  private draw(): void {
    const host = this.hostRef.current;
    if (!host) return;
    const { colors, resizeToHost, series = [] } = this.props.options;
    const { height, width } = this.viewport;
    const { clientHeight, clientWidth } = host;
    const pixel = Math.max(width / (clientWidth || width), height / (clientHeight || height), 1);
    host.style.fontSize = `${12 * pixel}px`;
    // Found by comparing, never by a selector: an id may be none.
    const drawings = new Map(Array.from(host.querySelectorAll(":scope > svg"), (e) => [e.id, e]));
    const ids = new Set(series.map(({ id }) => id));
    for (const [id, drawing] of drawings) if (!ids.has(id)) drawing.remove();

    for (const each of series) {
      const draw = renderers[each.type] as Renderer | undefined;
      if (!draw || !each.data) continue;
      const whole = each.type === "pie" ? pieSize : { x: 0, y: 0, width, height };
      const given = { ...whole, ...each.transformation, ...(resizeToHost && { width, height }) };
      const size = { x: given.x, y: given.y, width: given.width, height: given.height };
      const former = drawings.get(each.id) as SVGSVGElement | undefined;
      const drawing = former ?? document.createElementNS("http://www.w3.org/2000/svg", "svg");
      drawing.id = each.id;
      for (const [name, value] of Object.entries(size)) drawing.setAttribute(name, String(value));
      drawing.setAttribute("viewBox", `0 0 ${size.width} ${size.height}`);
      if (!former) host.append(drawing);

      const { disabled = false, duration = 500 } = each.animation ?? {};
      const time = former && !disabled ? duration : 0;
      drawing.style.setProperty("--graph-time", `${time}ms`);
      const plainColors = (each.colors ?? colors ?? palette).map(plainColor);
      draw(drawing, each, { ...size, pixel, time, colors: plainColors });
    }
  }
}

type Renderer = (element: SVGSVGElement, series: IGraphConfiguration, look: Look) => void;

const renderers = { bar: drawBars, line: drawLines, pie: drawPie };

/** Around the middle of the host. */
const pieSize = { x: "50%", y: "50%", width: 666, height: 500 };
