import {
  type CSSProperties,
  cloneElement,
  createRef,
  type DragEvent,
  Fragment,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from "react";
import {
  ComponentPlacement,
  classNames,
  KeyboardEventType,
  KeyboardKeys,
  TabPosition,
} from "../base";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { nextEntry } from "./current-entry";
import { focusableElements } from "./focus";
import { Icon } from "./icon";
import type { IconGlyph } from "./icon-glyph";
import { Orientation } from "./layout";
import { Menu, MenuItem, type MenuItemProperties } from "./popups/menu";
import { TabStrip } from "./tab-strip";
import "./tabview.css";

export interface TabviewPage {
  /** Also the element id of the tab. */
  id: string;
  caption?: string;
  icon?: string | IconGlyph;
  tooltip?: string;
  /** What signs in the tab say, for those who can't see them. */
  state?: string;
  content?: ReactNode;
  /** Pages of one key share one content, which stays when the user goes from one to another. */
  contentKey?: string;
  /** Shown in the tab behind the caption, e.g. a close button. */
  auxiliary?: ReactElement<ComponentProperties>;
  canClose?: boolean;
}

export interface TabviewProperties extends ComponentProperties {
  pages: TabviewPage[];
  selectedId?: string;
  tabPosition?: TabPosition;
  /** The tabs share the length of the strip. */
  stretchTabs?: boolean;
  hideSingleTab?: boolean;
  showTabs?: boolean;
  canReorderTabs?: boolean;
  tabBorderWidth?: number;
  contentSeparatorWidth?: number;
  /** Shown behind the strip. */
  auxillary?: ReactElement;

  /** Closes pages. The tabs have a menu for that when it is given. */
  closeTabs?(ids: string[]): Promise<void>;
  canCloseTab?(id: string): Promise<boolean>;
  onSelectTab?(id: string): void;
  onMoveTab?(id: string, oldIndex: number, newIndex: number): void;
}

type CloseCommand = "closeTab" | "closeOthers" | "closeRight" | "closeAll";

const closeCommands: Record<CloseCommand, string> = {
  closeTab: "Close",
  closeOthers: "Close Others",
  closeRight: "Close to the Right",
  closeAll: "Close All",
};

const dragPrefix = "sourceid:";

/** Shows pages one at a time, with a strip of tabs to choose from. Its owner keeps the choice. */
export class Tabview extends ComponentBase<TabviewProperties> {
  private readonly areaRef = createRef<HTMLDivElement>();
  private readonly sliderRef = createRef<HTMLDivElement>();
  private readonly contentRef = createRef<HTMLDivElement>();
  private readonly menuRef = createRef<Menu>();

  private strip?: TabStrip;
  private readonly sizeObserver = new ResizeObserver(() => this.updateStrip());

  /** Where the keys lead that have chosen a page. */
  private keysLeadTo?: "tabs" | "content";

  constructor(props: TabviewProperties) {
    super(props);

    this.addHandledProperties(
      "pages",
      "selectedId",
      "tabPosition",
      "stretchTabs",
      "hideSingleTab",
      "showTabs",
      "canReorderTabs",
      "tabBorderWidth",
      "contentSeparatorWidth",
      "style",
      "auxillary",
      "closeTabs",
      "canCloseTab",
      "onSelectTab",
      "onMoveTab",
    );
    this.connectEvents("onKeyDown");
    if (props.canReorderTabs) {
      this.connectDragEvents();
    }
  }

  /** The page to show once some pages are closed. */
  static getSelectedPageId(
    remainingIds: readonly string[],
    currentId: string | undefined,
    closingIds: readonly string[],
    fallbackId?: string,
  ): string | undefined {
    if (remainingIds.length === 0 && fallbackId) return fallbackId;
    return currentId && !closingIds.includes(currentId) ? currentId : remainingIds.at(-1);
  }

  override componentDidMount(): void {
    this.sizeObserver.observe(this.contentRef.current!);
    this.updateStrip();
  }

  override componentDidUpdate(previous: TabviewProperties): void {
    this.updateStrip();
    if (this.props.selectedId === previous.selectedId) return;
    // The focus can have gone with the content before, and no key would lead on from there. Or it rests on
    // the tab before, since a click on another one leaves it where it is.
    const focused = document.activeElement;
    const isBehind = focused === document.body || focused?.parentElement === this.areaRef.current;
    const part = this.keysLeadTo ?? (isBehind && "tabs");
    if (part) this.moveFocus(part);
    this.keysLeadTo = undefined;
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.sizeObserver.disconnect();
    this.strip?.dispose();
  }

  override render(): ReactNode {
    const { contentSeparatorWidth = 0, hideSingleTab, pages, selectedId, style } = this.props;
    const { showTabs = true, tabBorderWidth = 0, tabPosition = TabPosition.Top } = this.props;
    const { onDrop } = this.props;
    const sizes = {
      "--tabItem-border-width": `${tabBorderWidth}px`,
      "--content-separator-width": `${contentSeparatorWidth}px`,
    } as CSSProperties;
    const strip = showTabs && (!hideSingleTab || pages.length > 1) && this.renderStrip();
    const selected = this.selectedPage;

    return (
      <Container
        className={this.getEffectiveClassNames(["tabview", tabPosition])}
        orientation={orientations[tabPosition]}
        style={{ ...style, ...sizes }}
        {...this.unhandledProperties}
      >
        {strip}
        <Container
          innerRef={this.contentRef}
          className="tabContent"
          role={strip ? "tabpanel" : undefined}
          aria-label={strip ? selected?.caption : undefined}
          orientation={Orientation.TopDown}
          {...(onDrop && this.contentDropHandlers)}
        >
          {/* With the key, pages of the same kind don't inherit each other's state. */}
          <Fragment key={selected?.contentKey ?? selectedId}>{selected?.content}</Fragment>
        </Container>
      </Container>
    );
  }

  private renderStrip(): ReactNode {
    const { auxillary, canReorderTabs, closeTabs, pages, stretchTabs = true } = this.props;
    const { tabPosition = TabPosition.Top } = this.props;
    const isHorizontal = tabPosition === TabPosition.Top || tabPosition === TabPosition.Bottom;
    const orientation = isHorizontal ? Orientation.LeftToRight : Orientation.TopDown;

    return (
      <Container className="tabAreaContainer" orientation={orientation} fixedScrollbars={false}>
        <div className="scrollable">
          <Container
            innerRef={this.areaRef}
            role="tablist"
            className={stretchTabs ? "tabArea stretched" : "tabArea"}
            orientation={orientation}
            fixedScrollbars={false}
            {...(canReorderTabs && { onDragOver: acceptDrop, onDrop: this.handleTabDrop })}
          >
            {pages.map((page) => this.renderTab(page))}
          </Container>
          <div className="scrollbar">
            <div ref={this.sliderRef} className="slider" />
          </div>
        </div>
        {auxillary && <div className="auxillary">{auxillary}</div>}
        {closeTabs && (
          <Menu
            ref={this.menuRef}
            id="tabMenu"
            placement={ComponentPlacement.BottomLeft}
            isItemDisabled={({ id }, payload) =>
              pagesToClose(id as CloseCommand, pages, payload as string).length === 0
            }
            onItemClick={this.handleMenuItem}
          >
            {Object.entries(closeCommands).map(([command, title]) => (
              <MenuItem key={command} id={command} command={{ command, title }} />
            ))}
          </Menu>
        )}
      </Container>
    );
  }

  private renderTab({ auxiliary, caption, icon, id, state, tooltip }: TabviewPage): ReactNode {
    const { canReorderTabs, pages, selectedId } = this.props;
    const isSelected = id === selectedId;
    const isTabStop = isSelected || (id === pages[0].id && !this.selectedPage);

    return (
      <Button
        key={id}
        id={id}
        role="tab"
        aria-selected={isSelected}
        aria-label={state ? `${caption}, ${state}` : undefined}
        tabIndex={isTabStop ? 0 : -1}
        className={classNames("tabItem", auxiliary && "hasAuxillary", isSelected && "selected")}
        data-tooltip={tooltip}
        draggable={canReorderTabs}
        onMouseDown={this.handleTabPress}
        onClick={this.handleTabClick}
        onContextMenu={this.handleTabContextMenu}
        {...(canReorderTabs && {
          onDragEnter: this.handleTabDrag,
          onDragOver: this.handleTabDrag,
          onDrop: this.handleTabDrop,
        })}
      >
        {icon && <Icon src={icon} data-tooltip="inherit" />}
        {caption && (
          <span className="tabCaption" data-tooltip={tooltip ? "inherit" : "expand"}>
            {caption}
          </span>
        )}
        {auxiliary && (
          <span id="auxillary" aria-hidden data-tooltip="inherit">
            {/* For the pointer only: the Tab key would stop at it in every tab. */}
            {cloneElement(auxiliary, { tabIndex: undefined })}
          </span>
        )}
      </Button>
    );
  }

  private updateStrip(): void {
    const { current: area } = this.areaRef;
    const { current: slider } = this.sliderRef;
    if (!area || !slider) {
      this.strip?.dispose();
      this.strip = undefined;
      return;
    }

    this.strip ??= new TabStrip(area, slider);
    this.strip.layout();
    if (this.selectedTab) {
      this.strip.reveal(this.selectedTab);
    }
  }

  private get selectedPage(): TabviewPage | undefined {
    return this.props.pages.find(({ id }) => id === this.props.selectedId);
  }

  private get selectedTab(): HTMLElement | null | undefined {
    return this.areaRef.current?.querySelector<HTMLElement>(":scope > .selected");
  }

  /** Arrows, Home and End go through the tabs; Ctrl and a page key do so from the content too. */
  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    const { altKey, ctrlKey, defaultPrevented, shiftKey } = event;
    const isOnTab = (event.target as Element).parentElement === this.areaRef.current;
    const isTaken = defaultPrevented || altKey || shiftKey || !this.areaRef.current;
    if (type !== KeyboardEventType.Down || isTaken || (!ctrlKey && !isOnTab)) return true;

    const { onSelectTab, pages, selectedId, tabPosition = TabPosition.Top } = this.props;
    const isHorizontal = tabPosition === TabPosition.Top || tabPosition === TabPosition.Bottom;
    const pageKeys: Record<string, string> = isHorizontal
      ? { PageUp: KeyboardKeys.ArrowLeft, PageDown: KeyboardKeys.ArrowRight }
      : { PageUp: KeyboardKeys.ArrowUp, PageDown: KeyboardKeys.ArrowDown };
    const key = ctrlKey ? pageKeys[event.key] : event.key in pageKeys ? undefined : event.key;
    const next =
      key &&
      nextEntry(key, pages.indexOf(this.selectedPage!), {
        count: pages.length,
        isHorizontal,
        isRound: true,
      });
    if (typeof next !== "number") return true;

    event.preventDefault();
    event.stopPropagation();
    if (pages[next].id !== selectedId) {
      // Whoever goes on among the tabs uses the arrows.
      this.keysLeadTo = ctrlKey ? "content" : "tabs";
      onSelectTab?.(pages[next].id);
    }
    return false;
  }

  private moveFocus(part: "tabs" | "content"): void {
    const content = this.contentRef.current!;
    if (part === "content" && content.contains(document.activeElement)) return;

    const field = part === "content" ? focusableElements(content)[0] : undefined;
    (field ?? this.selectedTab)?.focus({ preventScroll: true });
  }

  private handleTabPress = (event: MouseEvent): void => {
    // A button inside the tab, e.g. to close it, is not the tab.
    const isOnTab = (event.target as Element).closest(".button") === event.currentTarget;
    if (event.button === 0 && isOnTab) {
      this.keysLeadTo = undefined;
      this.props.onSelectTab?.(event.currentTarget.id);
    }
    if (event.button === 1) {
      event.preventDefault();
      void this.closePages(pagesToClose("closeTab", this.props.pages, event.currentTarget.id));
    }
  };

  /** Clicks of the pointer were handled when it went down: these come from keys and from code. */
  private handleTabClick = (event: { currentTarget: EventTarget; detail?: number }): void => {
    if (!event.detail) {
      this.props.onSelectTab?.((event.currentTarget as Element).id);
    }
  };

  private handleTabContextMenu = (event: MouseEvent): void => {
    const { pages } = this.props;
    const { id } = event.currentTarget;
    event.preventDefault();
    this.menuRef.current?.close();
    if (pages.some((page) => page.id === id) && pages.some((page) => page.canClose)) {
      this.menuRef.current?.openFor(event, id);
    }
  };

  private handleMenuItem = (
    { id }: MenuItemProperties,
    _altActive: boolean,
    payload: unknown,
  ): boolean => {
    void this.closePages(pagesToClose(id as CloseCommand, this.props.pages, payload as string));
    return true;
  };

  private async closePages(ids: string[]): Promise<void> {
    const { canCloseTab, closeTabs } = this.props;
    const closing: string[] = [];
    for (const id of ids) {
      if (!canCloseTab || (await canCloseTab(id))) {
        closing.push(id);
      }
    }
    await closeTabs?.(closing);
  }

  private handleTabDrag = (event: DragEvent): void => {
    const page = this.draggedPage(event);
    event.preventDefault();
    event.dataTransfer.dropEffect = page && page.id !== event.currentTarget.id ? "move" : "none";
  };

  private handleTabDrop = (event: DragEvent): void => {
    const { onMoveTab, pages } = this.props;
    const page = this.draggedPage(event);
    const target = pages.findIndex(({ id }) => id === event.currentTarget.id);
    const newIndex = target < 0 ? pages.length - 1 : target;
    const oldIndex = page ? pages.indexOf(page) : -1;
    event.preventDefault();
    if (page && oldIndex !== newIndex) {
      pages.splice(newIndex, 0, ...pages.splice(oldIndex, 1));
      onMoveTab?.(page.id, oldIndex, newIndex);
    }
  };

  /** Only the type of a dragged entry can be read on the way, and browsers write it in lower case. */
  private draggedPage({ dataTransfer }: DragEvent): TabviewPage | undefined {
    const [item] = dataTransfer.items;
    if (item?.kind !== "string" || !item.type.startsWith(dragPrefix)) return undefined;
    const sourceId = item.type.slice(dragPrefix.length).toLowerCase();
    return this.props.pages.find(({ id }) => id.toLowerCase() === sourceId);
  }

  private readonly contentDropHandlers = {
    onDragEnter: (event: DragEvent): void => {
      event.stopPropagation();
      event.currentTarget.classList.add("dropTarget");
    },
    onDragLeave: (event: DragEvent): void => {
      event.stopPropagation();
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) {
        event.currentTarget.classList.remove("dropTarget");
      }
    },
    onDragOver: (event: DragEvent): void => {
      event.stopPropagation();
      event.preventDefault();
    },
    onDrop: (event: DragEvent, props: Readonly<ComponentProperties>): void => {
      event.stopPropagation();
      event.preventDefault();
      event.currentTarget.classList.remove("dropTarget");
      this.props.onDrop?.(event, props);
    },
  };
}

const orientations: Record<TabPosition, Orientation> = {
  [TabPosition.Top]: Orientation.TopDown,
  [TabPosition.Right]: Orientation.RightToLeft,
  [TabPosition.Bottom]: Orientation.BottomUp,
  [TabPosition.Left]: Orientation.LeftToRight,
};

function acceptDrop(event: DragEvent): void {
  event.preventDefault();
}

/** What a menu command closes, asked for on one page. */
function pagesToClose(command: CloseCommand, pages: TabviewPage[], id: string): string[] {
  const index = pages.findIndex((page) => page.id === id);
  if (command !== "closeAll" && !pages[index]?.canClose) return [];

  const isMeant: Record<CloseCommand, (position: number) => boolean> = {
    closeTab: (position) => position === index,
    closeOthers: (position) => position !== index,
    closeRight: (position) => position > index,
    closeAll: () => true,
  };

  return pages
    .filter((page, position) => page.canClose && isMeant[command](position))
    .map((page) => page.id);
}
