import { Component, type ReactNode } from "react";
import { SelectionType } from "../base";
import { activeEntry, entryId } from "./dialogs/dialog-layout";
import type { RelationEntry, RelationValue } from "./dialogs/dialog-values";
import { type ColumnDefinition, type RowComponent, TreeGrid } from "./tree-grid/tree-grid";

interface RelationListProperties {
  "aria-label"?: string;
  relation: RelationValue;
  onSelect(id: string | number): void;
  onContextMenu(event: MouseEvent, id: string | number | undefined): void;
}

/** Lists the entries of a relation. The active one is edited by other fields of the form. */
export class RelationList extends Component<RelationListProperties> {
  override render(): ReactNode {
    const { relation } = this.props;
    const { listItemCaptionFields = ["caption"], listItemId = "id", value = [] } = relation;
    const active = activeEntry(relation);

    const columns = listItemCaptionFields.map(
      (field): ColumnDefinition => ({ title: "", field, resizable: false, headerSort: false }),
    );

    return (
      <TreeGrid
        className="relationalList"
        aria-label={this.props["aria-label"]}
        height="12em"
        columns={columns}
        tableData={value}
        selectedRows={active && [String(entryId(relation, active))]}
        options={{
          index: listItemId,
          showHeader: false,
          selectionType: SelectionType.Single,
          horizontalGridLines: false,
          verticalGridLines: true,
          layout: "fitDataStretch",
          autoScrollOnSelect: true,
        }}
        onRowSelected={this.handleRowSelected}
        onRowContext={this.handleRowContext}
      />
    );
  }

  private idOf(row: RowComponent): string | number {
    return entryId(this.props.relation, row.getData() as RelationEntry);
  }

  private handleRowSelected = (row: RowComponent): void => {
    const active = activeEntry(this.props.relation);
    const id = this.idOf(row);
    if (!active || String(entryId(this.props.relation, active)) !== String(id)) {
      this.props.onSelect(id);
    }
  };

  private handleRowContext = (event: Event, row: RowComponent): void => {
    event.preventDefault();
    this.props.onContextMenu(event as MouseEvent, this.idOf(row));
  };
}

/** The last entry stays: it is where the user adds new ones. */
export function canRemoveActiveEntry(relation: RelationValue): boolean {
  const entries = relation.value ?? [];
  const active = activeEntry(relation);
  return active !== undefined && active !== entries.at(-1);
}

/** Takes the active entry out of a relation and makes a neighbour active. */
export function removeActiveEntry(relation: RelationValue): void {
  const entries = relation.value ?? [];
  const active = activeEntry(relation);
  const index = active ? entries.indexOf(active) : -1;
  if (index < 0) return;

  entries.splice(index, 1);
  const next = index < entries.length - 1 ? entries[index] : entries[index - 1];
  relation.active = next && entryId(relation, next);
}
