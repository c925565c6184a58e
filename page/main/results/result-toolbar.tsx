import { Component, createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { KeyboardKeys } from "../../base";
import { Assets, type ButtonProperties, Divider, IconGlyph, Label, Toolbar } from "../../controls";
import type { ResultSet } from "./result-set";
import { toolButton } from "./tool-button";

export interface ResultToolbarProperties {
  resultSet: ResultSet;
  /** Stands at the end. */
  maximizeButton?: ReactNode;
  onSelectView(isPreview: boolean): void;
  onShowPage(page: number): void;
  onStartEditing(): void;
  onCommit(): void;
  onDiscard(): void;
  onShowActionMenu(event: MouseEvent | KeyboardEvent): void;
}

/** What can be done with a result of rows. */
export class ResultToolbar extends Component<ResultToolbarProperties> {
  private readonly gridButtonRef = createRef<HTMLDivElement>();
  private readonly previewButtonRef = createRef<HTMLDivElement>();

  override render(): ReactNode {
    const { maximizeButton, onCommit, onDiscard, onShowActionMenu, onShowPage, onStartEditing } =
      this.props;
    const { currentPage, editing, hasMoreRows, isCommitting, origin, updatable } =
      this.props.resultSet;
    const { toolbar } = Assets;
    const isEditing = editing !== undefined;
    const canChange = isEditing && !isCommitting;
    const editTooltip = isEditing ? "Editing" : "Start Editing";
    return (
      <Toolbar dropShadow={false}>
        <Label className="toolGroup" caption="View:" />
        {this.renderViewSelector()}
        <Divider vertical thickness={1} />
        <Label className="toolGroup" caption="Pages:" />
        {toolButton("previousPageButton", "Previous Page", toolbar.pagePreviousIcon, {
          disabled: currentPage === 0 || isCommitting,
          onClick: () => onShowPage(currentPage - 1),
        })}
        {toolButton("nextPageButton", "Next Page", toolbar.pageNextIcon, {
          disabled: !hasMoreRows || isCommitting,
          onClick: () => onShowPage(currentPage + 1),
        })}
        <Divider vertical thickness={1} />
        <Label className="toolGroup" caption="Edit:" />
        {toolButton(
          "editButton",
          updatable ? editTooltip : "Data not editable",
          toolbar.editIcon2,
          { disabled: !updatable || isEditing, onClick: onStartEditing },
        )}
        {toolButton("applyButton", "Apply Changes", toolbar.commitIcon, {
          className: "apply",
          disabled: !canChange,
          onClick: onCommit,
        })}
        {toolButton("rollbackButton", "Discard Changes", toolbar.rollbackIcon, {
          disabled: !canChange,
          onClick: onDiscard,
        })}
        {toolButton("refreshButton", "Refresh", toolbar.refreshIcon2, {
          disabled: isEditing || !origin.repeatable,
          onClick: () => onShowPage(currentPage),
        })}
        <Divider id="editSeparator" vertical thickness={1} />
        {toolButton("showActionMenu", "Show Action Menu", IconGlyph.Ellipsis, {
          appearance: "flat",
          onClick: onShowActionMenu,
        })}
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
        {toolButton("viewGridButton", "Data Grid", toolbar.gridIcon, {
          innerRef: this.gridButtonRef,
          ...view(!isPreview, false),
        })}
        {toolButton("viewPreviewButton", "Preview Changes as SQL", toolbar.sqlPreviewInactiveIcon, {
          innerRef: this.previewButtonRef,
          disabled: !editing,
          ...view(isPreview, true),
        })}
      </div>
    );
  }

  private select(isPreview: boolean): void {
    const { onSelectView, resultSet } = this.props;
    if (isPreview && !resultSet.editing) return;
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
    if (choice === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    this.select(choice);
  }
}
