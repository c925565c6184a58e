import { createRef, type KeyboardEvent, type ReactNode } from "react";
import { onDemand } from "../../app";
import { classNames, errorText, KeyboardKeys, SelectionType, SetDataAction, ui } from "../../base";
import {
  Button,
  type CellComponent,
  type ColumnDefinition,
  type ComponentProperties,
  CopyButton,
  type CustomEditorProperties,
  Divider,
  Dropdown,
  DropdownItem,
  Icon,
  IconGlyph,
  keepCellFocus,
  Label,
  moveCellFocus,
  type RowComponent,
  TreeGrid,
  ValueEditCustom,
} from "../../controls";
import type { JdvViewInfo } from "../../messaging/shell/duality-views";
import { JdvObjectAddTableDialog } from "./add-table-dialog";
import { validateJdvObjectFields } from "./checks";
import { buildDataMappingViewSql } from "./definition-text";
import { jsonCell, type MappingRowActions, relationalCell } from "./mapping-rows";
import { type MappingBackend, MappingTree } from "./mapping-tree";
import { isNestedObject, type JdvEditorValue, type JdvTreeItem } from "./records";
import {
  addTable,
  canRename,
  collapse,
  expand,
  rename,
  updateJdvObjectRootTable,
} from "./row-actions";
import "./field-editor.css";

export interface JdvFieldEditorProperties
  extends ComponentProperties,
    CustomEditorProperties<JdvEditorValue> {
  backend: MappingBackend;
  schemasWithTables: Readonly<Record<string, readonly string[]>>;
  /** The view with its schema and name as they are entered now. */
  getCurrentJdvInfo(): JdvViewInfo;
}

const SqlText = onDemand(async () => (await import("../../main/editor/sql-text")).SqlText, {
  part: "The SQL preview",
});

const itemOf = (row: RowComponent) => row.getData() as JdvTreeItem;

/** Lets the user choose the tables and columns of a JSON duality view, and name them. */
export class JdvObjectFieldEditor extends ValueEditCustom<
  JdvEditorValue,
  JdvFieldEditorProperties,
  { sqlPreview: boolean }
