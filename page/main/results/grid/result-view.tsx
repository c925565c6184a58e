import {
  Component,
  createRef,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
} from "react";
import { Settings } from "../../../app";
import {
  DialogType,
  defaultCellValue,
  errorText,
  isDefaultCellValue,
  Lifetime,
  pluralize,
  SelectionType,
  SetDataAction,
  ui,
} from "../../../base";
import {
  Assets,
  type CellComponent,
  type ColumnComponent,
  type ColumnDefinition,
  type ColumnInfo,
  cellIcon,
  IconButton,
  IconGlyph,
  type RowComponent,
  type RowRecord,
  TreeGrid,
} from "../../../controls";
import { type ColumnKind, kindOf, kindOfValue } from "../../../controls/column-kinds";
import { mayEdit } from "../edit-questions";
import type { RowChange } from "../editing-info";
import { FieldEditor } from "../field-editor/field-editor";
import type { ResultSet } from "../result-set";
import { canChange, type MenuTarget } from "./cell-commands";
import { CellEditor } from "./cell-editor";
import { CellMenu } from "./cell-menu";
import { type CopyFormat, copiedRows, copiedText, isLongText, shownText } from "./cell-texts";
import { columnLayout, fieldsWithLongTexts, hasWholeValues, longestValues } from "./columns";
import {
  areEqualValues,
  bytesOfValue,
  editedText,
  readTyped,
  typedDate,
  typedKind,
  valueOfBytes,
} from "./typed-values";
import { valueControl } from "./value-editors";
import { compareValues } from "./value-order";
import "./result-view.css";

export interface ResultViewProperties {
  resultSet: ResultSet;
}

const momentKinds: ColumnKind[] = ["date", "dateTime", "time"];

const pictures: Partial<Record<ColumnKind, string>> = {
  blob: Assets.data.blobIcon,
  vector: Assets.data.vectorIcon,
  geometry: Assets.data.geometryIcon,
};

const fieldNames: Partial<Record<ColumnKind, string>> = {
  blob: "Blob",
  geometry: "Geometry",
  json: "JSON",
};

/** The rows of a result in a grid, where they can be edited. The result set keeps the changes. */
export class ResultView extends Component<ResultViewProperties> {
  private readonly lifetime = new Lifetime();
  private readonly gridRef = createRef<TreeGrid>();
  private readonly menuRef = createRef<CellMenu>();
  private readonly fieldEditorRef = createRef<FieldEditor>();
  private readonly wideColumnWidth = Settings.get("editor.wideColumnsWidth", 800);

  private readonly layout = this.set.layout;
  private knownColumns?: readonly ColumnInfo[];
  private ownInfos = new Map<string, ColumnInfo>();
  private readonly editor = new CellEditor({
    renderControl: (view) => valueControl(this.kindOfValue(view.cell), view),
    textOf: (cell) => {
      // Where the column has no default, the row holds a value that nobody gave, and that is not stored.
      const isMissing = this.isDefault(cell) && (this.infoOf(cell).default ?? null) === null;
      return isMissing ? "" : editedText(cell.getValue(), this.kindOfValue(cell));
    },
    read: (text, cell) => {
      const info = this.infoOf(cell);
      const shown = cell.getValue();
      const isDate = text !== shown && /date|timestamp/i.test(info.declaredType ?? "");
      const values = () => this.set.rows.map((row) => row[info.field]);
      const typed = isDate ? typedDate(text, values()) : text;
      const value = readTyped(typed, typedKind(info, shown), shown);
      // 30 in place of 40 is the former 30.00 again.
      const former = this.set.edited.changeOf(cell.getData() as RowRecord)?.row[info.title];
      return areEqualValues(value, former, info) ? former : value;
    },
    isSame: (value, cell, isConfirmed) =>
      this.isDefault(cell)
        ? !isConfirmed && (value === null || value === "")
        : areEqualValues(value, cell.getValue(), this.infoOf(cell)),
    canEdit: (cell) => mayEdit(this.set) && this.canEdit(cell),
    goTo: (cell) => this.gridRef.current!.goTo(cell),
    goBelow: (cell) => this.gridRef.current!.goBelow(cell),
    onStart: () => this.set.editing || this.set.edit(),
    onEnd: ({ accepted, cell, hasKeys, previous }) => {
      if (accepted) {
        const row = cell.getData() as RowRecord;
        this.recordEdit(row, this.infoOf(cell), accepted.value, previous);
        // The press that ends an edit would meet another cell in wider columns: for texts that waits until the next one.
        this.widenFor(this.set.edited.touched, hasKeys);
      } else this.leaveEmptyEditMode();
    },
  });
  private readonly columns = this.set.columns.map(
    (info): ColumnDefinition => ({
      ...columnLayout(info),
      width: this.set.columnWidths.get(info.field)?.width,
      sorter: (a, b) => compareValues(a, b, kindOf(info)),
      headerSortTristate: true,
      headerTooltip: ((_event: MouseEvent, column: ColumnComponent) =>
        this.headerTooltip(column)) as never,
      formatter: (cell) => this.formatCell(cell),
      editable: (cell) => this.canEdit(cell),
      editor: this.editor.open,
      cellEditCancelled: this.editor.handleCancelled,
      cellDblClick: (_event, cell) => {
        if (!mayEdit(this.set)) return;
        const isLong = this.canChange(cell) && isLongText(cell.getValue());
        if (isLong) this.menuTarget(cell).openEditor();
      },
    }),
  );

