import { Component, createRef, type ReactNode } from "react";
import { errorText } from "../../../base";
import { Button } from "../../../controls";
import { palette } from "../../../main/results/graphs/drawing";
import { Reading, ReportNotice, type ReportProperties } from "./reading";
import { layOut, readTableSizes, type SchemaSize, type Tile } from "./table-sizes";
import { Treemap } from "./treemap";

/** Where the server's storage has gone. */
export function TableSizesReport({ backend, refreshes }: ReportProperties): ReactNode {
  return (
    <Reading read={() => readTableSizes(backend)} of={[backend, refreshes]} textOf={errorText}>
      {(schemas) =>
        schemas.length === 0 ? (
          <ReportNotice text="No user tables found." />
        ) : (
          <TableSizesMap schemas={schemas} />
        )
      }
    </Reading>
  );
}

interface MapState {
  selected?: string;
}

/** All schemas, or the chosen one alone. */
class TableSizesMap extends Component<{ schemas: SchemaSize[] }, MapState> {
  override state: MapState = {};

  private readonly svgRef = createRef<SVGSVGElement>();
  private readonly observer = new ResizeObserver(() => this.draw());
  private map?: Treemap;
  /** What the layout was made from, and the layout. */
  private drawn?: { source: object; layout: Tile };

  override componentDidMount(): void {
    const svg = this.svgRef.current;
    if (!svg) return;
    this.map = new Treemap(svg, (selected) => this.setState({ selected }));
    this.observer.observe(svg);
  }

  override componentDidUpdate(): void {
    this.draw();
  }

  override componentWillUnmount(): void {
    this.observer.disconnect();
  }

  override render(): ReactNode {
    return (
      <div className="tableSizes">
        {this.selected && (
          <Button caption="< Back" onClick={() => this.setState({ selected: undefined })} />
        )}
        <svg ref={this.svgRef} role="img" aria-label="Table sizes treemap" />
      </div>
    );
  }

  /** A schema can have gone since it was chosen. */
  private get selected(): SchemaSize | undefined {
    return this.props.schemas.find(({ schema }) => schema === this.state.selected);
  }

  private draw(): void {
    const { schemas } = this.props;
    const { clientHeight, clientWidth } = this.svgRef.current ?? {};
    if (!clientWidth || !clientHeight) return;
    const width = Math.max(360, clientWidth);
    const height = Math.max(320, clientHeight);
    const source = this.selected ?? schemas;
    const { drawn } = this;
    if (drawn?.source === source && drawn.layout.x1 === width && drawn.layout.y1 === height) return;

    const layout = layOut(this.selected ? [this.selected] : schemas, width, height);
    this.drawn = { source, layout };
    // A schema keeps its colour when it is shown alone.
    const places = new Map(schemas.map(({ schema }, index) => [schema, index]));
    this.map?.draw(layout, (schema) => palette[(places.get(schema) ?? 0) % palette.length]);
  }
}
