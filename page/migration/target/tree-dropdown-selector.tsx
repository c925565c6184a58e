import { Component, createRef, type FocusEvent, type KeyboardEvent, type ReactNode } from "react";
import { ComponentPlacement, classNames, KeyboardKeys } from "../../base";
import { Icon, IconGlyph, Input, Popup } from "../../controls";
import { ItemTree, type TreeItem, type TreeRow } from "./tree-items";
import "./tree-dropdown-selector.css";

export interface TreeDropdownSelectorProperties {
  items: readonly TreeItem[];
  /** Null for none. Without it, the control keeps the selection itself. */
  selected?: string | null;
  disabled?: boolean;
  placeholder?: string;
  tooltip?: string;
  className?: string;
  "aria-label"?: string;
  /** Offers to choose nothing. */
  clearable?: boolean;
  onSelect?(id: string | null): void;
}

interface TreeDropdownSelectorState {
  tree: ItemTree;
  items: readonly TreeItem[];
  expanded: ReadonlySet<string>;
  filter: string;
  ownSelection: string | null;
  isOpen: boolean;
}

/** A drop-down whose entries lie within each other, such as the compartments of a cloud account. */
export class TreeDropdownSelector extends Component<
  TreeDropdownSelectorProperties,
  TreeDropdownSelectorState