  private readonly options = {
    ...gridOptions,
    rowKey: (row: RowRecord) => (this.set.updatable ? this.set.edited.idOf(row) : undefined),
    places: () => {
      if (this.set.edited.places?.sorting !== this.sortingText) this.set.edited.places = undefined;
      return this.set.edited.places?.byKey;
    },
    copiedText: (cell: CellComponent) => {
      const value = cell.getValue();
      return value === null ? "" : copiedText(value, this.kindOfValue(cell), false);
    },
  };

  /** The rows that the grid has drawn so far, by what they show, and with which changes. */
  private drawnRows = new WeakMap<RowRecord, RowComponent>();
  private readonly drawnChanges = new WeakMap<RowRecord, RowChange | undefined>();
  private shownPage?: number;
  /** Of the longest figure so far that a column has been widened for, by field. */
  private readonly measuredLengths = new Map(
    Array.from(this.set.columnWidths, ([field, { longest }]) => [field, longest]),
  );

  override componentDidMount(): void {
    const { set } = this;
    set.endCellEdit = (isAccepted) => this.editor.end(isAccepted);
    set.cellEditOver = () => (this.editor.isOpen ? this.editor.rest() : undefined);
    set.enterCells = () => this.gridRef.current?.enter();
    set.keepPlaces = this.keepPlaces;
    this.lifetime.own(set.attach(this.showRows), () => {
      this.editor.end(false);
      set.endCellEdit = undefined;
      set.cellEditOver = undefined;
      set.enterCells = undefined;
      set.keepPlaces = undefined;
    });
  }

  override componentDidUpdate(): void {
    this.refreshMarks();
  }

  override componentWillUnmount(): void {
    this.set.sorting = this.gridRef.current?.sorting ?? [];
    // Other columns can have come under the same fields.
    const columns = this.set.layout === this.layout ? this.gridRef.current?.getColumns() : [];
    for (const column of columns ?? []) {
      // Out of sight it may never have got one.
      const hasWidth = column.getWidth() > 0;
      if (hasWidth && !this.isChosen(column.getField())) this.keepWidth(column, false);
    }
    if (this.set.editing) this.keepPlaces();
    this.lifetime.end();
  }

  override render(): ReactNode {
    return (
      <div
        className="resultView"
        onFocusCapture={this.handleFocus}
        onKeyDownCapture={this.handleKey}
        onClickCapture={this.handlePress}
        onContextMenuCapture={this.handlePress}
        onDoubleClickCapture={this.handlePress}
      >
        <TreeGrid
          aria-label="Rows"
          ref={this.gridRef}
          className="resultGrid"
          columns={this.columns}
          options={this.options}
          onFormatRow={this.formatRow}
          onCellContext={this.openMenu}
          onColumnResized={this.handleResized}
          onVerticalScroll={this.handleScroll}
        />
        {this.set.updatable && this.isEditingOn && (
          <IconButton
            id="addRowButton"
            icon={IconGlyph.Add}
            tooltip="Add New Row"
            className="addRow"
            onClick={this.addRow}
            onKeyDown={this.typeIntoNewRow}
          />
        )}
        <CellMenu ref={this.menuRef} />
        <FieldEditor ref={this.fieldEditorRef} />
      </div>
    );
  }

