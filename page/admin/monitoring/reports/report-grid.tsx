import type { ReactNode } from "react";
import { SelectionType } from "../../../base";
import {
  type CellComponent,
  type ColumnDefinition,
  Dropdown,
  DropdownItem,
  TreeGrid,
  type TreeGridProperties,
} from "../../../controls";
import { cellText } from "../values";

/** A column of an answer. Those that hold numbers, or texts made from them, stand on the right. */
export function reportColumn(
  field: string,
  title: string,
  minWidth: number,
  more: ColumnDefinition | object = {},
): ColumnDefinition {
  return {
    field,
    title,
    minWidth,
    formatter: (cell: CellComponent) => cellText(cell.getValue()),
    ...more,
  };
}

/** Sorted by what the server counts. */
export const counted = { hozAlign: "right", sorter: "number" } as const;
/** Written out by the server: sorting "900 ms" against "1 s" would mislead. */
export const formatted = { hozAlign: "right", headerSort: false } as const;

export function ReportGrid({ options, ...properties }: TreeGridProperties): ReactNode {
  return (
    <TreeGrid
      options={{
        layout: "fitColumns",
        rowHeight: 28,
        selectionType: SelectionType.Single,
        selectOnMouseDown: true,
        horizontalGridLines: true,
        alternatingRowBackgrounds: true,
        ...options,
      }}
      {...properties}
    />
  );
}

/** Chooses among the views of a report. */
export function ViewSelector(properties: {
  label: string;
  views: Readonly<Record<string, string>>;
  selected: string;
  onSelect(id: string): void;
}): ReactNode {
  const { label, onSelect, selected, views } = properties;
  return (
    <Dropdown
      aria-label={label}
      selection={selected}
      onSelect={(_final, [id]) => id && onSelect(id)}
    >
      {Object.entries(views).map(([id, caption]) => (
        <DropdownItem key={id} id={id} caption={caption} />
      ))}
    </Dropdown>
  );
}
