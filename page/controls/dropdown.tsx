import {
  cloneElement,
  createRef,
  type FocusEvent,
  type KeyboardEvent,
  type ReactElement,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
} from "react";
import {
  ComponentPlacement,
  classNames,
  DropdownVariant,
  elementChildren,
  FocusEventType,
  KeyboardKeys,
} from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { isPointing, nextEntry, TypedText } from "./current-entry";
import { Divider } from "./divider";
import { DropdownItem, type DropdownItemProperties, PictureAndCaption } from "./dropdown-item";
import { Label } from "./label";
import { ContentAlignment } from "./layout";
import { LongList } from "./long-list";
import { Popup } from "./popups/popup";
import { TagInput } from "./tag-input";
import "./dropdown.css";

export interface DropdownProperties extends ComponentProperties {
  /** The ids of the chosen entries: always a set if several can be chosen. */
  selection?: string | Set<string>;
  /** The entry that the list marks as the default. */
  defaultId?: string;
  /** Adds an entry that clears the selection. */
  optional?: boolean;
  showDescription?: boolean;
  /** The closed view shows only the picture of the chosen entry. */
  iconOnly?: boolean;
  /** Stands in the closed view in place of the chosen entry. */
  selectedContent?: ReactElement;
  multiSelect?: boolean;
  withoutArrow?: boolean;
  placeholder?: string;
  variant?: DropdownVariant;
  autoFocus?: boolean;

  /**
   * `final` is true when the user chose an entry, and false when a tag came or went. The selection
   * is the complete new one.
   */
  onSelect?(final: boolean, selection: Set<string>, payload?: unknown): void;
  /** The list was dismissed, or the focus went elsewhere. */
  onCancel?(): void;
}

interface DropdownState {
  /** The highlighted entry. */
  selectedId?: string;
  /** The entry whose description is shown. */
  hotId?: string;
}

type Entry = ReactElement<DropdownItemProperties>;

const entryHeight = 24;

/** Lets the user pick one entry of a list, or several. Its owner keeps the selection. */
export class Dropdown extends ComponentBase<DropdownProperties, DropdownState> {
  /** Where the mouse was last pressed: a press on the list must not count as leaving. */
  static lastClickTarget: Element | null = null;

  /** Notes each press of the mouse. Called once, by `installControls`. */
  static initialize(): void {
    const notePress = ({ target }: Event) => {
      Dropdown.lastClickTarget = target as Element;
    };
    document.addEventListener("mousedown", notePress, { capture: true });
  }

  override state: DropdownState = {};

  private readonly viewRef = createRef<HTMLDivElement>();
  private readonly listRef = createRef<HTMLDivElement>();
  private readonly popupRef = createRef<Popup>();

  /** The keyboard's place among the entries, -1 for none. */
  private currentSelectionIndex = -1;
  private selectionIndexBackup = -1;

  private readonly entriesRef = createRef<LongList>();
  private readonly typed = new TypedText();

  constructor(props: DropdownProperties) {
    super(props);

    this.addHandledProperties(
      "selection",
      "defaultId",
      "optional",
      "showDescription",
      "iconOnly",
      "selectedContent",
      "multiSelect",
      "withoutArrow",
      "placeholder",
      "variant",
      "autoFocus",
    );
    this.connectEvents("onFocus", "onBlur");
  }

  override componentDidMount(): void {
    this.currentSelectionIndex = this.firstChosenIndex;
    if (this.props.autoFocus) {
      setTimeout(() => this.viewRef.current?.focus());
    }
  }

  override componentDidUpdate(previous: DropdownProperties): void {
    const { multiSelect, selection } = this.props;
    if (!multiSelect && firstOf(selection) !== firstOf(previous.selection)) {
      // Otherwise the next arrow key would start from an entry that is no longer chosen.
      this.currentSelectionIndex = this.firstChosenIndex;
      this.selectionIndexBackup = this.currentSelectionIndex;
    }

    const view = this.viewRef.current;
    if (this.isListOpen) {
      if (view) {
        this.popupRef.current?.updatePosition(view.getBoundingClientRect());
      }
    } else if (view?.classList.contains("manualFocus")) {
      view.classList.remove("manualFocus");
      view.focus();
    }
  }

  /** Closes the list. */
  close(cancelled = false): void {
    this.popupRef.current?.close(cancelled);
  }