  /** Begins with the cell that has the focus, or else with the first one in view. */
  editSelectedOrFirstCell(): void {
    const cells = this.gridRef.current?.getRows("visible")[0]?.getCells() ?? [];
    const cell = this.focusedCell ?? cells.find((each) => this.canEdit(each));
    if (cell && this.canEdit(cell)) cell.edit();
  }

  private get set(): ResultSet {
    return this.props.resultSet;
  }

  private get isEditingOn(): boolean {
    return this.set.editing !== undefined || Settings.get("editor.editOnDoubleClick", true);
  }

  /** The rows of other pages take no part, so the first one need not be the least of all. */
  private headerTooltip(column: ColumnComponent): string {
    const note = this.hasOtherPages ? "Sorts the rows of this page" : "";
    return [TreeGrid.headerOverflowTooltip(column), note].filter(Boolean).join(": ");
  }

  private get hasOtherPages(): boolean {
    return this.set.currentPage > 0 || this.set.hasMoreRows;
  }

  private get focusedCell(): CellComponent | undefined {
    const element = document.activeElement;
    const row = element?.closest<HTMLElement>(".resultGrid .tabulator-row");
    const cells = (row && this.gridRef.current?.getRow(row)?.getCells()) ?? [];
    return cells.find((cell) => cell.getElement() === element);
  }

  /** By field, as of the last answer: every page brings columns of its own. Other ones get another grid. */
  private get infos(): ReadonlyMap<string, ColumnInfo> {
    const { columns } = this.set;
    if (columns !== this.knownColumns && this.set.layout === this.layout) {
      this.ownInfos = new Map(columns.map((column) => [column.field, column]));
      this.knownColumns = columns;
    }
    return this.ownInfos;
  }

  private infoOf(cell: CellComponent): ColumnInfo {
    return this.infos.get(cell.getField())!;
  }

  private kindOfValue(cell: CellComponent): ColumnKind {
    return kindOfValue(this.infoOf(cell), cell.getValue());
  }

  /** A field in the cell is for what can be read there. */
  private canEdit(cell: CellComponent): boolean {
    return this.canChange(cell) && !isLongText(cell.getValue());
  }

  private canChange(cell: CellComponent): boolean {
    const info = this.infoOf(cell);
    return (
      this.set.updatable &&
      !this.set.isGoing &&
      this.isEditingOn &&
      !this.set.edited.changeOf(cell.getData() as RowRecord)?.deleted &&
      !this.set.readOnlyTitles.includes(info.title) &&
      this.kindOfValue(cell) !== "blob"
    );
  }

  private isDefault(cell: CellComponent): boolean {
    return isDefaultCellValue(this.changedValue(cell.getData() as RowRecord, cell.getField()));
  }

  private changedValue(row: RowRecord, field: string): unknown {
    return this.set.edited.changeOf(row)?.changes.get(this.infos.get(field)!.title);
  }

  private readonly showRows = async (rows: RowRecord[], replace: boolean): Promise<void> => {
    const { currentPage, editing, layout, topRowIndex } = this.set;
    if (layout !== this.layout) return;
    // Rows that are read again stay where they are.
    const isOther = this.shownPage !== currentPage && this.set.rows.length > 0;
    const isNew = this.shownPage === undefined;
    if (isOther) this.shownPage = currentPage;
    if (replace) this.drawnRows = new WeakMap();
    const grid = this.gridRef.current!;
    if (isNew && this.set.sorting.length > 0) await grid.sortBy(this.set.sorting);
    await grid.setData(rows, replace ? SetDataAction.Replace : SetDataAction.Add);
    this.widenFor(rows);
    if (!isOther) return;
    const longFields = fieldsWithLongTexts(this.set.columns, rows);
    for (const column of grid.getColumns() ?? []) {
      const field = column.getField();
      if (longFields.includes(field) && !this.isChosen(field))
        column.setWidth(this.wideColumnWidth);
    }
    const selected = rows.find((row) => this.set.edited.idOf(row) === editing?.selectedRow);
    const place = selected && this.placeOf(selected);
    if (place) grid.selectRows([place]);
    const top = place ?? topRowIndex;
    // A grid that has just been filled begins there; scrolling would draw it twice.
    if (top > 1 || !isNew) await grid.scrollToRow(top);
    // Whoever came by a press on a statement goes on with its row. The press left the focus around the grid.
    const element = selected && this.drawnRows.get(selected)?.getElement();
    if (element && document.activeElement?.contains(element)) this.focusRow(selected);
  };

