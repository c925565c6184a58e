import {
  Component,
  createRef,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
} from "react";
import { isDefaultCellValue, Lifetime, SelectionType, SetDataAction } from "../../../base";
import {
  type CellComponent,
  type ColumnComponent,
  type ColumnDefinition,
  type ColumnInfo,
  IconButton,
  IconGlyph,
  type RowRecord,
  TreeGrid,
} from "../../../controls";
import { kindOf } from "../../../controls/column-kinds";
import { mayEdit, tellTyping } from "../edit-questions";
import { FieldEditor } from "../field-editor/field-editor";
import type { ResultSet } from "../result-set";
import type { RowId } from "../row-id";
import type { MenuTarget } from "./cell-commands";
import { CellEditor } from "./cell-editor";
import { CellMenu } from "./cell-menu";
import { copiedText, isLongText } from "./cell-texts";
import { ColumnWidths } from "./column-widths";
import { columnLayout } from "./columns";
import { DrawnRows } from "./drawn-rows";
import { menuTarget } from "./menu-target";
import { ResultCells } from "./result-cells";
import { compareValues } from "./value-order";
import "./result-view.css";

export interface ResultViewProperties {
  resultSet: ResultSet;
}

/** The rows of a result in a grid, where they can be edited. The result set keeps the changes. */
export class ResultView extends Component<ResultViewProperties> {
  private readonly lifetime = new Lifetime();
  private readonly gridRef = createRef<TreeGrid>();
  private readonly menuRef = createRef<CellMenu>();
  private readonly fieldEditorRef = createRef<FieldEditor>();

