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
  Dropdown,
  DropdownItem,
  Icon,
  IconGlyph,
  Input,
  keepCellFocus,
  Label,
  moveCellFocus,
  type RowComponent,
  TreeGrid,
  ValueEditCustom,
} from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloDbObject } from "../../messaging/shell/kalo-records";
import { type EditedCell, editCell, textOfCell } from "./cell-edits";
import { type FieldActions, jsonCell, relationalCell } from "./field-cells";
import { FieldModel } from "./field-model";
import { performIconClick } from "./icon-actions";
import { buildDataMappingViewSql } from "./mapping-text";
import {
  currentObject,
  type EditedObject,
  isTableLike,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
} from "./records";
import { getKaloObjectName } from "./sdk-types";
import { updateKaloObjectFields } from "./write-back";
import "./field-editor.css";

export interface KaloFieldEditorProperties
  extends ComponentProperties,
    CustomEditorProperties<KaloObjectFieldEditorValues> {
  backend: ShellInterfaceSqlEditor;
  /** The object with what is entered around the editor; nothing while that is not valid. */
  getCurrentDbObject(): KaloDbObject | undefined;
}

const SqlText = onDemand(async () => (await import("../../main/editor/sql-text")).SqlText, {
  part: "The SQL preview",
});

const sdkLanguages = ["TypeScript"];

const itemOf = (row: RowComponent) => row.getData() as KaloFieldTreeItem;

/** Lets the user shape the documents that a REST object gives, or the parameters of a routine. */
export class KaloObjectFieldEditor extends ValueEditCustom<
  KaloObjectFieldEditorValues,
  KaloFieldEditorProperties,
  { sqlPreview: boolean }
