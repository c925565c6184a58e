import { Component, createRef, type KeyboardEvent, type ReactNode } from "react";
import { ErrorBoundary, onDemand } from "../../../app";
import { MessageType } from "../../../base";
import { Button, Divider, Label, ProgressIndicator } from "../../../controls";
import { editableParts } from "../../../controls/tree-grid/wheel";
import { requisitions } from "../../../messaging";
import { AboutHost } from "../../results/about-host";
import { ActionOutput } from "../../results/action-output";
import { ChatHost } from "../../results/chat-host";
import type { ResultSet } from "../../results/result-set";
import { type ResultHandlers, ResultTabView } from "../../results/result-tab-view";
import type { ExecutionContext } from "../blocks/execution-context";
import { SQLExecutionContext } from "../blocks/sql-execution-context";
import type { PresentationInterface } from "./presentation-interface";
import { kindOf } from "./result-data";
import { resultHeights } from "./result-height";
import type { PanelRecord } from "./result-records";
import type { ResultZone } from "./result-zone";
import "./result-area.css";

/** A script can ask for what cannot be drawn: then the graph alone says so. */
const GraphHost = onDemand(
  async () => (await import("../../results/graphs/graph-host")).GraphHost,
  { part: "The graph" },
);

interface ResultAreaProperties {
  /** The block's: texts lead to its statements. */
  contextId: string;
  presentation: PresentationInterface;
  /** For a result between the blocks of a text. */
  zone?: ResultZone;
  resultHandlers: ResultHandlers;
}

/** Draws what a block has answered. */
export class ResultArea extends Component<ResultAreaProperties> {
  private readonly contentRef = createRef<HTMLDivElement>();
  private unsubscribe?: () => void;

  override componentDidMount(): void {
    this.unsubscribe = this.props.presentation.subscribe(() => this.forceUpdate());
    this.componentDidUpdate();
  }

  override componentDidUpdate(): void {
    this.props.zone?.follow(this.fitsContent ? this.contentRef.current : null);
  }

  override componentWillUnmount(): void {
    this.unsubscribe?.();
  }

  override render(): ReactNode {
    const { zone } = this.props;
    return (
      // A click on a text leaves the focus here, so that the next key is known to be meant for this result.
      <div
        className="resultArea"
        tabIndex={-1}
        onFocus={() => zone?.noteFocus()}
        onKeyDown={this.handleKeyDown}
      >
        <div className="scrolled">
          <div ref={this.contentRef} className={this.fitsContent ? "" : "filled"}>
            {/* A file can hold what is none. */}
            <ErrorBoundary part="The result">{this.renderContent()}</ErrorBoundary>
          </div>
        </div>
        {zone && (
          <Divider
            onPointerDown={({ clientY, currentTarget, pointerId }) => {
              currentTarget.setPointerCapture(pointerId);
              zone.startDrag(clientY);
            }}
            onPointerMove={({ clientY, currentTarget }) => {
              const limit = zone.drag(clientY);
              currentTarget.classList.toggle("minimum", limit === "minimum");
              currentTarget.classList.toggle("maximum", limit === "maximum");
            }}
            onPointerUp={() => zone.endDrag()}
          />
        )}
      </div>
    );
  }

  private get fitsContent(): boolean {
    const { presentation, zone } = this.props;
    const { currentHeight, data, maximizedResult } = presentation;
    const kind = kindOf(data);
    // A pane keeps its height: there the tabs stay in view, and the text scrolls below them.
    if (!zone || !kind || currentHeight !== undefined || maximizedResult) return false;
    return resultHeights[kind].fitsContent ?? false;
  }

  private renderContent(): ReactNode {
    const { contextId, presentation, resultHandlers, zone } = this.props;
    const { currentSet, data, maximizedResult, showIndexes } = presentation;
    const { output, panel, sets } = data;
    const texts = output.length > 0 && <ActionOutput {...{ contextId, output, showIndexes }} />;
    if (panel) {
      return (
        <>
          {renderPanel(panel)}
          {texts}
        </>
      );
    }
    if (sets.length === 0 && zone) return texts || <WaitingForResult />;
    // Below a script, the tab of the texts stays where it is.
    const shown = zone || output.length > 0 ? data : { ...data, output: noOutput };
    const firstSet = sets.length > 0 && shown.output.length === 0 ? 1 : 0;
    return (
      <ResultTabView
        // Else the tabs would take the keys of rows that go before a run.
        key={String(sets.length > 0)}
        {...resultHandlers}
        contextId={contextId}
        resultSets={shown}
        currentSet={sets.length > 0 ? currentSet || firstSet : 0}
        hideTabs={zone ? "single" : "never"}
        toggleOptions={{
          showMaximizeButton: maximizedResult && !zone ? "tab" : "statusBar",
          showMaximized: maximizedResult,
          handleResultToggle: (set) => {
            if (!zone || maximizedResult || !set || !canRunAlone(set, zone.block)) {
              return presentation.show({ maximized: !maximizedResult });
            }
            const { index = 0, sql: content } = set.origin;
            const parameter = { caption: `Result #${index + 1}`, content };
            void requisitions.execute("editorRunScript", parameter);
          },
        }}
        onSelectTab={(selected) => presentation.show({ currentSet: selected })}
        onRemoveResult={(resultId) => {
          void presentation.clearResult(resultId);
          resultHandlers.onRemoved?.();
        }}
      />
    );
  }

  private readonly handleKeyDown = (event: KeyboardEvent<HTMLElement>): void => {
    if ((event.ctrlKey || event.metaKey) && event.key === "a") this.selectTexts(event);
    else this.leave(event);
  };

  /** Those of this result alone. Of a grid, the page has only the rows in view, and copies all by its menu. */
  private selectTexts(event: KeyboardEvent<HTMLElement>): void {
    const { currentTarget: area, target } = event;
    if (event.defaultPrevented || (target as Element).closest(editableParts)) return;
    event.preventDefault();
    if (!area.querySelector(".treeGrid")) getSelection()?.selectAllChildren(area);
  }

  /** Leads back to the text above and below. */
  private leave(event: KeyboardEvent): void {
    const isUp = event.key === "ArrowUp";
    if (!this.props.zone || !event.altKey || !(isUp || event.key === "ArrowDown")) return;
    event.preventDefault();
    event.stopPropagation();
    this.props.zone.leave(isUp);
  }
}

/** A statement that only reads and was run as it stands gives the same result wherever its schema is in use. */
function canRunAlone({ image, isFromFile, origin }: ResultSet, block: ExecutionContext): boolean {
  const { params: _, ...changes } = origin.options;
  const isAtHome = block instanceof SQLExecutionContext && block.currentSchema === origin.schema;
  if (!isAtHome || isFromFile || image) return false;
  return origin.repeatable && Object.values(changes).every((change) => !change);
}

const noOutput = [{ type: MessageType.Text, content: "" }];

function renderPanel(panel: PanelRecord): ReactNode {
  switch (panel.type) {
    case "graphData":
      return <GraphHost options={panel.options} />;
    case "chat":
      return <ChatHost {...panel} />;
    case "about":
      return <AboutHost {...panel} />;
  }
}

/** Stands where the last result was while the next one is on its way. */
function WaitingForResult(): ReactNode {
  return (
    <div className="waitingForResult">
      <ProgressIndicator linear indicatorWidth={160} indicatorHeight={2} />
      <Label caption="Waiting for the server" />
      <Button
        caption="Stop"
        onClick={() => void requisitions.execute("editorStopExecution", undefined)}
      />
    </div>
  );
}
