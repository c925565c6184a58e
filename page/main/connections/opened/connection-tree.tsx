import { Component, createRef, type ReactNode } from "react";
import {
  adminPageIcons,
  CdmEntityType,
  cdmEntityIcons,
  cdmGroupIcons,
  hiddenSystemSchemas,
} from "../../../app";
import { DBType, type End, SelectionType, SetDataAction } from "../../../base";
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

/** Another row takes its place when anything in it or below it has changed. */
interface TreeRow {
  readonly id: string;
  readonly caption: string;
  readonly icon: string | IconGlyph;
  readonly entry: CdmEntry;
  readonly children?: readonly TreeRow[];
}

/** Shows what an open connection holds. A branch loads when it is first opened. */
export class ConnectionTree extends Component<ConnectionTreeProperties> {
  private readonly gridRef = createRef<TreeGrid>();
  private stopFollowing?: End;
  private readonly rows = new WeakMap<CdmEntry, TreeRow>();
  private shownRows = this.rowsBelow(this.props.entry);
  private readonly startRows = [currentSchemaOf(this.props.entry)?.id ?? ""];

  override componentDidMount(): void {
    this.stopFollowing = this.props.model.subscribe(this.modelChanged);
  }

  override componentWillUnmount(): void {
    this.stopFollowing?.();
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={this.gridRef}
        className="connectionTree"
        columns={treeColumns}
        tableData={this.shownRows}
        selectedRows={this.startRows}
        isRowExpanded={(row) => entryOf(row).state.expanded}
        options={{
          treeColumn: "caption",
          selectionType: SelectionType.Single,
          showHeader: false,
          layout: "fitColumns",
          scrollToFirstSelected: true,
          updateDataOnComponentUpdate: false,
          // The one column always fills the grid. Laying it out again would draw all closed rows.
          layoutColumnsOnNewData: false,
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
    await entry.refresh?.();
    if (!row.getElement().isConnected) return;
    // Just this row: the others may be thousands.
    await row.update({ children: this.rowsBelow(entry) });
    row.reformat();
  };

  /** The grid opens a row by a click only when it has children already. */
  private handleClick = (_event: Event, cell: CellComponent): void => {
    const { isLeaf, expandedOnce } = entryOf(cell.getRow()).state;
    if (!isLeaf && !expandedOnce) cell.getRow().treeExpand();
  };

  private modelChanged = (changes: ReadonlyArray<DataModelChange<CdmEntry>>): void => {
    if (changes.some(({ entry }) => entry?.connection === this.props.entry)) this.showRows();
  };

  /** A grid with ten thousand rows takes its time to draw, so it hears of real changes only. */
  private showRows(): void {
    const rows = this.rowsBelow(this.props.entry);
    if (isSameList(rows, this.shownRows)) return;
    this.shownRows = rows;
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
    // What nobody has opened yet needs no rows below it.
    const opened = state.expandedOnce ? this.rowsBelow(entry) : [];
    const children = state.isLeaf ? undefined : opened;
    const icon = iconOf(entry);
    const known = this.rows.get(entry);
    if (known?.caption === caption && known.icon === icon && isSameList(known.children, children)) {
      return known;
    }
    const row = { id, caption, icon, entry, children };
    this.rows.set(entry, row);
    return row;
  }
}

/**
 * Most people open a connection for the tables of one schema. The tree shows them at once when they
 * have been loaded before it.
 */
export async function openCurrentTables(connection: ConnectionEntryImpl): Promise<void> {
  const schema = currentSchemaOf(connection);
  if (!schema) return;
  for (const { state } of [schema, schema.tables]) state.expanded = state.expandedOnce = true;
  await schema.tables.refresh();
}

function currentSchemaOf({ currentSchema, schemaEntries }: ConnectionEntryImpl) {
  return schemaEntries.find(({ caption }) => caption === currentSchema);
}

function isSameList(left?: readonly TreeRow[], right?: readonly TreeRow[]): boolean {
  return (
    left?.length === right?.length && (left ?? []).every((row, index) => row === right?.[index])
  );
}

async function reloadOpened(entry: CdmEntry): Promise<void> {
  if (!entry.state.expandedOnce) return;
  await entry.refresh?.();
  await Promise.all((entry.getChildren?.() ?? []).map(reloadOpened));
}

const treeColumns = [
  {
    title: "",
    field: "caption",
    resizable: false,
    formatter: (cell: CellComponent) => renderRow(cell.getRow().getData() as TreeRow),
  },
];

function entryOf(row: RowComponent): CdmEntry {
  return (row.getData() as TreeRow).entry;
}

function renderRow({ caption, entry, icon }: TreeRow): HTMLElement {
  const count = entry instanceof MemberGroup && entry.state.initialized && entry.members.length;
  return cellElement(
    "cellContent",
    cellIcon(icon),
    cellElement("ellipsis", caption),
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