> {
  static readonly updateKaloObjectFields = updateKaloObjectFields;
  static readonly buildDataMappingViewSql = buildDataMappingViewSql;

  override state = { sqlPreview: false };

  private readonly hostRef = createRef<HTMLDivElement>();
  private grid: TreeGrid | null = null;
  private readonly model: FieldModel;
  private nextFrame = 0;
  private isGone = false;

  constructor(props: KaloFieldEditorProperties) {
    super(props);
    if (!props.values) {
      throw new Error(
        "The value of the KaloRestObjectFieldEditor custom control needs to be initialized.",
      );
    }
    this.model = FieldModel.of(props.values, props.backend.kalo);
    this.model.listeners = {
      changed: this.reportChange,
      failed: (error) => {
        if (!this.isGone) void ui.showErrorMessage(`Backend Error: ${errorText(error)}`);
      },
    };
  }

  override componentDidMount(): void {
    void this.model.start();
  }

  override componentWillUnmount(): void {
    this.isGone = true;
    cancelAnimationFrame(this.nextFrame);
    super.componentWillUnmount();
  }

  override render(): ReactNode {
    const { values } = this.model;
    return (
      <div ref={this.hostRef} className="kaloFieldEditor" onKeyDown={this.handleKey}>
        {this.renderSettings()}
        {this.state.sqlPreview ? (
          <SqlText text={this.copySqlText()} />
        ) : (
          <TreeGrid
            ref={this.connectGrid}
            columns={this.columns}
            tableData={values.currentTreeItems}
            isRowExpanded={(row) => itemOf(row).expanded}
            onRowExpanded={(row) => {
              const item = itemOf(row);
              if (!item.expanded) this.perform(() => this.model.expand(item));
            }}
            onRowCollapsed={(row) => this.model.collapse(itemOf(row))}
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

  private renderSettings(): ReactNode {
    const { values } = this.model;
    const { dbObject, kaloObjects } = values;
    const object = currentObject(values);
    const isProcedure = dbObject.objectType === "PROCEDURE";
    return (
      <div className="kaloSettings">
        <Label caption="DB Object:" />
        <Input id="dbObject" value={dbObject.name} onChange={this.dbObjectNameChanged} />
        {!isTableLike(dbObject) && (
          <Dropdown
            id="kaloObjectName"
            aria-label="Object"
            selection={object?.id}
            onSelect={(_final, [id]) => {
              const chosen = kaloObjects.find((one) => one.id === id);
              if (chosen && chosen !== object)
                this.perform(() => this.model.setCurrentKaloObject(chosen));
            }}
          >
            {kaloObjects.map((one) => (
              <DropdownItem key={one.id} id={one.id} caption={this.captionOf(one)} />
            ))}
          </Dropdown>
        )}
        {isProcedure && object && object.kind !== "PARAMETERS" && (
          <Button
            imageOnly
            aria-label="Remove result set"
            data-tooltip="Remove the current result set definition"
            onClick={() => this.perform(() => this.model.removeCurrentKaloObject())}
          >
            <Icon src={IconGlyph.Remove} data-tooltip="inherit" />
          </Button>
        )}
        {isProcedure && (
          <Button
            data-tooltip="Add a result set definition returned by this stored procedure"
            onClick={() => this.perform(() => this.model.addKaloObject())}
          >
            <Icon src={IconGlyph.Add} data-tooltip="inherit" />
            Add Result
          </Button>
        )}
        <span className="expander" />
        <Dropdown
          id="sdkLanguage"
          aria-label="SDK language"
          placeholder="SDK Language"
          optional
          selection={values.showSdkOptions}
          onSelect={(_final, [language]) => {
            values.showSdkOptions = language || undefined;
            this.reportChange();
          }}
        >
          {sdkLanguages.map((language) => (
            <DropdownItem key={language} id={language} caption={language} />
          ))}
        </Dropdown>
        {dbObject.objectType !== "SCRIPT" && (
          <>
            <CopyButton id="kaloCopySql" aria-label="Copy SQL" value={this.copySqlText} />
            <Button
              id="kaloSqlPreview"
              toggled={this.state.sqlPreview}
              data-tooltip="Toggle KALO SQL Preview"
              onClick={() => this.setState(({ sqlPreview }) => ({ sqlPreview: !sqlPreview }))}
            >
              <Icon src={IconGlyph.Search} width={11} height={11} data-tooltip="inherit" />
              SQL Preview
            </Button>
          </>
        )}
      </div>
    );
  }

  private captionOf(object: EditedObject): string {
    const { showSdkOptions } = this.model.values;
    if (showSdkOptions) return getKaloObjectName(object, showSdkOptions);
    return object.kind === "PARAMETERS" ? "Parameters" : `Result ${object.position}`;
  }

  private readonly copySqlText = (): string => {
    const { values } = this.model;
    updateKaloObjectFields(values);
    const dbObject = this.props.getCurrentDbObject();
    if (!dbObject) return "";
    values.dbObject = dbObject;
    return buildDataMappingViewSql(values) ?? "";
  };

  private readonly dbObjectNameChanged = (event: unknown): void => {
    const { value } = (event as { target: HTMLInputElement }).target;
    this.model.values.dbObject.name = value;
    this.forceUpdate();
  };

  private async perform(action: () => unknown): Promise<void> {
    try {
      await action();
      this.reportChange();
    } catch (error) {
      void ui.showErrorMessage(`An error occurred during execution: ${errorText(error)}`);
    }
  }

  private readonly actions: FieldActions = {
    click: (item, action, operation) =>
      void this.perform(() => performIconClick(this.model, item, action, operation)),
    toggle: (item) => void this.perform(() => this.model.toggleEnabled(item)),
    reduce: (item, name) => void this.perform(() => this.model.reduce(item, name)),
    addField: (closing) =>
      void this.perform(async () => {
        const { id } = this.model.addNewField(closing);
        this.showRows();
        // Its name comes up for editing at once.
        await (await this.grid?.table)?.getRow(id)?.reformat();
        const row = this.grid?.getRow(id);
        row?.getCell("relational").edit(true);
      }),
  };

  private readonly reportChange = (): void => {
    if (this.isGone) return;
    this.props.onDataChange?.(this.model.values);
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(this.showRows);
  };

  private readonly connectGrid = (grid: TreeGrid | null): void => {
    this.grid = grid;
    if (grid) void keepCellFocus(grid);
  };

  private readonly showRows = (): void => {
    const { grid, hostRef } = this;
    if (!grid) return;
    // New rows would take the pressed control away, and its click with it.
    if (hostRef.current?.querySelector(".treeGrid:active")) {
      this.nextFrame = requestAnimationFrame(this.showRows);
      return;
    }
    void grid.setData([...this.model.values.currentTreeItems], SetDataAction.Replace);
  };

  private column(field: EditedCell, title: string): ColumnDefinition {
    const draw = field === "json" ? jsonCell : relationalCell;
    return {
      title,
      field,
      widthGrow: field === "json" ? 2 : 3,
      resizable: field === "json",
      hozAlign: "left",
      formatter: (cell) => draw(this.model, itemOf(cell.getRow()), this.actions),
      editor: this.editText(field),
      editable: (cell: CellComponent) =>
        textOfCell(this.model.values, itemOf(cell.getRow()), field) !== undefined,
      cellEdited: (cell) => {
        editCell(this.model.values, itemOf(cell.getRow()), field, String(cell.getValue()));
        this.reportChange();
      },
      // So that a click waits for a second one before it opens or closes the row.
      cellDblClick: () => {},
    };
  }

  private editText(field: EditedCell): ColumnDefinition["editor"] {
    return (cell, onRendered, accept, cancel) => {
      const input = document.createElement("input");
      input.value = textOfCell(this.model.values, itemOf(cell.getRow()), field) ?? "";
      input.ariaLabel = field === "json" ? "Field name" : "Column";
      input.addEventListener("keydown", (event) => {
        // Both would also mean the dialog.
        if (event.key !== KeyboardKeys.Enter && event.key !== KeyboardKeys.Escape) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.key === KeyboardKeys.Enter) accept(input.value);
        else cancel(undefined);
      });
      input.addEventListener("blur", () => accept(input.value));
      onRendered(() => {
        input.focus();
        const colon = input.value.indexOf(":");
        if (/^new_?field/i.test(input.value)) input.select();
        else if (colon >= 0) input.setSelectionRange(colon, colon);
      });
      return input;
    };
  }

  private readonly columns = [this.column("json", "JSON"), this.column("relational", "Relational")];

  /** Up and down through the rows, sideways to open and close, F2 to edit. */
  private readonly handleKey = (event: KeyboardEvent): void => {
    const { target } = event;
    const id = (target as Element).closest<HTMLElement>("[data-row]")?.dataset.row;
    const row = id === undefined ? undefined : this.grid?.getRow(id);
    if (!row || (target as Element).matches("input, select")) return;
    if (event.key === "F2") row.getCell("json").edit();
    else if (event.key === KeyboardKeys.ArrowRight) row.treeExpand();
    else if (event.key === KeyboardKeys.ArrowLeft) row.treeCollapse();
    else if (!moveCellFocus(event.nativeEvent)) return;
    event.preventDefault();
  };
}

function markRow(row: RowComponent): void {
  const { expanded, field, firstItem, id, lastItem, type } = itemOf(row);
  const element = row.getElement();
  element.dataset.row = id;
  for (const name of [...element.classList]) {
    if (name.startsWith("kalo")) element.classList.remove(name);
  }
  const isReference = type === KaloFieldTreeItemType.Field && field.objectReference;
  const classes = classNames(
    isReference && "kaloReference",
    expanded && "kaloExpanded",
    firstItem && "kaloFirst",
    lastItem && "kaloLast",
  );
  if (classes) element.classList.add(...classes.split(" "));
}