  override render(): ReactNode {
    const { id, showDescription, variant } = this.props;
    const variantClass = variant === DropdownVariant.AiryDropdown && "airyDropdown";

    return (
      <>
        {this.props.multiSelect ? this.renderTags() : this.renderChoice()}
        <Popup
          ref={this.popupRef}
          id={id && `${id}Popup`}
          className={classNames("dropdownList", variantClass)}
          placement={ComponentPlacement.BottomLeft}
          showArrow={false}
          innerRef={this.listRef}
          onOpen={this.handleListOpen}
          onClose={this.handleListClose}
        >
          {this.renderEntries()}
          {showDescription && (
            <>
              <Divider className="dropdownDivider" thickness={1} />
              <Label className="dropdownDescription" wrap caption={this.description} />
            </>
          )}
        </Popup>
      </>
    );
  }

  protected override handleFocusEvent(type: FocusEventType, event: FocusEvent): boolean {
    const view = event.currentTarget;
    if (type === FocusEventType.Focus) {
      view.classList.add("manualFocus");
      return true;
    }

    view.classList.remove("manualFocus");
    const pressed = Dropdown.lastClickTarget;
    if (!pressed?.isConnected || !pressed.closest(".dropdownList")) {
      if (this.isListOpen) {
        this.close(true);
      } else {
        this.handleListClose(true);
      }
    }

    return true;
  }

  private renderTags(): ReactNode {
    const tags = this.entries
      .filter((entry) => this.selection.has(entry.props.id ?? ""))
      .map(({ props }) => ({
        id: props.id ?? "",
        caption: props.caption ?? "",
        picture: props.picture && cloneElement(props.picture),
        style: props.tagStyle,
      }));

    return (
      <TagInput
        innerRef={this.viewRef}
        className={this.viewClasses}
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={false}
        aria-disabled={this.props.disabled || undefined}
        tabIndex={0}
        tags={tags}
        removable={false}
        onClick={this.handleViewClick}
        onKeyDown={this.handleViewKeyDown}
        onAdd={this.handleTagAdd}
        onRemove={this.handleTagRemove}
        {...this.unhandledProperties}
      >
        {tags.length === 0 && this.renderPlaceholder()}
      </TagInput>
    );
  }

  private renderChoice(): ReactNode {
    return (
      <Container
        innerRef={this.viewRef}
        className={this.viewClasses}
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={false}
        aria-disabled={this.props.disabled || undefined}
        tabIndex={0}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        data-tooltip="inherit"
        onClick={this.handleViewClick}
        onKeyDown={this.handleViewKeyDown}
        {...this.unhandledProperties}
      >
        {this.selection.size > 0 ? this.renderChosenEntry() : this.renderPlaceholder()}
      </Container>
    );
  }

  private renderChosenEntry(): ReactNode {
    const { iconOnly, selectedContent } = this.props;
    if (selectedContent) return selectedContent;

    const { caption, picture } = this.entries[this.firstChosenIndex]?.props ?? {};

    return picture ? (
      <PictureAndCaption
        picture={picture}
        caption={iconOnly ? undefined : caption}
        tooltip="inherit"
      />
    ) : (
      <Label className="ellipsis" data-tooltip="inherit" caption={caption} />
    );
  }

  private renderPlaceholder(): ReactNode {
    const { placeholder } = this.props;

    return (
      placeholder && <Label className="placeholder" data-tooltip="inherit" caption={placeholder} />
    );
  }

  private renderEntries(): ReactNode {
    const { entries } = this;
    if (entries.length === 0 && !this.props.optional) {
      return <Label className="emptyList" caption="No entries" />;
    }

    const { selectedId } = this.state;
    return (
      <>
        {this.props.optional && (
          <DropdownItem
            id="empty"
            caption="empty"
            role="option"
            aria-selected={this.selection.size === 0}
            selected={this.selection.has("empty") || selectedId === "empty"}
            {...this.entryHandlers}
          />
        )}
        <LongList
          ref={this.entriesRef}
          count={entries.length}
          entryHeight={entryHeight}
          renderEntry={(index) => this.renderEntry(entries[index], index)}
        />
      </>
    );
  }

