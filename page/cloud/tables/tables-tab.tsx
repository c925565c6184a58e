import { Component, createRef, type ReactNode } from "react";
import { CheckState, formatBytes } from "../../base";
import {
  Button,
  Icon,
  IconButton,
  IconGlyph,
  Label,
  Orientation,
  SplitContainer,
  Toggle,
  Toolbar,
} from "../../controls";
import { Pane } from "../tarnpool/pane";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { TableActions } from "./table-actions";
import { SchemaGrid, TableGrid, TaskGrid } from "./table-grids";

const memoryBarWidth = 150;

interface TablesTabProperties {
  state: TarnpoolState;
}

interface TablesTabState {
  chosenTask?: string;
}

/** The tables that the analytics engine knows, and the tasks that load them. */
export class TablesTab extends Component<TablesTabProperties, TablesTabState> {
  override state: TablesTabState = {};

  private readonly tablesRef = createRef<TableGrid>();
  private readonly tasksRef = createRef<TaskGrid>();
  private readonly actions = new TableActions(this.props.state);

  override render(): ReactNode {
    const { places } = this.props.state;
    return (
      <SplitContainer
        orientation={Orientation.TopDown}
        onPaneResized={this.props.state.keepSizes}
        panes={[
          {
            id: "tarnpoolTablePanel",
            minSize: 200,
            stretch: true,
            resizable: true,
            content: this.renderTables(),
          },
          {
            id: "taskListPanel",
            minSize: 160,
            initialSize: places.taskListPanel ?? 200,
            snap: true,
            content: this.renderTasks(),
          },
        ]}
      />
    );
  }

  private renderTables(): ReactNode {
    const { state } = this.props;
    const { memory, refreshesItself, schema, schemas } = state.view;
    const selected = () => this.tablesRef.current?.selected ?? [];
    return (
      <Pane heading="Tarnpool Tables">
        <Toolbar dropShadow={false}>
          <Label caption="Vantor Memory:" />
          <MemoryBar used={memory?.memoryUsed ?? 0} total={memory?.memoryTotal ?? 0} />
          <span className="expander" />
          <Button
            caption="Reload Tables"
            onClick={() => void this.follow(this.actions.reload(selected()))}
          />
          <Button
            caption="Unload Tables"
            onClick={() => void this.follow(this.actions.unload(selected()))}
          />
          <IconButton
            icon={IconGlyph.Trash}
            aria-label="Delete Tables"
            tooltip="Delete the selected tables"
            onClick={() => void this.actions.delete(selected())}
          />
          <Toggle
            id="tarnpoolAutoRefresh"
            caption="Auto-Refresh"
            checkState={refreshesItself ? CheckState.Checked : CheckState.Unchecked}
            onChange={(_event, checkState) => {
              state.change({ refreshesItself: checkState === CheckState.Checked });
              void state.status.refresh();
            }}
          />
          <IconButton
            icon={IconGlyph.Refresh}
            aria-label="Refresh"
            tooltip="Refresh tables and tasks"
            onClick={() => void state.status.refresh()}
          />
        </Toolbar>
        <div className="tableLists">
          {schemas && (
            <SchemaGrid
              schemas={schemas}
              selected={schema}
              onSelect={(name) => state.setSchema(name)}
            />
          )}
          {this.renderTableList()}
        </div>
      </Pane>
    );
  }

  private renderTableList(): ReactNode {
    const { schema, schemas, statusError, tables } = this.props.state.view;
    if (tables?.length) return <TableGrid ref={this.tablesRef} tables={tables} />;
    let notice: ReactNode = (
      <p>
        <Icon src={IconGlyph.Loading} />
        Loading table information...
      </p>
    );
    if (statusError) notice = <p className="workflowError">{statusError}</p>;
    else if (tables) notice = <p>There are no Tarnpool tables in the schema yet.</p>;
    // The connection has none of its own.
    else if (schemas && schema === undefined) notice = <p>Please select a database schema.</p>;
    return <div className="listNotice">{notice}</div>;
  }

  private renderTasks(): ReactNode {
    const { state } = this.props;
    const { tasks = [] } = state.view;
    return (
      <Pane
        heading="Current Task List"
        actions={
          <Button
            caption="Cancel Tasks"
            onClick={() => void this.actions.cancel(this.tasksRef.current?.selected ?? [])}
          />
        }
      >
        {tasks.length > 0 ? (
          <TaskGrid
            ref={this.tasksRef}
            tasks={tasks}
            chosen={this.state.chosenTask}
            topRow={state.places.topTask}
            onScroll={(position) => {
              state.places.topTask = position;
            }}
          />
        ) : (
          <div className="listNotice">
            <p>No loading tasks scheduled at this time.</p>
          </div>
        )}
      </Pane>
    );
  }

  /** Shows which task does what was asked for. */
  private async follow(action: Promise<string | undefined>): Promise<void> {
    const chosenTask = await action;
    if (!chosenTask) return;
    this.tablesRef.current?.deselect();
    this.setState({ chosenTask });
  }
}

function MemoryBar({ total, used }: { used: number; total: number }): ReactNode {
  const share = Math.min(Math.max(used / (total || 1), 0.03), 1);
  return (
    <>
      <div className="memoryBar" style={{ width: memoryBarWidth }}>
        <div style={{ width: memoryBarWidth * share }} />
      </div>
      <Label caption={`${formatBytes(total - used)} free`} />
    </>
  );
}
