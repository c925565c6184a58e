import { Component, type ReactNode } from "react";
import { errorText, MessageType } from "../../base";
import { Label, Message } from "../../controls";
import type { EditStatement } from "./edit-statements";
import type { EditingInfo } from "./editing-info";
import "./sql-preview.css";

interface SQLPreviewProperties {
  editing: EditingInfo;
  /** As they would run now. */
  readStatements(): Promise<EditStatement[]>;
  onStatementClick(rowIndex: number): void;
}

interface SQLPreviewState {
  statements?: EditStatement[];
  problem?: string;
}

/** The statements for the changes of a result, with what went wrong at the last attempt. */
export class SQLPreview extends Component<SQLPreviewProperties, SQLPreviewState> {
  override state: SQLPreviewState = {};

  override componentDidMount(): void {
    void this.load();
  }

  override componentDidUpdate({ editing }: SQLPreviewProperties): void {
    if (editing.rowChanges !== this.props.editing.rowChanges) void this.load();
  }

  override render(): ReactNode {
    const { problem, statements } = this.state;
    return (
      <div className="sqlPreviewHost">
        <h3>SQL Preview</h3>
        {problem && <Message type={MessageType.Error}>{problem}</Message>}
        {statements?.length === 0 && <Label type={MessageType.Error} caption={"<No Changes>"} />}
        {statements?.map(this.renderStatement)}
      </div>
    );
  }

  private readonly renderStatement = (
    { rowIndex, sql }: EditStatement,
    index: number,
  ): ReactNode => {
    const error = this.props.editing.errors?.[index];
    return (
      <div key={rowIndex} className="statement">
        <Label
          id={String(rowIndex)}
          code
          wrap
          language="ostra"
          data-tooltip="Show the row"
          caption={`${sql};`}
          onClick={() => this.props.onStatementClick(rowIndex)}
        />
        {error && <Message type={MessageType.Error}>{error}</Message>}
      </div>
    );
  };

  private async load(): Promise<void> {
    const { editing, readStatements } = this.props;
    let next: SQLPreviewState;
    try {
      next = { statements: await readStatements(), problem: undefined };
    } catch (error) {
      next = { statements: undefined, problem: errorText(error) };
    }
    if (this.props.editing.rowChanges === editing.rowChanges) this.setState(next);
  }
}