  /** At its first change, else at its first cell. The number of a new row comes by itself. */
  private focusRow(data: RowRecord): void {
    const cells = this.drawnRows.get(data)?.getCells() ?? [];
    const changes = this.set.edited.changeOf(data)?.changes;
    const isChanged = ({ autoIncrement, title }: ColumnInfo) =>
      changes?.has(title) && !(autoIncrement && isDefaultCellValue(changes.get(title)));
    const cell = cells.find((each) => isChanged(this.infoOf(each))) ?? cells[0];
    if (cell) this.gridRef.current?.goTo(cell);
  }

  /** Where sorting has put a row, from 1. */
  private placeOf(data: RowRecord): number | undefined {
    const rows = this.gridRef.current?.getRows("active") ?? [];
    return rows.findIndex((row) => row.getData() === data) + 1 || undefined;
  }

  /** The grid fits its columns to the rows that come first; others may hold longer values. */
  private widenFor(rows: readonly RowRecord[], ofTexts = true): void {
    const drawn = this.gridRef.current?.getColumns() ?? [];
    // Out of sight it waits for all of them.
    if (drawn.length === 0 || drawn.some((column) => !column.getWidth())) return;
    const columns = this.set.columns.filter((column) => {
      return hasWholeValues(column) || (ofTexts && !this.isChosen(column.field));
    });
    const longest = longestValues(columns, rows);
    for (const [field, text] of longest) {
      if (text.length <= (this.measuredLengths.get(field) ?? 0)) longest.delete(field);
      else this.measuredLengths.set(field, text.length);
    }
    if (longest.size === 0) return;
    const { fontFamily, fontSize } = getComputedStyle(drawn[0].getElement());
    const ruler = document.createElement("canvas").getContext("2d")!;
    ruler.font = `${fontSize} ${fontFamily}`;
    const wider = drawn.flatMap((column) => {
      const { width } = ruler.measureText(longest.get(column.getField()) ?? "");
      const wanted = Math.min(Math.floor(width) + cellPadding, widestValues);
      return wanted > column.getWidth() ? [[column, wanted] as const] : [];
    });
    if (wider.length === 0) return;
    // Each width alone would lay out all columns anew.
    this.gridRef.current?.beginUpdate();
    for (const [column, width] of wider) column.setWidth(width);
    this.gridRef.current?.endUpdate();
  }

  private isChosen(field: string): boolean {
    return this.set.columnWidths.get(field)?.isChosen ?? false;
  }

  private keepWidth(column: ColumnComponent, isChosen: boolean): void {
    const field = column.getField();
    const longest = this.measuredLengths.get(field) ?? 0;
    this.set.columnWidths.set(field, { width: column.getWidth(), longest, isChosen });
  }

  private recordEdit(row: RowRecord, { title }: ColumnInfo, value: unknown, former: unknown): void {
    this.set.editField(row, title, value, former);
    this.leaveEmptyEditMode();
  }

  private leaveEmptyEditMode(): void {
    if (this.set.editing?.rowChanges.size !== 0) return;
    this.set.editing = undefined;
    this.set.changed();
  }

  private readonly addRow = async (): Promise<void> => {
    // A text that was refused has the next keys.
    if (!this.editor.end(true) || !mayEdit(this.set)) return;
    this.keepPlaces();
    const row = this.set.addRow();
    await this.gridRef.current?.addRow(row);
    if (this.set.rows.length === 1) this.makeRoomForTexts();
    await this.gridRef.current?.scrollToBottom();
    // What is typed next is meant for the new row.
    this.focusRow(row);
  };

