import { Component, createRef, type ReactNode } from "react";
import { errorText, MessageType } from "../../base";
import { Label, Message } from "../../controls";
import type { EditStatement } from "./edit-statements";
import type { EditingInfo } from "./editing-info";
import { linkKeys } from "./link-keys";
import type { RowId } from "./row-id";
import "./sql-preview.css";

interface SQLPreviewProperties {
  editing: EditingInfo;
  /** As they would run now. */
  readStatements(): Promise<EditStatement[]>;
  onStatementClick(id: RowId): void;
}

interface SQLPreviewState {
  statements?: EditStatement[];
  problem?: string;
}

/** The statements for the changes of a result, with what went wrong at the last attempt. */
export class SQLPreview extends Component<SQLPreviewProperties, SQLPreviewState> {
  override state: SQLPreviewState = {};

  private readonly hostRef = createRef<HTMLDivElement>();

  override componentDidMount(): void {
    void this.load();
  }

  override componentDidUpdate(
    { editing }: SQLPreviewProperties,
    { statements }: SQLPreviewState,
  ): void {
    if (editing.rowChanges !== this.props.editing.rowChanges) void this.load();
    const isNew = statements !== this.state.statements;
    if (!isNew && editing.refusal === this.props.editing.refusal) return;
    const error = this.hostRef.current?.querySelector(".statement > .message");
    error?.scrollIntoView({ block: "nearest" });
  }

  override render(): ReactNode {
    const { problem, statements } = this.state;
    return (
      <div
        ref={this.hostRef}
        className="sqlPreviewHost"
        // For who has clicked on a message.
        tabIndex={-1}
      >
        <h3>SQL Preview</h3>
        {problem && <Message type={MessageType.Error}>{problem}</Message>}
        {statements?.length === 0 && <Label type={MessageType.Error} caption={"<No Changes>"} />}
        {statements?.map(this.renderStatement)}
      </div>
    );
  }

  private readonly renderStatement = ({ id, sql }: EditStatement): ReactNode => {
    const { refusal } = this.props.editing;
    const showRow = () => this.props.onStatementClick(id);
    return (
      <div key={id} className="statement">
        <Label
          code
          wrap
          language="ostra"
          data-tooltip="Show the row"
          caption={`${shortened(sql)};`}
          role="link"
          tabIndex={0}
          onClick={showRow}
          {...linkKeys(showRow)}
        />
        {refusal?.id === id && (
          <Message type={MessageType.Error} role="alert">
            {refusal.reason}
          </Message>
        )}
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

/** Nobody reads the bytes of a file, and a page full of them would take seconds to lay out. */
const shortened = (sql: string) => sql.replace(/((?:0x|X')[\da-f]{1000})[\da-f]+/g, "$1…");