  private renderEntry(entry: Entry, index: number): ReactNode {
    const { defaultId, multiSelect } = this.props;
    const { className, id } = entry.props;

    return cloneElement(entry, {
      ...this.entryHandlers,
      role: "option",
      "aria-selected": this.selection.has(id ?? ""),
      key: id ?? `entry ${index}`,
      className: classNames(className, id !== undefined && id === defaultId && "default"),
      selected: id !== undefined && id === this.state.selectedId,
      checked: multiSelect ? this.selection.has(id ?? "") : undefined,
    });
  }

  private get entries(): Entry[] {
    return elementChildren(this.props.children) as Entry[];
  }

  private get selection(): Set<string> {
    return selectionSet(this.props.selection);
  }

  private get firstChosenIndex(): number {
    const id = firstOf(this.props.selection);
    return id === undefined ? -1 : this.entries.findIndex((entry) => entry.props.id === id);
  }

  private get isListOpen(): boolean {
    return this.popupRef.current?.isOpen ?? false;
  }

  private get description(): string {
    const id = this.state.hotId ?? firstOf(this.props.selection);
    return this.entries.find((entry) => entry.props.id === id)?.props.description ?? "";
  }

  private get viewClasses(): string {
    const { disabled, multiSelect, variant, withoutArrow } = this.props;

    return this.getEffectiveClassNames([
      "dropdown",
      variant === DropdownVariant.AiryDropdown && "airyDropdown",
      this.classFromProperty(withoutArrow, "withoutArrow"),
      this.classFromProperty(multiSelect, "multiSelect"),
      this.classFromProperty(disabled, "disabled"),
    ]);
  }

  /**
   * On the way to one of several, the letters would choose others. In a title, the first one would lead to
   * another page, and the next ones would be typed there.
   */
  private get opensForLetters(): boolean {
    const { multiSelect, variant } = this.props;
    return multiSelect === true || variant === DropdownVariant.AiryDropdown;
  }

  private openList(): void {
    const view = this.viewRef.current;
    this.selectionIndexBackup = this.currentSelectionIndex;
    if (view) {
      this.popupRef.current?.open(view.getBoundingClientRect(), { backgroundOpacity: 0 });
    }
  }

  private handleListOpen = (): void => {
    const view = this.viewRef.current;
    const list = this.listRef.current;
    if (!view || !list) return;

    list.role = "listbox";
    list.ariaLabel = view.ariaLabel;
    if (this.props.multiSelect) list.ariaMultiSelectable = "true";
    view.ariaExpanded = "true";
    view.ariaControlsElements = [list];
    list.style.width = `${view.getBoundingClientRect().width}px`;
    list.classList.add("manualFocus");
    view.classList.add("manualFocus");

    // The closed view keeps the focus, and with it the keys, also when a press beside the list closes it.
    list.closest(".portal")?.addEventListener("mousedown", (event) => event.preventDefault());
    this.highlightCurrentEntry();
  };

  private handleListClose = (cancelled: boolean): void => {
    if (cancelled) {
      if (!this.props.multiSelect) {
        this.currentSelectionIndex = this.selectionIndexBackup;
      }
      this.props.onCancel?.();
    }
    const view = this.viewRef.current;
    view?.classList.remove("manualFocus");
    if (view) {
      view.ariaExpanded = "false";
      view.ariaControlsElements = null;
      view.ariaActiveDescendantElement = null;
    }
  };

  private toggleSelectedItem(id: string, final: boolean, payload?: unknown): void {
    const { multiSelect, onSelect, optional } = this.props;

    const selection = multiSelect ? new Set(this.selection) : new Set<string>();
    if (optional && id === "empty") {
      selection.clear();
    } else if (!selection.delete(id)) {
      selection.add(id);
    }
    onSelect?.(final, selection, payload);
  }

  private handleEntryMove = (event: ReactMouseEvent, props: DropdownItemProperties): void => {
    if (props.id === this.state.selectedId || !isPointing(event)) return;

    this.currentSelectionIndex = this.entries.findIndex((entry) => entry.props.id === props.id);
    this.setState({ selectedId: props.id });
    if (this.props.showDescription) {
      this.setState({ hotId: props.id });
    }
  };

  private handleEntryLeave = (_event: ReactMouseEvent, { id }: DropdownItemProperties): void => {
    // The keys may have gone on, and scrolled this entry away from a resting pointer.
    if (id !== this.state.selectedId) return;

    this.setState({ selectedId: undefined });
    if (this.props.showDescription) {
      this.setState({ hotId: id });
    }
  };