  private readonly layout = this.set.layout;
  private readonly cells = new ResultCells(this.set);
  private readonly drawn = new DrawnRows(this.set, this.cells);
  private readonly widths = new ColumnWidths(this.set, () => this.gridRef.current);
  private readonly editor = new CellEditor(this.cells, {
    goTo: (cell) => this.gridRef.current!.goTo(cell),
    goBelow: (cell) => this.gridRef.current!.goBelow(cell),
    onStart: () => this.set.editing || this.set.edit(),
    onEnd: ({ accepted, cell, hasKeys, previous }) => {
      if (!accepted) return this.set.leaveEmptyEditMode();
      const { title } = this.cells.infoOf(cell.getField());
      this.set.editField(cell.getData() as RowRecord, title, accepted.value, previous);
      // The press that ends an edit would meet another cell in wider columns: for texts that waits until the next one.
      this.widths.widenFor(this.set.edited.touched, hasKeys);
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
      formatter: this.drawn.formatCell,
      editable: (cell) => this.cells.hasField(cell),
      editor: this.editor.open,
      cellEditCancelled: this.editor.handleCancelled,
      cellDblClick: (_event, cell) => {
        const isLong = this.cells.canChange(cell) && isLongText(cell.getValue());
        if (isLong) this.menuTarget(cell).openEditor();
        else if (this.isForTexts) this.cells.canType(cell);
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
      return value === null ? "" : copiedText(value, this.cells.kindOf(cell), false);
    },
    // The row of the cell is gone, for one.
    onLetterLost: () => this.set.updatable && tellTyping(nowhere),
  };

  private shownPage?: number;

  override componentDidMount(): void {
    const { editor, keepPlaces, set } = this;
    set.grid = {
      endCellEdit: (isAccepted) => editor.end(isAccepted),
      cellEditOver: () => (editor.isOpen ? editor.rest() : undefined),
      enterCells: () => this.gridRef.current?.enter(),
      keepPlaces,
    };
    this.lifetime.own(set.attach(this.showRows), () => {
      editor.end(false);
      set.grid = undefined;
    });
  }

  override componentDidUpdate(): void {
    this.drawn.refresh();
  }

  override componentWillUnmount(): void {
    this.set.sorting = this.gridRef.current?.sorting ?? [];
    // Other columns can have come under the same fields.
    if (this.set.layout === this.layout) this.widths.keepAll();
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
          onFormatRow={this.drawn.formatRow}
          onCellContext={this.openMenu}
          onColumnResized={this.widths.choose}
          onVerticalScroll={this.handleScroll}
        />
        {this.set.updatable && this.cells.isEditingOn && (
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
    const cell = this.focusedCell ?? cells.find((each) => this.cells.hasField(each));
    if (cell && this.cells.hasField(cell)) cell.edit();
  }

  /** Leads to the first change of a row, else to its first cell. The number of a new row comes by itself. */
  enterRow(id: RowId): void {
    const { columns, edited } = this.set;
    const rows = this.gridRef.current?.getRows("active") ?? [];
    const row = rows.find((each) => edited.idOf(each.getData() as RowRecord) === id);
    if (!row) return;
    const changes = edited.changeOf(row.getData() as RowRecord)?.changes;
    const isChanged = ({ autoIncrement, title }: ColumnInfo) =>
      changes?.has(title) && !(autoIncrement && isDefaultCellValue(changes.get(title)));
    const { field } = columns.find(isChanged) ?? columns[0];
    this.gridRef.current?.goTo(row.getCell(field));
  }

  private get set(): ResultSet {
    return this.props.resultSet;
  }

  /** The rows of other pages take no part, so the first one need not be the least of all. */
  private headerTooltip(column: ColumnComponent): string {
    const note = this.set.hasOtherPages ? "Sorts the rows of this page" : "";
    return [TreeGrid.headerOverflowTooltip(column), note].filter(Boolean).join(": ");
  }

  private get focusedCell(): CellComponent | undefined {
    const element = document.activeElement;
    const row = element?.closest<HTMLElement>(".resultGrid .tabulator-row");
    const cells = (row && this.gridRef.current?.getRow(row)?.getCells()) ?? [];
    return cells.find((cell) => cell.getElement() === element);
  }

  private readonly showRows = async (rows: RowRecord[], replace: boolean): Promise<void> => {
    const { currentPage, layout, topRowIndex } = this.set;
    if (layout !== this.layout) return;
    // Rows that are read again stay where they are.
    const isOther = this.shownPage !== currentPage && this.set.rows.length > 0;
    const isNew = this.shownPage === undefined;
    if (isOther) this.shownPage = currentPage;
    if (replace) this.drawn.forget();
    const grid = this.gridRef.current!;
    if (isNew && this.set.sorting.length > 0) await grid.sortBy(this.set.sorting);
    await grid.setData(rows, replace ? SetDataAction.Replace : SetDataAction.Add);
    this.widths.widenFor(rows);
    if (!isOther) return;
    this.widths.widenForLongTexts(rows);
    // A grid that has just been filled begins there; scrolling would draw it twice.
    if (topRowIndex > 1 || !isNew) await grid.scrollToRow(topRowIndex);
  };

  private readonly addRow = async (): Promise<void> => {
    // A text that was refused has the next keys.
    if (!this.editor.end(true) || !mayEdit(this.set)) return;
    this.keepPlaces();
    const row = this.set.addRow();
    await this.gridRef.current?.addRow(row);
    if (this.set.rows.length === 1) this.widths.widenForTyping();
    await this.gridRef.current?.scrollToBottom();
    // What is typed next is meant for the new row.
    this.enterRow(this.set.edited.idOf(row));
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

  private readonly handleScroll = (position: number): void => {
    this.set.topRowIndex = position;
    this.menuRef.current?.close();
  };

  /** Some cells take none, and say so. */
  private get isForTexts(): boolean {
    return this.set.updatable || this.set.isForRefresh;
  }

  private readonly handleFocus = (): void => {
    const { focusedCell: cell } = this;
    if (cell && this.isForTexts) this.editor.takeTexts(cell);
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
    return menuTarget(cell, {
      set: this.set,
      cells: this.cells,
      grid: this.gridRef.current!,
      dialog: this.fieldEditorRef.current!,
      refresh: () => this.drawn.refresh(),
    });
  }
}

const nowhere =
  "Nothing was typed, since no cell is selected: press an arrow key or click one, or add a row.";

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