> {
  static readonly validateJdvObjectFields = validateJdvObjectFields;
  static readonly buildDataMappingViewSql = buildDataMappingViewSql;

  override state = { sqlPreview: false };

  private readonly hostRef = createRef<HTMLDivElement>();
  private grid: TreeGrid | null = null;
  private readonly addTableRef = createRef<JdvObjectAddTableDialog>();
  private readonly tree: MappingTree;
  private nextFrame = 0;
  private isGone = false;
  private hasChanged = false;
  /** Stands on the first row, and is typed elsewhere. */
  private shownName?: string;

  constructor(props: JdvFieldEditorProperties) {
    super(props);
    const { backend, schemasWithTables, values } = props;
    if (!values) {
      throw new Error(
        "The value of the JdvObjectFieldEditor custom control needs to be initialized.",
      );
    }
    this.tree = new MappingTree(values, backend, schemasWithTables, {
      changed: this.reportChange,
      failed: (error) => {
        if (!this.isGone) void ui.showErrorMessage(`Backend Error: ${errorText(error)}`);
      },
    });
  }

  override componentDidMount(): void {
    void this.tree.start();
  }

  override componentDidUpdate(): void {
    const { name } = this.tree.value.jdvViewInfo;
    if (name === this.shownName) return;
    this.shownName = name;
    this.showRowsSoon();
  }

  override componentWillUnmount(): void {
    this.isGone = true;
    cancelAnimationFrame(this.nextFrame);
    super.componentWillUnmount();
  }

  override render(): ReactNode {
    const { value } = this.tree;
    value.jdvViewInfo = this.props.getCurrentJdvInfo();
    return (
      <div ref={this.hostRef} className="jdvFieldEditor" onKeyDown={this.handleKey}>
        <JdvObjectAddTableDialog
          ref={this.addTableRef}
          schemasWithTables={this.props.schemasWithTables}
        />
        {this.renderSettings(value)}
        {this.state.sqlPreview ? (
          <SqlText text={buildDataMappingViewSql(value)} />
        ) : (
          <TreeGrid
            ref={this.connectGrid}
            columns={this.columns}
            tableData={value.currentTreeItems}
            isRowExpanded={(row) => itemOf(row).expanded}
            onRowExpanded={(row) => {
              if (!itemOf(row).expanded) this.actions.perform(() => expand(this.tree, itemOf(row)));
            }}
            onRowCollapsed={(row) => {
              if (itemOf(row).expanded) collapse(this.tree, itemOf(row));
            }}
            onFormatRow={markRow}
            options={{
              treeColumn: "json",
              treeChildIndent: 18,
              selectionType: SelectionType.None,
              showHeader: false,
              layout: "fitColumns",
              horizontalGridLines: false,
              verticalGridLines: false,
              updateDataOnComponentUpdate: false,
            }}
          />
        )}
      </div>
    );
  }

  private renderSettings(value: JdvEditorValue): ReactNode {
    const { schemasWithTables } = this.props;
    const { rootTableName, rootTableSchema } = value.jdvViewInfo;
    const isRefused = validateJdvObjectFields(value).length > 0;
    const tables = Object.hasOwn(schemasWithTables, rootTableSchema)
      ? schemasWithTables[rootTableSchema]
      : [];
    return (
      <div className="jdvSettings">
        {this.renderChoice(
          "Root Table Schema Name:",
          Object.keys(schemasWithTables),
          rootTableSchema,
          (schema) => updateJdvObjectRootTable(this.tree, { schema }),
        )}
        {this.renderChoice("Root Table Name:", tables, rootTableName, (table) =>
          updateJdvObjectRootTable(this.tree, { table }),
        )}
        <Divider vertical thickness={1} />
        <span className="expander" />
        <CopyButton
          id="jdvCopySql"
          aria-label="Copy SQL"
          disabled={isRefused}
          value={() => buildDataMappingViewSql(value)}
        />
        <Button
          id="jdvSqlPreview"
          disabled={isRefused}
          toggled={this.state.sqlPreview}
          data-tooltip="Toggle SQL Preview"
          onClick={() => this.setState(({ sqlPreview }) => ({ sqlPreview: !sqlPreview }))}
        >
          <Icon src={IconGlyph.Search} width={11} height={11} data-tooltip="inherit" />
          SQL Preview
        </Button>
      </div>
    );
  }

  private renderChoice(
    caption: string,
    names: readonly string[],
    chosen: string,
    choose: (name: string) => void,
  ): ReactNode {
    return (
      <>
        <Label caption={caption} />
        <Dropdown
          aria-label={caption.replace(":", "")}
          selection={chosen}
          placeholder={chosen}
          selectedContent={names.includes(chosen) ? undefined : <Label caption={chosen} />}
          onSelect={(_final, [name]) => name !== undefined && choose(name)}
        >
          {names.map((name) => (
            <DropdownItem key={name} id={name} caption={name} />
          ))}
        </Dropdown>
      </>
    );
  }

  private readonly actions: MappingRowActions = {
    perform: async (action) => {
      try {
        await action();
      } catch (error) {
        void ui.showErrorMessage(`An error occurred during execution: ${errorText(error)}`);
      }
    },
    addTable: async (row) => {
      const chosen = await this.addTableRef.current?.show();
      if (!chosen?.tableName) return;
      const { tableName: table, tableSchema: schema } = chosen;
      await addTable(this.tree, row, { schema, table });
    },
  };

  /** A stored view brings many tables, one shortly after the other: they are one change. */
  private readonly reportChange = (): void => {
    if (this.isGone) return;
    this.hasChanged = true;
    this.showRowsSoon();
  };

  /** A new one whenever the preview gives way to it. */
  private readonly connectGrid = (grid: TreeGrid | null): void => {
    this.grid = grid;
    if (grid) void keepCellFocus(grid);
  };

  private readonly showRowsSoon = (): void => {
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(this.showRows);
  };

  private readonly showRows = (): void => {
    // New rows would take the pressed control away, and its click with it.
    if (this.hostRef.current?.querySelector(".treeGrid:active")) {
      this.showRowsSoon();
      return;
    }
    if (this.hasChanged) this.props.onDataChange?.(this.tree.value);
    this.hasChanged = false;
    void this.grid?.setData([...this.tree.value.currentTreeItems], SetDataAction.Replace);
  };

  private readonly editKey: ColumnDefinition["editor"] = (cell, onRendered, accept, cancel) => {
    const input = document.createElement("input");
    input.value = itemOf(cell.getRow()).field.jsonKeyname;
    input.ariaLabel = "Key";
    // The text stays where it stands.
    const name = cell.getElement().querySelector<HTMLElement>(".mappingName");
    const left =
      (name?.getBoundingClientRect().left ?? 0) - cell.getElement().getBoundingClientRect().left;
    input.style.paddingLeft = `${Math.max(0, left - 5)}px`;
    input.addEventListener("keydown", (event) => {
      // Both would also mean the dialog.
      if (event.key === KeyboardKeys.Enter || event.key === KeyboardKeys.Escape) {
        event.preventDefault();
        event.stopPropagation();
        if (event.key === KeyboardKeys.Enter) accept(input.value);
        else cancel(undefined);
      }
    });
    input.addEventListener("blur", () => accept(input.value));
    onRendered(() => {
      input.focus();
      input.select();
    });
    return input;
  };

  private readonly columns: ColumnDefinition[] = [
    {
      title: "Json",
      field: "json",
      widthGrow: 3,
      resizable: true,
      hozAlign: "left",
      formatter: (cell) => jsonCell(this.tree, itemOf(cell.getRow()), this.actions),
      editor: this.editKey,
      editable: (cell: CellComponent) => canRename(itemOf(cell.getRow())),
      cellEdited: (cell) => rename(this.tree, itemOf(cell.getRow()), String(cell.getValue())),
      // So that a click waits for a second one before it opens or closes the row.
      cellDblClick: () => {},
    },
    {
      title: "Relational",
      field: "relational",
      widthGrow: 3,
      resizable: false,
      hozAlign: "left",
      formatter: (cell) => relationalCell(this.tree, itemOf(cell.getRow()), this.actions),
    },
  ];

  /** Up and down through the rows, sideways to open and close, F2 to rename. */
  private readonly handleKey = (event: KeyboardEvent): void => {
    const { target } = event;
    const id = (target as Element).closest<HTMLElement>("[data-row]")?.dataset.row;
    const row = id === undefined ? undefined : this.grid?.getRow(id);
    if (!row || (target as Element).matches("input, select")) return;
    if (event.key === "F2" && canRename(itemOf(row))) row.getCell("json").edit();
    else if (event.key === KeyboardKeys.ArrowRight) row.treeExpand();
    else if (event.key === KeyboardKeys.ArrowLeft) row.treeCollapse();
    else if (!moveCellFocus(event.nativeEvent)) return;
    event.preventDefault();
  };
}

/** Tells the styles where an object begins and ends, and how it is linked. */
function markRow(row: RowComponent): void {
  const item = itemOf(row);
  const { kind } = item.field.objectReference ?? {};
  const element = row.getElement();
  element.dataset.row = item.id;
  for (const name of [...element.classList]) {
    if (name.startsWith("jdv")) element.classList.remove(name);
  }
  const classes = classNames(
    kind !== undefined && `jdvReference jdv${(kind || "1:1").replace(":", "To")}`,
    isNestedObject(item) && item.expanded && "jdvExpanded",
    item.firstItem && "jdvFirst",
    item.lastItem && "jdvLast",
  );
  if (classes) element.classList.add(...classes.split(" "));
}