  private handleEntryClick = (_event: ReactMouseEvent, props: DropdownItemProperties): void => {
    if (props.id !== undefined) {
      this.viewRef.current?.setAttribute("value", props.id);
      this.toggleSelectedItem(props.id, true, props.payload);
    }
    if (!this.props.multiSelect) {
      this.close();
    }
  };

  private readonly entryHandlers = {
    onMouseMove: this.handleEntryMove,
    onMouseLeave: this.handleEntryLeave,
    onClick: this.handleEntryClick,
  };

  private handleViewClick = (): void => this.openList();

  private handleViewKeyDown = (event: KeyboardEvent): void => {
    // With Ctrl a key is meant for the window, to run a script for one.
    if ((event.ctrlKey || event.metaKey) && !this.isListOpen) return;
    switch (event.key) {
      case KeyboardKeys.Enter:
      case KeyboardKeys.Space: {
        // A key still held from opening the list chooses nothing, a space may belong to a name.
        if (event.repeat || this.goToEntry(event)) break;
        if (this.isListOpen) {
          this.chooseFromOpenList();
        } else {
          this.openList();
        }
        break;
      }

      case KeyboardKeys.Tab: {
        if (this.isListOpen) {
          this.selectionIndexBackup = this.currentSelectionIndex;
          this.close(true);
        }
        return;
      }

      case "Delete": {
        // The entry that clears the selection is none of those that the arrows go through.
        if (!this.props.optional) return;
        this.toggleSelectedItem("empty", true);
        break;
      }

      default: {
        if (event.altKey && isUpOrDown(event) && !this.isListOpen) this.openList();
        else if (!this.goToEntry(event)) return;
      }
    }

    event.preventDefault();
    event.stopPropagation();
  };

  /** Goes where a key leads, or to what begins with the typed text. A closed drop-down mostly chooses it at once. */
  private goToEntry(event: KeyboardEvent): boolean {
    const { entries } = this;
    const count = entries.length;
    const captionOf = (index: number) => entries[index].props.caption;
    const from =
      this.currentSelectionIndex < 0 ? this.firstChosenIndex : this.currentSelectionIndex;
    const found =
      nextEntry(event.key, from, { count, isRound: true }) ??
      this.typed.find(event.nativeEvent, from, { count, captionOf });
    if (found === undefined) return false;

    const isArrow = isUpOrDown(event);
    if (!this.isListOpen && !isArrow && this.opensForLetters) {
      this.openList();
      this.currentSelectionIndex = found;
    } else {
      this.currentSelectionIndex = found;
      if (!this.isListOpen && (isArrow || found !== from)) this.chooseCurrentEntry();
    }
    this.highlightCurrentEntry();
    return true;
  }

  private chooseFromOpenList(): void {
    this.selectionIndexBackup = this.currentSelectionIndex;
    if (!this.props.multiSelect) {
      this.close();
    }
    this.chooseCurrentEntry();
  }

  private chooseCurrentEntry(): void {
    const { id, payload } = this.entries[this.currentSelectionIndex]?.props ?? {};
    if (id !== undefined) {
      this.toggleSelectedItem(id, true, payload);
    }
  }

  private highlightCurrentEntry(): void {
    const selectedId = this.entries[this.currentSelectionIndex]?.props.id;
    this.setState({ selectedId }, () => {
      this.entriesRef.current?.reveal(this.currentSelectionIndex);
      if (this.viewRef.current && this.isListOpen) {
        this.viewRef.current.ariaActiveDescendantElement =
          this.listRef.current?.querySelector(".dropdownItem.selected") ?? null;
      }
    });
  }

  private handleTagAdd = (caption: string): void => {
    const entry = this.entries.find((candidate) => candidate.props.caption === caption);
    if (entry?.props.id !== undefined) {
      this.toggleSelectedItem(entry.props.id, false, entry.props.payload);
    }
  };

  private handleTagRemove = (id: string): void => this.toggleSelectedItem(id, false);
}

const isUpOrDown = ({ key }: KeyboardEvent) =>
  key === KeyboardKeys.ArrowDown || key === KeyboardKeys.ArrowUp;

function selectionSet(selection?: string | Set<string>): Set<string> {
  return typeof selection === "string" ? new Set([selection]) : (selection ?? new Set());
}

function firstOf(selection?: string | Set<string>): string | undefined {
  return selectionSet(selection).values().next().value;
}
