import { Component, createRef, type ReactNode } from "react";
import { matrixToEntries, SelectionType } from "../base";
import { Container } from "./container";
import { ParamDialog, type ParamDialogState } from "./dialogs/param-dialog";
import { IconButton } from "./icon-button";
import { IconGlyph } from "./icon-glyph";
import { Orientation } from "./layout";
import { type ColumnDefinition, type RowComponent, TreeGrid } from "./tree-grid/tree-grid";

type Matrix = Record<string, string>;

interface MatrixEditorProperties {
  "aria-label"?: string;
  value: Matrix;
  /** Gets a new record, and the names that were added, edited or removed. */
  onChange(value: Matrix, names: string[]): void;
}

/** Edits a record of names and values as a table. */
export class MatrixEditor extends Component<MatrixEditorProperties> {
  private readonly dialogRef = createRef<ParamDialog>();

  /** The names of the selected rows, in the order of selection. */
  private readonly selection = new Set<string>();

  private readonly columns = (["Option", "Value"] as const).map(
    (title): ColumnDefinition => ({
      title,
      field: title === "Option" ? "key" : "value",
      resizable: true,
      cellDblClick: (_event, cell) => this.edit(cell.getRow()),
    }),
  );

  override componentDidUpdate(): void {
    // The grid has loaded its rows anew, none of which is selected.
    this.selection.clear();
  }

  override render(): ReactNode {
    const { value } = this.props;

    return (
      <Container className="matrixContainer" fixedScrollbars={false}>
        <ParamDialog
          ref={this.dialogRef}
          id="paramDialog"
          caption="Add New Parameter"
          onClose={this.handleDialogClose}
        />
        <TreeGrid
          id="valueGrid"
          aria-label={this.props["aria-label"]}
          height="12em"
          columns={this.columns}
          tableData={matrixToEntries(value)}
          selectedRows={[]}
          options={{
            index: "key",
            selectionType: SelectionType.Multi,
            horizontalGridLines: false,
            verticalGridLines: true,
            layout: "fitColumns",
          }}
          onRowSelected={this.handleRowSelected}
          onRowDeselected={this.handleRowDeselected}
        />
        <Container id="matrixActions" orientation={Orientation.TopDown} fixedScrollbars={false}>
          <IconButton
            id="buttonAddEntry"
            icon={IconGlyph.Add}
            tooltip="Add new property entry"
            onClick={this.handleAdd}
          />
          <IconButton
            id="buttonRemoveEntry"
            icon={IconGlyph.Remove}
            tooltip="Remove selected entries"
            disabled={Object.keys(value).length === 0}
            onClick={this.handleRemove}
          />
        </Container>
      </Container>
    );
  }

  private handleRowSelected = (row: RowComponent): void => {
    this.selection.add(row.getData().key);
  };

  private handleRowDeselected = (row: RowComponent): void => {
    this.selection.delete(row.getData().key);
  };

  private handleAdd = (): void => this.dialogRef.current?.show();

  private edit(row: RowComponent): void {
    const { key, value } = row.getData();
    this.dialogRef.current?.show(key, value);
  }

  private handleRemove = (): void => {
    const names = [...this.selection];
    if (names.length === 0) return;

    const value = { ...this.props.value };
    for (const name of names) {
      delete value[name];
    }
    this.props.onChange(value, names);
  };

  private handleDialogClose = (cancelled: boolean, state: ParamDialogState): void => {
    if (!cancelled) {
      this.props.onChange(changeEntry(this.props.value, state), [state.name]);
    }
  };
}

/** A renamed entry loses its old name. */
function changeEntry(
  matrix: Matrix,
  { initialValues, name, value }: Pick<ParamDialogState, "name" | "value" | "initialValues">,
): Matrix {
  const result = { ...matrix };
  if (initialValues.name && initialValues.name !== name) {
    delete result[initialValues.name];
  }
  result[name] = value;
  return result;
}
