import {
  Component,
  createRef,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from "react";
import { Settings } from "../../app";
import {
  ComponentPlacement,
  classNames,
  isMac,
  pluralize,
  type VisualExplainOptions,
} from "../../base";
import {
  Assets,
  IconButton,
  Menu,
  MenuItem,
  ResultStatus,
  type StatusInfo,
  Tabview,
  type TabviewPage,
} from "../../controls";
import { ActionOutput, type ResultTextItem } from "./action-output";
import {
  commitEdits,
  confirmCommitOrRollback,
  confirmRollback,
  type EditHandlers,
  mayEdit,
  mayGo,
} from "./edit-questions";
import type { EditStatement } from "./edit-statements";
import { summaryOf } from "./editing-info";
import { ResultView } from "./grid/result-view";
import { ImageResultView } from "./plan/image-result-view";
import { savePicture } from "./plan/picture-file";
import { PlanToolbar } from "./plan/plan-toolbar";
import type { ResultSet } from "./result-set";
import { ResultToolbar } from "./result-toolbar";
import { SQLPreview } from "./sql-preview";
import "./result-tab-view.css";

export interface ResultSets {
  sets: readonly ResultSet[];
  output?: readonly ResultTextItem[];
}

export interface ToggleOptions {
  /** Where the button stands that gives the result all the room, or takes that back. */
  showMaximizeButton: "never" | "tab" | "statusBar";
  /** Only the selected set has a tab. */
  showMaximized?: boolean;
  handleResultToggle(set?: ResultSet): void;
}

/** What the document does for the views of its results. */
export interface ResultHandlers extends EditHandlers {
  /** The statements that a commit would run now. */
  onPreviewChanges(set: ResultSet): Promise<EditStatement[]>;
  /** Draws the picture of a plan anew. */
  onImageResultOptionsChange?(set: ResultSet, options: VisualExplainOptions): void;
  /** The user has removed results. */
  onRemoved?(): void;
}

export interface ResultTabViewProperties extends ResultHandlers {
  resultSets: ResultSets;
  /** The block's. */
  contextId?: string;
  /** 0 for the output, from 1 for the result sets. */
  currentSet?: number;
  hideTabs?: "always" | "single" | "never";
  toggleOptions?: ToggleOptions;

  onSelectTab(currentSet: number): void;
  onRemoveResult(resultId: string): void;
}

interface ResultTabViewState {
  fixedWidthText: boolean;
}

/** The results of a block, a tab each, with the tools for the one that is shown. */
export class ResultTabView extends Component<ResultTabViewProperties, ResultTabViewState> {
  override state: ResultTabViewState = {
    fixedWidthText: Settings.get("editor.fixedWidthText", false),
  };

  private readonly gridRef = createRef<ResultView>();
  private readonly menuRef = createRef<Menu>();

  override render(): ReactNode {
    const { hideTabs = "single", toggleOptions } = this.props;
    const { set } = this;
    const hasTabButton = toggleOptions?.showMaximizeButton === "tab";
    return (
      <div
        className={classNames("resultHost", this.state.fixedWidthText && "fixedWidth")}
        // The keys are meant for the result also after a press on its status.
        tabIndex={-1}
        onKeyDownCapture={this.handleKeys}
      >
        <Tabview
          className="resultTabview"
          stretchTabs={false}
          showTabs={hideTabs !== "always"}
          hideSingleTab={hideTabs === "single"}
          canReorderTabs
          selectedId={set?.resultId ?? "output"}
          pages={this.pages}
          auxillary={hasTabButton ? this.renderMaximizeButton() : undefined}
          closeTabs={this.closeTabs}
          canCloseTab={(id) => this.canClose(id)}
          onSelectTab={this.handleTabSelection}
        />
        {set && this.renderStatus(set)}
        <Menu
          ref={this.menuRef}
          id="actionMenu"
          placement={ComponentPlacement.BottomLeft}
          onItemClick={({ id }) => this.handleActionMenuItem(id)}
        >
          {this.renderActionMenuItems()}
        </Menu>
      </div>
    );
  }

  /** Asks for each result with changes. False as soon as some are to stay. */
  canClose(resultId?: string): Promise<boolean> {
    const isMeant = (set: ResultSet) => resultId === undefined || set.resultId === resultId;
    return mayGo(this.props.resultSets.sets.filter(isMeant), this.props);
  }

  /** None: the output is shown. */
  private get set(): ResultSet | undefined {
    const { currentSet, resultSets } = this.props;
    const { sets } = resultSets;
    if (currentSet === undefined || currentSet === 0) return undefined;
    return sets[currentSet - 1] ?? sets.at(-1);
  }

  private get pages(): TabviewPage[] {
    const { contextId, resultSets, toggleOptions } = this.props;
    const { output = [], sets } = resultSets;
    // From the output, which has no tools to restore the view, only the other tabs lead back.
    const shown = toggleOptions?.showMaximized ? this.set : undefined;
    const pages: TabviewPage[] = sets
      .filter((set) => !shown || set === shown)
      .map((set) => ({
        id: set.resultId,
        caption: captionOf(set, sets.indexOf(set)),
        canClose: true,
        content: this.renderSet(set),
      }));
    if (output.length === 0) return pages;
    const showIndexes = sets.length > 0 || output.length > 1;
    const content = <ActionOutput {...{ output, contextId, showIndexes }} />;
    return [{ id: "output", caption: "Output", content }, ...pages];
  }

  private renderSet(set: ResultSet): ReactNode {
    const { onPreviewChanges } = this.props;
    if (set.image) return <ImageResultView resultSet={set} />;
    // A grid is built when it is known what the rows are, and anew when a refresh brings others.
    if (set.columns.length === 0) return null;
    return (
      <>
        <ResultView ref={this.gridRef} key={set.layout} resultSet={set} />
        {set.editing?.previewActive && (
          <SQLPreview
            editing={set.editing}
            readStatements={() => onPreviewChanges(set)}
            onStatementClick={(id) => {
              this.selectView(set, false);
              // The rows can have the keys once they are seen.
              setTimeout(() => this.gridRef.current?.enterRow(id));
            }}
          />
        )}
      </>
    );
  }

  private renderStatus(set: ResultSet): ReactNode {
    const status = statusOf(set);
    const { onImageResultOptionsChange, toggleOptions } = this.props;
    const hasButton = toggleOptions?.showMaximizeButton === "statusBar";
    const maximizeButton = hasButton ? this.renderMaximizeButton() : undefined;
    if (!status) return <div className="vyr resultStatus" />;
    if (set.image) {
      return (
        <ResultStatus statusInfo={status}>
          <PlanToolbar
            resultSet={set}
            maximizeButton={maximizeButton}
            onOptionsChange={
              onImageResultOptionsChange && ((options) => onImageResultOptionsChange(set, options))
            }
            onShowActionMenu={this.showActionMenu}
          />
        </ResultStatus>
      );
    }
    return (
      <ResultStatus className={set.editing ? "editing" : ""} statusInfo={status}>
        <ResultToolbar
          resultSet={set}
          maximizeButton={maximizeButton}
          onSelectView={(previewActive) => {
            if (set.grid?.endCellEdit(true) === false) return;
            this.selectView(set, previewActive);
          }}
          onTurnPages={(count) => void this.turnPages(set, count)}
          onStartEditing={() => this.startEditingFirstField(set)}
          onCommit={() => void this.commitChanges(set)}
          onDiscard={() => void set.discardEdits()}
          onShowActionMenu={this.showActionMenu}
        />
      </ResultStatus>
    );
  }

  private selectView(set: ResultSet, previewActive: boolean): void {
    set.edit((editing) => ({ ...editing, previewActive }));
  }

  private renderMaximizeButton(): ReactElement {
    const { handleResultToggle, showMaximized } = this.props.toggleOptions!;
    const tooltip = showMaximized ? "Restore Result" : "Maximize Result";
    const { maximizeIcon, normalizeIcon } = Assets.toolbar;
    return (
      <IconButton
        id="toggleMaximizeButton"
        icon={showMaximized ? normalizeIcon : maximizeIcon}
        tooltip={tooltip}
        onClick={() => handleResultToggle(this.set)}
      />
    );
  }

  /** From its tab, tools and preview, too, and before a field in a cell takes Enter for its own. */
  private readonly handleKeys = (event: KeyboardEvent): void => {
    const { set } = this;
    const { altKey, currentTarget, key, target } = event;
    const isCommand = isMac ? event.metaKey : event.ctrlKey;
    // Keys at the output are meant for the text.
    if (!set || !["Enter", "Escape"].includes(key)) return;
    // What is typed in a dialog is none of the changes yet, and would be taken for applied.
    if (!currentTarget.contains(target as Node)) return;
    // Also with nothing to apply: the window would run the whole script again.
    if (isCommand || altKey) event.preventDefault();
    if (!isCommand) return;
    event.stopPropagation();
    if (key === "Enter") void this.commitChanges(set);
    else void this.cancelEditingAndRollbackChanges(set);
  };

  private readonly handleTabSelection = (id: string): void => {
    const { onSelectTab, resultSets } = this.props;
    if (this.set?.grid?.endCellEdit(true) === false) return;
    onSelectTab(resultSets.sets.findIndex(({ resultId }) => resultId === id) + 1);
  };

  private readonly closeTabs = async (ids: string[]): Promise<void> => {
    for (const id of ids) if (id !== "output") this.props.onRemoveResult(id);
  };

  /** Each of several quick clicks counts, from the page that the one before has brought. */
  private async turnPages(set: ResultSet, count: number): Promise<void> {
    // Rows that are on their way need not be read once more.
    if (count === 0 && set.pageTurns.length > 0) return;
    // What is still being typed would hold up the rows that come, and this page behind them.
    if (set.grid?.endCellEdit(true) === false) return;
    set.pageTurns = [...set.pageTurns, count];
    if (set.pageTurns.length > 1) return;
    try {
      while (set.pageTurns.length > 0) {
        const [turn] = set.pageTurns;
        const page = set.currentPage + turn;
        if (page < 0 || (turn > 0 && !set.hasMoreRows)) return;
        await this.showPage(set, page);
        // Who has stopped one page wants none of the others.
        if (set.currentPage !== page || set.executionInfo?.type !== undefined) return;
        set.pageTurns = set.pageTurns.slice(1);
      }
    } finally {
      set.pageTurns = [];
    }
  }

  private async showPage(set: ResultSet, page: number): Promise<void> {
    const isOther = page !== set.currentPage;
    if (!(await confirmCommitOrRollback(set, this.props))) return;
    await set.reading;
    set.affectedRows = undefined;
    set.edited.forget();
    if (isOther) set.topRowIndex = 1;
    await this.props.onResultPageChange(set, page);
    // They wait for their turn.
    await set.readPackets(1);
  }

  private startEditingFirstField(set: ResultSet): void {
    if (!mayEdit(set)) return;
    set.edit();
    // The cells can be edited once the grid has heard of it.
    setTimeout(() => this.gridRef.current?.editSelectedOrFirstCell());
  }

  private async commitChanges(set: ResultSet): Promise<void> {
    if (set.grid?.endCellEdit(true) === false || !set.editing) return;
    if (!(await commitEdits(set, this.props))) return;
    // What the server made of the values may look different.
    if (!set.origin.repeatable) return;
    set.reading = this.props.onResultPageChange(set, set.currentPage);
    await set.reading;
  }

  private async cancelEditingAndRollbackChanges(set: ResultSet): Promise<void> {
    if (!set.editing || set.isCommitting) return;
    if (await confirmRollback(set)) await set.discardEdits();
  }

  private readonly showActionMenu = (event: MouseEvent | KeyboardEvent): void => {
    event.stopPropagation();
    const { left, top } = event.currentTarget.getBoundingClientRect();
    const [x, y] = "clientX" in event ? [event.clientX, event.clientY] : [left, top];
    this.menuRef.current?.close();
    this.menuRef.current?.open(new DOMRect(x, y, 2, 2), !("clientX" in event));
  };

  private renderActionMenuItems(): ReactNode {
    const item = (id: string, title: string, more: object = {}) => (
      <MenuItem key={id} id={id} command={{ command: id, title }} {...more} />
    );
    const close = [item("closeMenuItem", "Close Result Set"), item("closeSeparator", "-")];
    const image = this.set?.image;
    if (image) {
      return [
        ...close,
        item("toggleMinimapMenuItem", "Show Minimap", { checked: image.showMinimap !== false }),
        item("minimapSeparator", "-"),
        item("saveImageMenuItem", "Save Image...", { disabled: !image.data }),
      ];
    }
    return [
      ...close,
      item("toggleFixedWidthTextMenuItem", "Fixed width text", {
        checked: this.state.fixedWidthText,
      }),
      item("exportSeparator", "-"),
      item("exportMenuItem", "Export Result Set", { disabled: true }),
      item("importMenuItem", "Import Result Set", { disabled: true }),
    ];
  }

  private handleActionMenuItem(id?: string): boolean {
    const { set } = this;
    const image = set?.image;
    if (id === "closeMenuItem" && set) void this.closeSet(set);
    if (id === "saveImageMenuItem" && image) void savePicture(image, set.caption);
    if (id === "toggleMinimapMenuItem" && image) {
      image.showMinimap = image.showMinimap === false;
      set.changed();
    }
    if (id === "toggleFixedWidthTextMenuItem") {
      const fixedWidthText = !this.state.fixedWidthText;
      Settings.set("editor.fixedWidthText", fixedWidthText);
      this.setState({ fixedWidthText });
    }
    return true;
  }

  private async closeSet({ resultId }: ResultSet): Promise<void> {
    if (await this.canClose(resultId)) this.props.onRemoveResult(resultId);
  }
}

/** "Result #4.2" is the second result of the fourth statement. */
function captionOf({ caption, origin }: ResultSet, position: number): string {
  if (caption) return caption;
  const { index = position, subIndex } = origin;
  return `Result #${index + 1}${subIndex === undefined ? "" : `.${subIndex + 1}`}`;
}

function statusOf({ affectedRows, editing, executionInfo }: ResultSet): StatusInfo | undefined {
  if (editing) return { text: summaryOf(editing) };
  if (affectedRows !== undefined) return { text: `${pluralize("row", affectedRows)} updated` };
  return executionInfo;
}
