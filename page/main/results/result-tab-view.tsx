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
import { CellEditor } from "./cell-editor";
import type { ResultSet, Results } from "./results";
import "./result.css";

interface ResultTabViewProperties {
  results: Results;
  onCommitChanges(set: ResultSet): Promise<void>;
}

/** The result sets of a block, a tab each. */
export class ResultTabView extends Component<ResultTabViewProperties, { selected?: string }> {
  override state: { selected?: string } = {};

  override componentDidMount(): void {
    this.props.results.onChange = () => this.forceUpdate();
  }

  override componentWillUnmount(): void {
    this.props.results.onChange = undefined;
  }

  override render(): ReactNode {
    const { results } = this.props;
    const shown = results.sets.find(({ resultId }) => resultId === this.state.selected);
    const set = shown ?? results.sets.at(-1);
    if (!set) return null;
    const isEdited = set.changes.size > 0;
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
          className={isEdited ? "editing" : ""}
          statusInfo={isEdited ? { text: `${set.changes.size} row changed` } : set.statusInfo}
        >
          <Button
            className="apply"
            imageOnly
            disabled={!isEdited}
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
      const { changes } = this.props.set;
      const row = cell.getData() as RowRecord;
      changes.set(row, (changes.get(row) ?? new Map()).set(cell.getField(), accepted.value));
      cell.getElement().classList.add("changed");
      this.props.onEdit();
    },
  );
  private readonly columns = this.props.set.columns.map(({ field, inPK, title }) => ({
    title,
    field,
    formatter: (cell: CellComponent) => {
      const isChanged = this.props.set.changes.get(cell.getData() as RowRecord)?.has(field);
      cell.getElement().classList.toggle("changed", isChanged ?? false);
      return String(cell.getValue() ?? "NULL");
    },
    ...(this.props.set.updatable &&
      !inPK && { editor: this.editor.open, cellEditCancelled: this.editor.handleCancelled }),
  }));

  override componentDidMount(): void {
    const { set } = this.props;
    let startRow = set.topRowIndex;
    const show = async (rows: RowRecord[]) => {
      await this.gridRef.current?.setData(rows, SetDataAction.Add);
      if (startRow > 1) await this.gridRef.current?.scrollToRow(startRow);
      startRow = 1;
    };
    set.endEdit = () => this.editor.end(true);
    this.lifetime.own(set.attach(show), () => {
      this.editor.end(false);
      set.endEdit = undefined;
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