  /** Tab leads to the button from the end of a new row. By the time the letter comes, the next one has the keys. */
  private readonly typeIntoNewRow = ({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): void => {
    if (/^\S$/u.test(key) && !altKey && !ctrlKey && !metaKey) void this.addRow();
  };

  /** Until the user sorts them: the next keys are meant for the row that is seen next. */
  private readonly keepPlaces = (): void => {
    const shown = this.gridRef.current?.getRows("active") ?? [];
    const keys = shown.map((row) => this.options.rowKey(row.getData() as RowRecord));
    const byKey = new Map(keys.map((key, place) => [key, place]));
    this.set.edited.places = { sorting: this.sortingText, byKey };
  };

  private get sortingText(): string {
    return JSON.stringify(this.gridRef.current?.sorting);
  }

  /** Columns without a value are as narrow as their titles. */
  private makeRoomForTexts(): void {
    for (const column of this.gridRef.current?.getColumns() ?? []) {
      const info = this.infos.get(column.getField());
      const isChosen = this.isChosen(column.getField());
      if (info && kindOf(info) === "text" && !isChosen && column.getWidth() < roomForText)
        column.setWidth(roomForText);
    }
  }

  /** Draws what has changed since, and leaves all other rows alone. */
  private refreshMarks(): void {
    for (const data of this.set.edited.touched) {
      const row = this.drawnRows.get(data);
      const former = this.drawnChanges.get(data);
      if (!row || former === this.set.edited.changeOf(data)) continue;
      // It is about to go.
      if (former?.deleted && !this.set.rows.includes(data)) continue;
      this.formatRow(row);
      for (const cell of row.getCells()) {
        const isEdited = cell.getElement().querySelector(".cellEditorHost");
        if (!isEdited) cell.getElement().replaceChildren(this.formatCell(cell));
      }
    }
  }

  private readonly formatRow = (row: RowComponent): void => {
    const data = row.getData() as RowRecord;
    this.drawnRows.set(data, row);
    const change = this.set.edited.changeOf(data);
    this.drawnChanges.set(data, change);
    const { added = false, deleted = false } = change ?? {};
    row.getElement().classList.toggle("added", added);
    row.getElement().classList.toggle("deleted", deleted && !added);
  };

  private formatCell(cell: CellComponent): HTMLElement | string {
    const data = cell.getData() as RowRecord;
    const change = this.set.edited.changeOf(data);
    const element = cell.getElement();
    const isChanged = change?.changes.has(this.infoOf(cell).title) ?? false;
    element.classList.toggle("changed", isChanged && !change?.added);

    const value = cell.getValue();
    const kind = this.kindOfValue(cell);
    delete element.dataset.tooltip;
    const [picture, name] = this.isDefault(cell)
      ? [Assets.data.defaultValueIcon, "DEFAULT"]
      : value === null || value === undefined
        ? [Assets.data.nullIcon, "NULL"]
        : [pictures[kind], kind];
    // On the cell: where texts can be typed, screen readers pass over pictures.
    element.ariaLabel = picture ? name : null;
    if (picture) return cellIcon(picture, { width: 30, height: 11 });
    const text = shownText(value, kind);
    // JSON, markup and paths are read from the left, whatever their first letter is.
    element.classList.toggle("code", /^\s*[[{</\\]/.test(text));
    // A date stands there in the user's own form, and without its time.
    const isOwnForm = momentKinds.includes(kind) && text !== value;
    element.dataset.tooltip = isOwnForm ? String(value) : "expand";
    if (kind === "json") element.dataset.tooltipLang = "json";
    return text;
  }

  private readonly handleResized = (column: ColumnComponent): void => this.keepWidth(column, true);

  private readonly handleScroll = (position: number): void => {
    this.set.topRowIndex = position;
    this.menuRef.current?.close();
  };

  private readonly handleFocus = (): void => {
    const { focusedCell: cell } = this;
    if (cell && this.set.updatable) this.editor.takeTexts(cell);
  };

  /** Who types on while the statements lie over the rows is to see where. */
  private readonly handleKey = ({ key }: KeyboardEvent): void => {
    if (this.set.editing?.previewActive && !/^(Alt|Control|Meta|Shift)/.test(key))
      this.set.edit((editing) => ({ ...editing, previewActive: false }));
  };

  /** Until a refused text is corrected or given up, no other row is marked, and the next keys lead on from its cell. */
  private readonly handlePress = (event: SyntheticEvent): void => {
    if (!this.editor.isRefusedBeside(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
  };

  private readonly openMenu = (event: Event, cell: CellComponent): void => {
    event.preventDefault();
    if (!this.editor.end(true)) return;
    // The commands are for what is selected, so that must be what was pressed.
    const row = cell.getRow();
    if (!row.isSelected()) {
      this.gridRef.current?.deselectRow();
      row.select();
    }
    this.menuRef.current?.open(event as MouseEvent, this.menuTarget(cell));
  };

  private menuTarget(cell: CellComponent): MenuTarget {
    const column = this.infoOf(cell);
    const data = cell.getData() as RowRecord;
    // In the order that the user sees, which sorting may have changed.
    const shown = this.gridRef.current?.getRows("active") ?? [];
    const selected = shown.filter((row) => row.isSelected());
    const rows = selected.length > 0 ? selected.map((row) => row.getData() as RowRecord) : [data];
    const valueIn = (row: RowRecord, field: string) =>
      isDefaultCellValue(this.changedValue(row, field)) ? defaultCellValue : row[field];
    const target: MenuTarget = {
      column,
      // What DEFAULT stands for is not there yet.
      value: this.isDefault(cell) ? null : cell.getValue(),
      isEditable: this.set.updatable && !this.set.isCommitting && !this.set.isGoing,
      isReadOnly: this.set.readOnlyTitles.includes(column.title),
      isDeleted: this.set.edited.changeOf(data)?.deleted ?? false,
      selectedRowCount: selected.length,
      copied: (isQuoted) => {
        const value = valueIn(data, column.field);
        return copiedText(value, kindOfValue(column, value), isQuoted);
      },
      copiedRows: (format: CopyFormat, ofAll = false) => {
        const { columns } = this.set;
        const all = () => shown.map((row) => row.getData() as RowRecord);
        const copied = (ofAll ? all() : rows).map((row) =>
          columns.map(({ field }) => valueIn(row, field)),
        );
        if (ofAll && this.hasOtherPages) {
          const text = `Copied the ${pluralize("row", copied.length)} of this page. The result has more.`;
          void ui.showInformationMessage(text);
        }
        return copiedRows(copied, columns, format);
      },
      set: (value) => {
        const former = data[column.field];
        // Others can have come in place of the rows while the menu or a dialog was open.
        const row = this.gridRef.current
          ?.getRows("active")
          ?.find((each) => each.getData() === data);
        if (!isDefaultCellValue(value)) row?.getCell(column.field).setValue(value, true);
        this.recordEdit(data, column, value, former);
      },
      openEditor: () => {
        this.openFieldEditor(target).catch((error) => ui.showErrorMessage(errorText(error)));
      },
      toggleDeleted: () => {
        this.set.toggleDeleted(rows);
        // While others are on their way, news of the result are drawn a little later.
        this.refreshMarks();
      },
    };
    return target;
  }

  private async openFieldEditor(target: MenuTarget): Promise<void> {
    const { column, set, value } = target;
    const kind = kindOfValue(column, value);
    const bytes = bytesOfValue(value, kind);
    const isReadOnly = !canChange(target);
    const parameters = { dataType: column.dataType.type, value: bytes, isReadOnly };
    const title = `Edit ${fieldNames[kind] ?? "String"} Data`;
    const request = { id: "fieldEditor", type: DialogType.Prompt, title, parameters };
    const result = await this.fieldEditorRef.current!.show(request);
    if (typeof result !== "object" || isReadOnly || result.value === bytes) return;
    set(valueOfBytes(result.value!, typedKind(column, value), value));
  }
}

/** In pixels. */
const cellPadding = 18;
const widestValues = 400;
const roomForText = 150;

const gridOptions = {
  renderHorizontal: "virtual",
  rowHeight: 24,
  hasCurrentCell: true,
  nestedFieldSeparator: false,
  horizontalGridLines: true,
  verticalGridLines: true,
  updateDataOnComponentUpdate: false,
  selectionType: SelectionType.Multi,
} as const;