> {
  override state: TreeDropdownSelectorState = {
    ...treeState(this.props.items),
    filter: "",
    ownSelection: null,
    isOpen: false,
  };

  private readonly boxRef = createRef<HTMLDivElement>();
  private readonly popupRef = createRef<Popup>();
  private readonly listRef = createRef<HTMLDivElement>();

  static getDerivedStateFromProps(
    { items }: TreeDropdownSelectorProperties,
    state: TreeDropdownSelectorState,
  ): Partial<TreeDropdownSelectorState> | null {
    if (items === state.items) return null;
    const fresh = treeState(items);
    const kept = [...state.expanded].filter((id) => fresh.expanded.has(id));
    return kept.length > 0 ? { ...fresh, expanded: new Set(kept) } : fresh;
  }

  override render(): ReactNode {
    const { className, clearable, disabled, placeholder = "Not selected", tooltip } = this.props;
    const { isOpen, tree } = this.state;
    const label = tree.pathLabel(this.selected);
    return (
      <>
        <div
          ref={this.boxRef}
          role="combobox"
          aria-label={this.props["aria-label"]}
          aria-expanded={isOpen}
          aria-haspopup="listbox"
          aria-disabled={disabled}
          tabIndex={disabled ? -1 : 0}
          className={classNames("vyr dropdown tree-dropdown", className, {
            disabled: disabled ?? false,
            open: isOpen,
          })}
          data-tooltip={tooltip}
          onClick={this.open}
          onKeyDown={onPress(this.open)}
        >
          <span className={classNames("ellipsis", !label && "placeholder")}>
            {label ?? placeholder}
          </span>
          {clearable && label && !isOpen && this.renderMark("Clear selection", this.clear)}
        </div>
        <Popup
          ref={this.popupRef}
          placement={ComponentPlacement.BottomLeft}
          showArrow={false}
          onOpen={this.handleOpen}
          onClose={this.handleClose}
        >
          {this.renderList()}
        </Popup>
      </>
    );
  }

  private get selected(): string | null {
    const { selected } = this.props;
    return selected === undefined ? this.state.ownSelection : selected;
  }

  private renderMark(title: string, act: () => void): ReactNode {
    return (
      <span
        role="button"
        tabIndex={0}
        className="mark"
        title={title}
        onClick={(event) => {
          event.stopPropagation();
          act();
        }}
        onKeyDown={onPress(act)}
      >
        ✕
      </span>
    );
  }

  private renderList(): ReactNode {
    const { expanded, filter, tree } = this.state;
    const rows = tree.rows(expanded, filter);
    return (
      <div onKeyDown={this.handleKey} onBlur={this.closeWithoutFocus}>
        <div className="tree-dropdown-header">
          <Input
            autoFocus
            value={filter}
            placeholder="Filter..."
            aria-label="Filter items"
            spellCheck={false}
            onChange={(_event, { value = "" }) =>
              this.setState({ filter: value, expanded: new Set(tree.parents) })
            }
          />
          {this.renderMark("Close", () => this.popupRef.current?.close(true))}
        </div>
        <div
          ref={this.listRef}
          role="listbox"
          aria-label={this.props["aria-label"]}
          className="tree-dropdown-list"
        >
          {rows.length > 0 ? rows.map(this.renderRow) : <p>No matching items</p>}
        </div>
      </div>
    );
  }

  /** The arrow keys lead from the filter into the rows and through them. Enter takes what was searched. */
  private handleKey = (event: KeyboardEvent): void => {
    const steps: Record<string, number> = {
      [KeyboardKeys.ArrowDown]: 1,
      [KeyboardKeys.ArrowUp]: -1,
    };
    const labels = [...(this.listRef.current?.querySelectorAll<HTMLElement>(".label") ?? [])];
    // Those above a match only show where it lies.
    const match = labels.find((label) => label.querySelector("b"));
    if (event.key === KeyboardKeys.Enter) match?.click();
    if (!(event.key in steps)) return;

    event.preventDefault();
    const current = labels.indexOf(document.activeElement as HTMLElement);
    const next = labels[Math.max(current + steps[event.key], 0)];
    (current < 0 && match ? match : next)?.focus();
  };

  /** The Tab key leads out of the list and back to the box. */
  private closeWithoutFocus = ({ currentTarget, relatedTarget }: FocusEvent): void => {
    if (!relatedTarget || currentTarget.contains(relatedTarget)) return;
    this.popupRef.current?.close(true);
  };

  private renderRow = ({ depth, hasChildren, isExpanded, item, match }: TreeRow): ReactNode => {
    const { id, label } = item;
    const isSelected = id === this.selected;
    const toggle = () => this.toggle(id);
    const choose = () => this.choose(id);
    const [start, end] = match ?? [0, 0];
    return (
      <div
        key={id}
        role="option"
        aria-selected={isSelected}
        className={classNames("tree-dropdown-row", isSelected && "selected")}
        style={{ paddingLeft: 4 + depth * 16 }}
      >
        {hasChildren ? (
          <span
            role="button"
            tabIndex={0}
            className="arrow"
            aria-label={isExpanded ? "Collapse" : "Expand"}
            onClick={toggle}
            onKeyDown={onPress(toggle)}
          >
            <Icon src={isExpanded ? IconGlyph.ChevronDown : IconGlyph.ChevronRight} />
          </span>
        ) : (
          <span className="arrow" />
        )}
        <span tabIndex={0} className="label ellipsis" onClick={choose} onKeyDown={onPress(choose)}>
          {label.slice(0, start)}
          {match && <b>{label.slice(start, end)}</b>}
          {label.slice(end)}
        </span>
      </div>
    );
  };

  private open = (): void => {
    const { isOpen } = this.state;
    const box = this.boxRef.current;
    if (!box || isOpen || this.props.disabled) return;
    this.popupRef.current?.open(box.getBoundingClientRect());
  };

  private handleOpen = (): void => {
    this.setState({ isOpen: true });
    const width = this.boxRef.current?.offsetWidth ?? 0;
    if (this.listRef.current) this.listRef.current.style.minWidth = `${width}px`;
    setTimeout(() =>
      this.listRef.current?.querySelector(".selected")?.scrollIntoView({ block: "nearest" }),
    );
  };

  private handleClose = (): void => {
    const { tree } = this.state;
    this.setState({ isOpen: false, filter: "", expanded: new Set(tree.parents) });
    this.boxRef.current?.focus();
  };

  private toggle(id: string): void {
    this.setState(({ expanded }) => {
      const others = [...expanded].filter((other) => other !== id);
      return { expanded: new Set(expanded.has(id) ? others : [...others, id]) };
    });
  }

  private clear = (): void => this.report(null);

  private choose(id: string): void {
    this.report(id);
    this.popupRef.current?.close(false);
  }

  private report(id: string | null): void {
    const { onSelect } = this.props;
    if (onSelect) onSelect(id);
    else this.setState({ ownSelection: id });
  }
}

function treeState(
  items: readonly TreeItem[],
): Pick<TreeDropdownSelectorState, "expanded" | "items" | "tree"> {
  const tree = new ItemTree(items);
  return { tree, items, expanded: new Set(tree.parents) };
}

/** Enter and the space bar do what a click does. */
function onPress(act: () => void): (event: KeyboardEvent) => void {
  return (event) => {
    if (event.key !== KeyboardKeys.Enter && event.key !== KeyboardKeys.Space) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  };
}
