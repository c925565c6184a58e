import type {
  CellComponent,
  ColumnComponent,
  ColumnDefinition,
  Formatter,
  RowContextMenuSignature,
} from "tabulator-tables";
import { classNames } from "../../base";
import { formatDateText } from "../date-text";

/** Column widths by field. */
export type ColumnWidths = ReadonlyMap<string, number>;

/** What the grid component is given for the columns that an owner describes. */
export function prepareColumns(
  columns: readonly ColumnDefinition[],
  treeColumn?: string,
): ColumnDefinition[] {
  const prepared = showTextsAsText(addDefaultHeaderTooltips(columns));
  for (const column of prepared) {
    column.headerHozAlign ??= column.hozAlign;
    if (treeColumn && column.field === treeColumn) {
      column.cssClass = classNames(column.cssClass, "treeCell");
    }
  }
  return prepared;
}

/** Copies of the columns, each with the width remembered for its field. */
export function applyColumnWidths(
  columns: readonly ColumnDefinition[],
  widths: ColumnWidths,
): ColumnDefinition[] {
  return mapColumns(columns, (column) => {
    const width = column.field === undefined ? undefined : widths.get(column.field);
    return width === undefined ? column : { ...column, width };
  });
}

/** Copies of the columns that show their whole title in a tooltip when it is cut off. */
export function addDefaultHeaderTooltips(columns: readonly ColumnDefinition[]): ColumnDefinition[] {
  return mapColumns(columns, (column) =>
    column.title && column.headerTooltip === undefined
      ? { ...column, headerTooltip: showOverflow as never }
      : column,
  );
}

/** The title of a column if it is cut off, else the empty text. */
export function headerOverflowTooltip(column: ColumnComponent): string {
  const title = column.getElement().querySelector(".tabulator-col-title");
  const isCutOff =
    title &&
    (title.scrollWidth > title.clientWidth + 1 || title.scrollHeight > title.clientHeight + 1);
  return isCutOff ? (title.textContent ?? "") : "";
}

const showOverflow = (_event: MouseEvent, column: ColumnComponent) =>
  asText(headerOverflowTooltip(column));

/**
 * The grid component reads texts as markup. Titles, cell texts and tooltips come out of databases,
 * so what is no element becomes a text node here.
 */
function showTextsAsText(columns: readonly ColumnDefinition[]): ColumnDefinition[] {
  return mapColumns(columns, (column) => {
    const result: ColumnDefinition = { ...column };
    result.titleFormatter = textFormatter(column.titleFormatter ?? showTitle);
    const { formatter = showValue } = column;
    // The grid component's own would need a library for dates.
    result.formatter = textFormatter(formatter === "datetime" ? showDate : formatter);
    if (column.tooltip) {
      result.tooltip = textTooltip(column.tooltip, (cell: CellComponent) => cell.getValue());
    }
    if (column.headerTooltip) {
      const { headerTooltip } = column;
      result.headerTooltip = textTooltip(headerTooltip, () => column.title);
    }
    if (column.editor === "list") {
      result.editorParams = {
        itemFormatter: asElement as never,
        ...(column.editorParams as object),
      };
    }

    return result;
  });
}

const showValue = (cell: CellComponent) => cell.getValue();

/** The grid component writes the markup of a blank where there is no title. */
const showTitle = (header: CellComponent) => {
  const title = header.getValue();
  return title === "&nbsp;" ? "\u00a0" : title;
};

const showDate: Formatter = (cell, { outputFormat }: { outputFormat?: string }) =>
  formatDateText(cell.getValue(), outputFormat);

/** The same for the entries of the grid component's own menu. */
export function showMenuTextsAsText(
  menu: RowContextMenuSignature | undefined,
): RowContextMenuSignature | undefined {
  if (typeof menu === "function") {
    return ((...parameters: Parameters<typeof menu>) =>
      showMenuTextsAsText(menu(...parameters) as RowContextMenuSignature)) as typeof menu;
  }

  return menu?.map((entry) =>
    "label" in entry && typeof entry.label === "string"
      ? { ...entry, label: asElement(entry.label) }
      : entry,
  ) as RowContextMenuSignature;
}

/** More than fits into the widest column; laying out megabytes would stop the page. */
const longestShownText = 5000;

function textFormatter(formatter: Formatter): Formatter {
  if (typeof formatter === "string") return formatter;

  return function (this: unknown, ...parameters) {
    // The grid component makes every editable cell a stop of the Tab key.
    const element = parameters[0].getElement();
    if (element.tabIndex === 0) element.tabIndex = -1;
    const content: unknown = formatter.apply(this as never, parameters);
    const isLong = typeof content === "string" && content.length > longestShownText;
    return asText(isLong ? `${content.slice(0, longestShownText)}…` : content) as HTMLElement;
  };
}

function textTooltip(tooltip: unknown, defaultText: (component: never) => unknown) {
  return ((event: MouseEvent, component: never, onRendered: unknown) => {
    const text =
      typeof tooltip === "function"
        ? tooltip(event, component, onRendered)
        : tooltip === true
          ? defaultText(component)
          : tooltip;
    return text ? asElement(text) : "";
  }) as never;
}

/** Elements stay; anything else becomes a text node, and nothing stays nothing. */
function asText(content: unknown): Node | string {
  if (content instanceof Node) return content;

  return content === undefined || content === null || content === ""
    ? ""
    : document.createTextNode(String(content));
}

function asElement(content: unknown): HTMLElement {
  if (content instanceof HTMLElement) return content;
  const element = document.createElement("div");
  element.append(asText(content));
  return element;
}

/** Maps columns and, inside column groups, their sub-columns. */
function mapColumns(
  columns: readonly ColumnDefinition[],
  map: (column: ColumnDefinition) => ColumnDefinition,
): ColumnDefinition[] {
  return columns.map((column) => {
    const result = { ...map(column) };
    if (result.columns) {
      result.columns = mapColumns(result.columns, map);
    }
    return result;
  });
}
