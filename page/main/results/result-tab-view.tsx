import { Component, createRef, type ReactNode } from "react";
import { Lifetime, SetDataAction } from "../../base";
import {
  Assets,
  Button,
  type CellComponent,
  Icon,
  Input,
  ResultStatus,
  type RowRecord,
  Tabview,
  TreeGrid,
} from "../../controls";
import type { PresentationInterface } from "../editor/results/presentation-interface";
import { CellEditor } from "./cell-editor";
import { noEdits, recordEdit } from "./editing-info";
import type { ResultSet } from "./result-set";
import "./result.css";

interface ResultTabViewProperties {
  results: PresentationInterface;
  onCommitChanges(set: ResultSet): Promise<void>;
}

/** The result sets of a block, a tab each. */
export class ResultTabView extends Component<ResultTabViewProperties, { selected?: string }> {
  override state: { selected?: string } = {};

  override render(): ReactNode {
    const { results } = this.props;
    const shown = results.sets.find(({ resultId }) => resultId === this.state.selected);
    const set = shown ?? results.sets.at(-1);
    if (!set) return null;
    const changedRows = set.editing?.rowChanges.size ?? 0;
    const status = set.executionInfo ?? { text: "" };
    return (
      <div className="renderTarget">
        <Tabview
          className="resultTabview"
          stretchTabs={false}
          hideSingleTab
          selectedId={set.resultId}
          pages={results.sets.map((each, index) => ({
            id: each.resultId,
            caption: `Result #${index + 1}`,
            content: each.columns.length > 0 && (
              <ResultView set={each} onEdit={() => this.forceUpdate()} />
            ),
          }))}
          onSelectTab={(selected) => this.setState({ selected })}
        />
        <ResultStatus
          className={set.editing ? "editing" : ""}
          statusInfo={set.editing ? { text: `${changedRows} row changed` } : status}
        >
          <Button
            className="apply"
            imageOnly
            disabled={!set.editing}
            data-tooltip="Apply Changes"
            onClick={() => void this.props.onCommitChanges(set).then(results.changed)}
          >
            <Icon src={Assets.toolbar.commitIcon} />
          </Button>
        </ResultStatus>
      </div>
    );
  }
}

/** One result set in a grid. */
class ResultView extends Component<{ set: ResultSet; onEdit(): void }> {
  private readonly lifetime = new Lifetime();
  private readonly gridRef = createRef<TreeGrid>();
  private readonly editor = new CellEditor(
    ({ accept, cancel, change, value }) => (
      <Input
        value={String(value ?? "")}
        onChange={(_event, { value: typed }) => change(typed)}
        onConfirm={() => accept()}
        onCancel={cancel}
      />
    ),
    ({ accepted, cell }) => {
      if (!accepted) return;
      const { set } = this.props;
      const row = cell.getData() as RowRecord;
      const change = { field: cell.getField(), value: accepted.value };
      const keys = set.columns.filter(({ inPK }) => inPK).map(({ field }) => row[field]);
      set.editing = recordEdit(set.editing ?? noEdits, set.rows.indexOf(row), change, keys);
      cell.getElement().classList.add("changed");
      this.props.onEdit();
    },
  );
  private readonly columns = this.props.set.columns.map(({ field, inPK, title }) => ({
    title,
    field,
    formatter: (cell: CellComponent) => {
      const { editing, rows } = this.props.set;
      const row = editing?.rowChanges.get(rows.indexOf(cell.getData() as RowRecord));
      const isChanged = row?.changes.some((change) => change.field === field);
      cell.getElement().classList.toggle("changed", isChanged ?? false);
      return String(cell.getValue() ?? "NULL");
    },
    ...(this.props.set.updatable &&
      !inPK && { editor: this.editor.open, cellEditCancelled: this.editor.handleCancelled }),
  }));

  override componentDidMount(): void {
    const { set } = this.props;
    let startRow = set.topRowIndex;
    const show = async (rows: RowRecord[], replace: boolean) => {
      const action = replace ? SetDataAction.Replace : SetDataAction.Add;
      await this.gridRef.current?.setData(rows, action);
      if (startRow > 1) await this.gridRef.current?.scrollToRow(startRow);
      startRow = 1;
    };
    set.endCellEdit = (isAccepted) => this.editor.end(isAccepted);
    this.lifetime.own(set.attach(show), () => {
      this.editor.end(false);
      set.endCellEdit = undefined;
    });
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={this.gridRef}
        className="resultGrid"
        columns={this.columns}
        options={gridOptions}
        onVerticalScroll={(position) => {
          this.props.set.topRowIndex = position;
        }}
      />
    );
  }
}

const gridOptions = {
  renderHorizontal: "virtual",
  hasCurrentCell: true,
  nestedFieldSeparator: false,
  horizontalGridLines: true,
  verticalGridLines: true,
  updateDataOnComponentUpdate: false,
} as const;
