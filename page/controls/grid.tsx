/*
 * Wraps CSS grid layout in two components. Grid turns its columns and gaps into inline styles, and
 * GridCell turns its spans into grid placement while a Container arranges the content. Both merge
 * the caller's style with the computed one and pass the remaining properties on to the element
 * they render.
 */
import type { ReactNode, RefObject } from "react";
import { convertPixelValue } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import type { ContentAlignment, Orientation } from "./layout";
import "./grid.css";

export interface GridProperties extends ComponentProperties {
  /** A number of equal columns, or the width of each: pixels or any CSS width. */
  columns: number | Array<number | string>;
  rowGap?: number | string;
  columnGap?: number | string;
  equalHeight?: boolean;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** Lays out its cells in columns. */
export class Grid extends ComponentBase<GridProperties> {
  constructor(props: GridProperties) {
    super(props);

    // Lists the properties that render deals with itself. The unhandled ones are spread after the
    // style attribute, so a style left among them would replace the computed one.
    this.addHandledProperties("rowGap", "columnGap", "equalHeight", "columns", "style", "innerRef");
  }

  override render(): ReactNode {
    const { children, columnGap, columns, equalHeight, innerRef, rowGap, style } = this.props;

    // The caller's style comes first, so the computed template and gaps take precedence over
    // entries of the same name in it.
    return (
      <div
        ref={innerRef}
        className={this.getEffectiveClassNames([
          "grid",
          this.classFromProperty(equalHeight, "equalHeight"),
        ])}
        style={{
          ...style,
          gridTemplateColumns: columnTemplate(columns),
          rowGap: convertPixelValue(rowGap),
          columnGap: convertPixelValue(columnGap),
        }}
        {...this.unhandledProperties}
      >
        {children}
      </div>
    );
  }
}

export interface GridCellProperties extends ComponentProperties {
  columnSpan?: number;
  rowSpan?: number;
  orientation?: Orientation;
  mainAlignment?: ContentAlignment;
  crossAlignment?: ContentAlignment;
}

/** A cell of a grid, which lays out its own content like a container. */
export class GridCell extends ComponentBase<GridCellProperties> {
  constructor(props: GridCellProperties) {
    super(props);

    this.addHandledProperties(
      "columnSpan",
      "rowSpan",
      "orientation",
      "mainAlignment",
      "crossAlignment",
      "style",
    );
  }

  override render(): ReactNode {
    const { children, columnSpan, crossAlignment, mainAlignment, orientation, rowSpan, style } =
      this.props;

    // Spans are added only when set. A span of 0 or undefined leaves a gridRow or gridColumn from
    // the caller's style in force, whereas a rowSpan of 2 replaces it with "span 2".
    return (
      <Container
        className={this.getEffectiveClassNames(["gridCell"])}
        orientation={orientation}
        mainAlignment={mainAlignment}
        crossAlignment={crossAlignment}
        style={{
          ...style,
          ...(rowSpan ? { gridRow: `span ${rowSpan}` } : undefined),
          ...(columnSpan ? { gridColumn: `span ${columnSpan}` } : undefined),
        }}
        {...this.unhandledProperties}
      >
        {children}
      </Container>
    );
  }
}

/**
 * A count of 3 gives "repeat(3, 1fr)". An array is converted entry by entry and joined with
 * spaces, so [100, "2fr"] makes a column of 100 pixels and one that takes the rest.
 */
function columnTemplate(columns: GridProperties["columns"]): string {
  return typeof columns === "number"
    ? `repeat(${columns}, 1fr)`
    : columns.map((column) => convertPixelValue(column)).join(" ");
}
