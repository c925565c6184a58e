import { Component, createRef, type ReactNode } from "react";
import {
  adminPageIcons,
  CdmEntityType,
  cdmEntityIcons,
  cdmGroupIcons,
  hiddenSystemSchemas,
} from "../../../app";
import { DBType, SelectionType, SetDataAction } from "../../../base";
import {
  Assets,
  type CellComponent,
  cellElement,
  cellIcon,
  type IconGlyph,
  type RowComponent,
  TreeGrid,
} from "../../../controls";
import type { DataModelChange } from "../../documents";
import type { AdminPageEntry } from "../tree/administration";
import type { CdmEntry } from "../tree/cdm-entry";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { ColumnEntry, MemberGroup } from "../tree/schema-objects";

export interface ConnectionTreeProperties {
  entry: ConnectionEntryImpl;
  model: ConnectionDataModel;
}

/** A row stays the same for as long as its entry does. */
interface TreeRow {
  id: string;
  caption: string;
  entry: CdmEntry;
  children?: TreeRow[];
}

/** Shows what an open connection holds. A branch loads when it is first opened. */
export class ConnectionTree extends Component<ConnectionTreeProperties> {
  private readonly gridRef = createRef<TreeGrid>();
  private readonly rows = new WeakMap<CdmEntry, TreeRow>();
  private readonly initialRows = this.rowsBelow(this.props.entry);

  override componentDidMount(): void {
    this.props.model.subscribe(this.modelChanged);
  }

  override componentWillUnmount(): void {
    this.props.model.unsubscribe(this.modelChanged);
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={this.gridRef}
        className="connectionTree"
        columns={treeColumns}
        tableData={this.initialRows}
        options={{
          treeColumn: "caption",
          selectionType: SelectionType.Single,
          showHeader: false,
          layout: "fitColumns",
          updateDataOnComponentUpdate: false,
        }}
        onRowExpanded={this.handleExpanded}
        onRowCollapsed={(row) => {
          entryOf(row).state.expanded = false;
        }}
        onCellClick={this.handleClick}
      />
    );
  }

  /** Loads everything again that has been opened, and keeps it open. */
  async reload(): Promise<void> {
    const { entry } = this.props;
    await entry.refresh();
    await Promise.all(entry.schemaEntries.map(reloadOpened));
    this.showRows();
  }

  private handleExpanded = async (row: RowComponent): Promise<void> => {
    const entry = entryOf(row);
    entry.state.expanded = true;
    if (entry.state.expandedOnce) return;
    entry.state.expandedOnce = true;
    if (!entry.refresh) return;
    await entry.refresh();
    this.showRows();
  };

  /** The grid opens a row by a click only when it has children already. */
  private handleClick = (_event: Event, cell: CellComponent): void => {
    const row = cell.getRow();
    if (entryOf(row).refresh && !entryOf(row).state.expandedOnce) row.treeExpand();
  };

  private modelChanged = (changes: ReadonlyArray<DataModelChange<CdmEntry>>): void => {
    if (changes.some(({ entry }) => entry?.connection === this.props.entry)) this.showRows();
  };

  private showRows(): void {
    const rows = this.rowsBelow(this.props.entry);
    void this.gridRef.current?.setData(rows, SetDataAction.Replace);
  }

  private rowsBelow(entry: CdmEntry): TreeRow[] {
    const children = entry.getChildren?.() ?? [];
    return children
      .filter(
        ({ caption, type }) => type !== CdmEntityType.Schema || !hiddenSystemSchemas.has(caption),
      )
      .map((child) => this.rowOf(child));
  }

  private rowOf(entry: CdmEntry): TreeRow {
    const { caption, id, state } = entry;
    const row = this.rows.get(entry) ?? { id, caption, entry };
    row.caption = caption;
    // What nobody has opened yet needs no rows below it.
    if (!state.isLeaf)
      row.children = state.expandedOnce || !entry.refresh ? this.rowsBelow(entry) : [];
    this.rows.set(entry, row);
    return row;
  }
}

async function reloadOpened(entry: CdmEntry): Promise<void> {
  if (entry.refresh && entry.state.expandedOnce) await entry.refresh();
  await Promise.all((entry.getChildren?.() ?? []).map(reloadOpened));
}

const treeColumns = [
  {
    title: "",
    field: "caption",
    resizable: false,
    formatter: (cell: CellComponent) => renderEntry(entryOf(cell.getRow())),
  },
];

function entryOf(row: RowComponent): CdmEntry {
  return (row.getData() as TreeRow).entry;
}

function renderEntry(entry: CdmEntry): HTMLElement {
  const count = entry instanceof MemberGroup && entry.state.initialized && entry.members.length;
  return cellElement(
    "cellContent",
    cellIcon(iconOf(entry)),
    cellElement("ellipsis", entry.caption),
    count !== false && cellElement("memberCount", count),
  );
}

function iconOf(entry: CdmEntry): string | IconGlyph {
  const { db, file } = Assets;
  if (entry instanceof MemberGroup) return cdmGroupIcons.get(entry.subType) ?? file.defaultIcon;
  if (entry instanceof ColumnEntry) {
    if (entry.inPK) return db.columnPkIcon;
    return entry.nullable ? db.columnNullableIcon : db.columnNotNullIcon;
  }
  if (entry.type === CdmEntityType.Schema) {
    const isSqlite = entry.connection?.details.dbType === DBType.Sqlite;
    return isSqlite ? db.sqliteSchemaIcon : db.ostraSchemaIcon;
  }
  const pageIcon = adminPageIcons.get((entry as AdminPageEntry).pageType);
  return pageIcon ?? cdmEntityIcons.get(entry.type) ?? file.defaultIcon;
}
