import { Component, createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { KeyboardKeys } from "../../base";
import {
  Assets,
  type ButtonProperties,
  Divider,
  IconButton,
  IconGlyph,
  Label,
  Toolbar,
} from "../../controls";
import type { ResultSet } from "./result-set";

export interface ResultToolbarProperties {
  resultSet: ResultSet;
  /** Stands at the end. */
  maximizeButton?: ReactNode;
  onSelectView(isPreview: boolean): void;
  /** So many pages on or back; 0 reads the same one again. */
  onTurnPages(count: number): void;
  onStartEditing(): void;
  onCommit(): void;
  onDiscard(): void;
  onShowActionMenu(event: MouseEvent | KeyboardEvent): void;
}

/** What can be done with a result of rows. */
export class ResultToolbar extends Component<ResultToolbarProperties> {
  private readonly gridButtonRef = createRef<HTMLDivElement>();
  private readonly previewButtonRef = createRef<HTMLDivElement>();

  /** The focus stays with the chosen view, also when a refused change has chosen it. */
  override componentDidUpdate(): void {
    const buttons = [this.gridButtonRef.current, this.previewButtonRef.current];
    if (this.props.resultSet.editing?.previewActive) buttons.reverse();
    if (buttons[1] === document.activeElement) buttons[0]?.focus();
  }

  override render(): ReactNode {
    const { maximizeButton, onCommit, onDiscard, onShowActionMenu, onStartEditing, onTurnPages } =
      this.props;
    const { currentPage, editing, hasMoreRows, isCommitting, isOutdated, origin, updatable } =
      this.props.resultSet;
    const { toolbar } = Assets;
    const isEditing = editing !== undefined;
    const canChange = isEditing && !isCommitting && !isOutdated;
    const editTooltip = isEditing ? "Editing" : "Start Editing";
    return (
      <Toolbar dropShadow={false}>
        <Label className="toolGroup" caption="View:" />
        {this.renderViewSelector()}
        <Divider vertical thickness={1} />
        <Label className="toolGroup" caption="Pages:" />
        <IconButton
          id="previousPageButton"
          icon={toolbar.pagePreviousIcon}
          tooltip="Previous Page"
          disabled={currentPage === 0 || isCommitting}
          onClick={() => onTurnPages(-1)}
        />
        <IconButton
          id="nextPageButton"
          icon={toolbar.pageNextIcon}
          tooltip="Next Page"
          disabled={!hasMoreRows || isCommitting}
          onClick={() => onTurnPages(1)}
        />
        <Divider vertical thickness={1} />
        <Label className="toolGroup" caption="Edit:" />
        <IconButton
          id="editButton"
          icon={toolbar.editIcon2}
          tooltip={updatable ? editTooltip : "Data not editable"}
          disabled={!updatable || isEditing}
          onClick={onStartEditing}
        />
        <IconButton
          id="applyButton"
          icon={toolbar.commitIcon}
          tooltip="Apply Changes"
          className={editing?.rowChanges.size ? "apply" : undefined}
          disabled={!canChange}
          onClick={onCommit}
        />
        <IconButton
          id="rollbackButton"
          icon={toolbar.rollbackIcon}
          tooltip="Discard Changes"
          disabled={!canChange}
          onClick={onDiscard}
        />
        <IconButton
          id="refreshButton"
          icon={toolbar.refreshIcon2}
          tooltip="Refresh"
          disabled={isEditing || !origin.repeatable}
          onClick={() => onTurnPages(0)}
        />
        <Divider id="editSeparator" vertical thickness={1} />
        <IconButton
          id="showActionMenu"
          icon={IconGlyph.Ellipsis}
          tooltip="Show Action Menu"
          appearance="flat"
          onClick={onShowActionMenu}
        />
        {maximizeButton}
      </Toolbar>
    );
  }

  /** Two buttons of which one is chosen, and one stop of the Tab key. */
  private renderViewSelector(): ReactNode {
    const { editing } = this.props.resultSet;
    const isPreview = editing?.previewActive ?? false;
    const { toolbar } = Assets;
    const view = (isOwn: boolean, showsPreview: boolean): ButtonProperties => ({
      role: "radio",
      "aria-checked": isOwn,
      toggled: isOwn,
      tabIndex: isOwn ? 0 : -1,
      onClick: () => this.select(showsPreview),
      onKeyDown: (event) => this.handleViewKey(event as KeyboardEvent, showsPreview),
    });
    return (
      <div role="radiogroup" aria-label="View" className="viewSelector">
        <IconButton
          id="viewGridButton"
          icon={toolbar.gridIcon}
          tooltip="Data Grid"
          innerRef={this.gridButtonRef}
          {...view(!isPreview, false)}
        />
        <IconButton
          id="viewPreviewButton"
          icon={toolbar.sqlPreviewInactiveIcon}
          tooltip="Preview Changes as SQL"
          innerRef={this.previewButtonRef}
          disabled={!editing}
          {...view(isPreview, true)}
        />
      </div>
    );
  }

  private select(isPreview: boolean): void {
    const { onSelectView, resultSet } = this.props;
    // Then there is only the grid.
    if (!resultSet.editing) return;
    onSelectView(isPreview);
    const button = isPreview ? this.previewButtonRef : this.gridButtonRef;
    setTimeout(() => button.current?.focus());
  }

  private handleViewKey(event: KeyboardEvent, own: boolean): void {
    const choices: Record<string, boolean> = {
      [KeyboardKeys.ArrowLeft]: false,
      [KeyboardKeys.ArrowUp]: false,
      [KeyboardKeys.ArrowRight]: true,
      [KeyboardKeys.ArrowDown]: true,
      [KeyboardKeys.Space]: own,
      [KeyboardKeys.Enter]: own,
    };
    const choice = choices[event.key];
    // With Ctrl, Enter applies the changes from here, too.
    if (choice === undefined || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    event.stopPropagation();
    this.select(choice);
  }
}
