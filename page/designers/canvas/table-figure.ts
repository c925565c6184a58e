/*
 * Draws a diagram's table as a figure: a header with a fold button above a scrollable body built
 * once from the entry. Whether the body is open is kept in the entry's state; the button flips it
 * there and showBody() carries it over to the page.
 */
import { Assets, shapeMask } from "../../controls";
import type { DiagramTableEntry } from "../diagram/diagram-entries";
import { make } from "./elements";
import { Figure } from "./figures";
import { ScrollableContainer } from "./scroll-box";

const headerHeight = 30;

/** A table, with its columns and keys below a header that folds them away. */
export class TableFigure extends Figure {
  readonly scrollbox: ScrollableContainer;

  private readonly arrow = make("button", "collapseArrow");

  constructor(readonly dmEntry: DiagramTableEntry) {
    const { diagramValues, state } = dmEntry;
    // Written to the entry's own values, before super() receives a copy of them with the starting
    // height.
    diagramValues.collapsedHeight = headerHeight;
    super({ ...diagramValues, height: state.expanded ? diagramValues.height : headerHeight });
    this.element.classList.add("tableFigure");
    this.element.role = "group";
    this.element.ariaLabel = dmEntry.caption;
    // Sized for the open figure even when it starts folded: a height of 200 leaves the body 170.
    // The negative offsets move the bars 2 pixels inwards.
    this.scrollbox = new ScrollableContainer({
      boxWidth: diagramValues.width,
      boxHeight: diagramValues.height - headerHeight,
      scrollbarBackgroundAlpha: 0,
      scrollbarForegroundAlpha: 0.75,
      scrollbarOffsetHorizontal: -2,
      scrollbarOffsetVertical: -2,
      fadeScrollbar: false,
    });
    this.scrollbox.content.append(...tableBody(dmEntry));
    this.arrow.ariaLabel = "Columns and Keys";
    this.arrow.addEventListener("click", () => {
      state.expanded = !state.expanded;
      this.showBody();
    });
    const icon = make("i", "tableIcon");
    Object.assign(icon.style, shapeMask(Assets.db.tableIcon));
    const header = make("div", "tableHeader");
    header.append(icon, make("b", "ellipsis", dmEntry.caption), this.arrow);
    this.content.append(header, this.scrollbox.element);
    this.showBody();
  }

  /** The body scrolls instead, as far as it can. */
  override isDraggedBy(target: Element): boolean {
    // A press on a body with room to scroll belongs to the scroll box; the header, or a body that
    // fits, drags the figure.
    const { content, canScroll } = this.scrollbox;
    return this.isDraggable && !(canScroll && content.contains(target));
  }

  /** The figure keeps its size. */
  private showBody(): void {
    const { expanded } = this.dmEntry.state;
    // Hiding makes the content's measured size 0, which the scroll box ignores, so its place
    // survives folding.
    this.scrollbox.element.hidden = !expanded;
    this.arrow.ariaExpanded = `${expanded}`;
  }
}

function tableBody({ columns, description, foreignKeys, indexes }: DiagramTableEntry) {
  return [
    ...(description ? [make("p", "", description)] : []),
    ...section("Columns", columns, ({ name, nullable, primaryKey, type }) => {
      const row = make("div", "tableColumn", `${name} `);
      // A primary key gets the key icon whether or not it is nullable.
      row.prepend(make("i", primaryKey ? "key" : nullable ? "ring" : "dot"));
      row.append(make("em", "", type));
      return row;
    }),
    ...section("Indexes", indexes, ({ name }) => make("div", "", name)),
    ...section("Foreign Keys", foreignKeys, ({ name }) => make("div", "", name)),
  ];
}

function section<Item>(
  title: string,
  items: readonly Item[],
  rowOf: (item: Item) => HTMLElement,
): HTMLElement[] {
  // An empty list leaves out its heading too.
  return items.length > 0 ? [make("h4", "", title), ...items.map(rowOf)] : [];
}
