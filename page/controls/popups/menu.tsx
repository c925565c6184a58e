import {
  cloneElement,
  createRef,
  type ReactElement,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
} from "react";
import { ComponentPlacement, elementChildren, hasNativeMenus, KeyboardKeys } from "../../base";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { isPointing, nextEntry, TypedText } from "../current-entry";
import { Divider } from "../divider";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Label } from "../label";
import { Orientation } from "../layout";
import {
  ensureNativeMenuHandlerRegistered,
  handleNativeMenuEvent,
  NativeMenu,
} from "./native-menu";
import {
  findLeafOpenMenu,
  findRootOpenMenu,
  listenForOpenMenus,
  menuStack,
  type OpenMenu,
  removeFromMenuStack,
} from "./open-menus";
import { Popup } from "./popup";
import type { PortalOptions } from "./portal";
import "./menu.css";

/** What an entry shows and stands for. The title "-" makes a separator. */
export interface MenuCommand {
  title: string;
  command: string;
}

export interface MenuItemProperties extends ComponentProperties {
  command?: MenuCommand;
  /** Shown instead of `command` while the Alt key is held. */
  altCommand?: MenuCommand;
  icon?: string | IconGlyph;
  checked?: boolean;
  active?: boolean;
  /** Shown by native menus only. */
  accelerator?: string;
  subMenuPlacement?: ComponentPlacement;
  /** Opens the sub-menu by a click instead of by the pointer resting on the entry. */
  subMenuShowOnClick?: boolean;

  onItemClick?(props: Readonly<MenuItemProperties>, altActive: boolean): unknown;
  onItemMouseEnter?(event: ReactMouseEvent, props: Readonly<MenuItemProperties>): void;
  onItemMouseLeave?(event: ReactMouseEvent, props: Readonly<MenuItemProperties>): void;
  onSubMenuOpen?(props: Readonly<MenuItemProperties>): void;
  onSubMenuClose?(props: Readonly<MenuItemProperties>): void;
}

interface MenuItemState {
  altActive: boolean;
  subMenuOpen: boolean;
}

/** An entry of a menu. Children make it a sub-menu. */
export class MenuItem extends ComponentBase<MenuItemProperties, MenuItemState> {
  override state: MenuItemState = { altActive: false, subMenuOpen: false };

  private readonly rowRef = createRef<HTMLDivElement>();
  private isPointedAt = false;
  private readonly subMenuRef = createRef<Menu>();

  constructor(props: MenuItemProperties) {
    super(props);

    this.addHandledProperties(
      "command",
      "altCommand",
      "icon",
      "checked",
      "disabled",
      "active",
      "accelerator",
      "subMenuPlacement",
      "subMenuShowOnClick",
      "onItemMouseEnter",
      "onItemMouseLeave",
      "onSubMenuOpen",
      "onSubMenuClose",
    );
  }

  openSubMenu(activateFirst: boolean): void {
    if (this.rowRef.current) {
      this.subMenuRef.current?.open(this.rowRef.current.getBoundingClientRect(), activateFirst);
    }
  }

  closeSubMenu(): void {
    this.subMenuRef.current?.close();
  }

  click(event: Event | ReactMouseEvent): void {
    if (this.props.disabled) return;

    event.stopPropagation();
    if (this.props.subMenuShowOnClick) {
      this.openSubMenu(false);
    }
    this.props.onItemClick?.(this.props, this.state.altActive);
  }

  override render(): ReactNode {
    const { active, altCommand, checked, children, command, disabled, icon, id } = this.props;
    const { altActive, subMenuOpen } = this.state;
    if (command?.title === "-") {
      return (
        <Divider
          id={id}
          className={this.getEffectiveClassNames([
            "menuItem",
            "separator",
            disabled !== false && "disabled",
          ])}
          thickness={1}
        />
      );
    }

    const hasSubMenu = elementChildren(children).length > 0;

    return (
      <>
        <Container
          innerRef={this.rowRef}
          role={checked === undefined ? "menuitem" : "menuitemcheckbox"}
          aria-checked={checked}
          aria-disabled={disabled || undefined}
          aria-haspopup={hasSubMenu || undefined}
          aria-expanded={hasSubMenu ? subMenuOpen : undefined}
          className={this.getEffectiveClassNames([
            "menuItem",
            this.classFromProperty(disabled, "disabled"),
            this.classFromProperty(active, "active"),
            hasSubMenu && "submenu",
          ])}
          fixedScrollbars={false}
          {...this.unhandledProperties}
          onMouseMove={this.handleMouseMove}
          onMouseLeave={this.handleMouseLeave}
          onClick={this.handleClick}
        >
          <Icon src={checked ? IconGlyph.Check : icon} />
          <Label caption={altActive && altCommand ? altCommand.title : command?.title} />
        </Container>
        {hasSubMenu && this.renderSubMenu()}
      </>
    );
  }

  private renderSubMenu(): ReactNode {
    const { children, id = "", subMenuPlacement = ComponentPlacement.RightTop } = this.props;

    return (
      <Menu
        ref={this.subMenuRef}
        id={`${id}Submenu`}
        className="submenu"
        placement={subMenuPlacement}
        // The host shows a native menu as a whole; this one belongs to a menu in the page.
        useNativeMenu={false}
        onItemClick={this.handleSubMenuItemClick}
        onMenuBack={this.handleSubMenuBack}
        onOpen={this.handleSubMenuOpen}
        onClose={this.handleSubMenuClose}
      >
        {children}
      </Menu>
    );
  }

  private handleMouseMove = (event: ReactMouseEvent): void => {
    // The keys may have gone to another entry since.
    const isKnown = this.isPointedAt && this.props.active !== false;
    if (isKnown || !isPointing(event)) return;

    this.isPointedAt = true;
    this.rowRef.current?.classList.add("active");
    if (!this.props.disabled && !this.props.subMenuShowOnClick) {
      this.openSubMenu(false);
    }
    this.props.onItemMouseEnter?.(event, this.props);
  };

  private handleMouseLeave = (event: ReactMouseEvent): void => {
    this.isPointedAt = false;
    this.rowRef.current?.classList.remove("active");
    this.props.onItemMouseLeave?.(event, this.props);
  };

  private handleClick = (event: ReactMouseEvent): void => this.click(event);

  private handleSubMenuItemClick = (props: MenuItemProperties, altActive: boolean): boolean => {
    if (this.props.disabled) return false;
    this.props.onItemClick?.(props, altActive);
    return true;
  };

  private handleSubMenuBack = (): void => this.closeSubMenu();

  private handleSubMenuOpen = (): void => {
    this.setState({ subMenuOpen: true });
    this.props.onSubMenuOpen?.(this.props);
  };

  private handleSubMenuClose = (): void => {
    this.setState({ subMenuOpen: false });
    this.props.onSubMenuClose?.(this.props);
  };
}

export interface MenuProperties extends ComponentProperties {
  placement?: ComponentPlacement;
  orientation?: Orientation;
  /** False keeps the menu in the page, even where the host has native ones. */
  useNativeMenu?: boolean;

  /** An answer of false keeps the menu open, as does a promise until it resolves to true. */
  onItemClick?(props: Readonly<MenuItemProperties>, altActive: boolean, payload: unknown): unknown;
  isItemDisabled?(props: Readonly<MenuItemProperties>, payload: unknown): boolean;
  /** Replaces the command of an entry for this showing. */
  customCommand?(props: Readonly<MenuItemProperties>, payload: unknown): MenuCommand | undefined;
  onOpen?(props: Readonly<MenuProperties>): void;
  onClose?(cancelled: boolean, props: Readonly<MenuProperties>): void;
  /** The user goes back from a sub-menu to the menu it belongs to. */
  onMenuBack?(): void;
}

interface MenuState {
  activeItemIndex: number;
  payload: unknown;
  open: boolean;
}

/**
 * A popup or context menu of `MenuItem` elements. The host shows it natively where it can,
 * otherwise it is drawn in the page; its owner hears the same in both cases.
 */
export class Menu extends ComponentBase<MenuProperties, MenuState> implements OpenMenu {
  // What concerns all menus of the page lies in files of its own.
  static readonly initialize = listenForOpenMenus;
  static readonly menuStack = menuStack;
  static readonly findRootOpenMenu = findRootOpenMenu;
  static readonly findLeafOpenMenu = findLeafOpenMenu;
  static readonly removeFromMenuStack = removeFromMenuStack;
  static readonly ensureNativeMenuHandlerRegistered = ensureNativeMenuHandlerRegistered;
  static readonly handleNativeMenuEvent = handleNativeMenuEvent;

  override state: MenuState = { activeItemIndex: -1, payload: undefined, open: false };

  private readonly popupRef = createRef<Popup>();
  private readonly contentRef = createRef<HTMLDivElement>();

  /** The entries that keys can reach, as last drawn. */
  private selectableItems: Array<MenuItem | null> = [];
  private readonly typed = new TypedText();
  private readonly nativeMenu = new NativeMenu();

  /** An entry was chosen. On a busy page, another press can come before the menu has gone. */
  private isDone = false;

  constructor(props: MenuProperties) {
    super(props);

    this.addHandledProperties(
      "placement",
      "orientation",
      "useNativeMenu",
      "isItemDisabled",
      "customCommand",
      "onMenuBack",
    );
  }

  override componentDidUpdate(): void {
    this.tellActiveItem();
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    removeFromMenuStack(this);
  }

  get clientRect(): DOMRect | undefined {
    return this.popupRef.current?.clientRect;
  }

  /** Shows the menu at an anchor. The payload comes back with every callback of this showing. */
  open(anchor: DOMRect, activateFirst: boolean, options?: PortalOptions, payload?: unknown): void {
    this.isDone = false;
    if (this.isNative) {
      const showing = {
        children: this.props.children,
        placement: this.placement,
        resolve: (item: MenuItemProperties) => this.resolve(item, payload),
        onOpen: () => this.props.onOpen?.(this.props),
        onSelect: (item: MenuItemProperties) => this.props.onItemClick?.(item, false, payload),
        onClose: this.handleClosed,
      };
      this.nativeMenu.open(showing, anchor, activateFirst);
      return;
    }

    const hasSelectableItem = this.items.some((item) =>
      isSelectable(item, this.resolve(item.props, payload)),
    );
    this.setState(
      { activeItemIndex: activateFirst && hasSelectableItem ? 0 : -1, payload, open: true },
      () => this.popupRef.current?.open(anchor, { blockMouseEvents: false, ...options }),
    );
  }

  /** Opens at the pointer, or at what has the focus when it was a key that asked for the menu. */
  openFor(event: MouseEvent | ReactMouseEvent, payload?: unknown): void {
    const { button, clientX, clientY, target } = event;
    const isKey = button < 0;
    const anchor = isKey
      ? (target as Element).getBoundingClientRect()
      : new DOMRect(clientX, clientY, 2, 2);
    this.open(anchor, isKey, undefined, payload);
  }

  close(): void {
    if (this.isNative) {
      this.nativeMenu.close();
    } else {
      this.popupRef.current?.close(false);
      this.setState({ activeItemIndex: -1, open: false });
    }
  }

  handleMenuKeyDown(event: KeyboardEvent): void {
    const count = this.selectableItems.length;
    const { activeItemIndex } = this.state;
    const activeItem = this.selectableItems[activeItemIndex];
    if (count === 0) return;

    switch (event.key) {
      case KeyboardKeys.ArrowLeft: {
        this.props.onMenuBack?.();
        break;
      }

      case KeyboardKeys.ArrowRight: {
        if (activeItem) {
          activeItem.openSubMenu(true);
        } else {
          this.activate(0);
        }
        break;
      }

      case KeyboardKeys.Space:
      case KeyboardKeys.Enter: {
        // A key still held from opening the menu chooses nothing.
        if (!event.repeat) {
          activeItem?.click(event);
          // Whoever opens a sub-menu by a key goes on in it by keys.
          if (!activeItem?.props.disabled) activeItem?.openSubMenu(true);
        }
        break;
      }

      default: {
        const captionOf = (index: number) => this.selectableItems[index]?.props.command?.title;
        const next =
          nextEntry(event.key, activeItemIndex, { count, isRound: true }) ??
          this.typed.find(event, activeItemIndex, { count, captionOf });
        if (next === undefined) return;
        this.activate(next, this.showActiveItem);
      }
    }

    event.stopPropagation();
    event.preventDefault();
  }

  showAlternatives(altActive: boolean): void {
    for (const item of this.selectableItems) {
      item?.setState({ altActive });
    }
  }

  override render(): ReactNode {
    const { orientation = Orientation.TopDown } = this.props;

    return (
      <Popup
        ref={this.popupRef}
        className={this.getEffectiveClassNames(["menu"])}
        placement={this.placement}
        orientation={orientation}
        showArrow={false}
        innerRef={this.contentRef}
        {...this.unhandledProperties}
        onOpen={this.handlePopupOpen}
        onClose={this.handlePopupClose}
      >
        {this.state.open && this.renderItems()}
      </Popup>
    );
  }

  private renderItems(): ReactNode {
    const { activeItemIndex, payload } = this.state;
    this.selectableItems = [];
    let count = 0;

    return this.items.map((item, key) => {
      if (item.type !== MenuItem) return cloneElement(item, { key });

      const { command, disabled } = this.resolve(item.props, payload);
      const index = isSelectable(item, { command }) ? count++ : -1;

      return cloneElement(item, {
        key,
        ref: (instance: MenuItem | null) => {
          if (index >= 0 && instance) {
            this.selectableItems[index] = instance;
          }
        },
        command,
        disabled,
        active: index >= 0 && index === activeItemIndex,
        onItemMouseEnter: () => this.handleItemMouseEnter(index),
        onItemClick: this.handleItemClick,
      } as MenuItemProperties);
    });
  }

  private get items(): Array<ReactElement<MenuItemProperties>> {
    return elementChildren(this.props.children) as Array<ReactElement<MenuItemProperties>>;
  }

  private get placement(): ComponentPlacement {
    return this.props.placement ?? ComponentPlacement.RightTop;
  }

  /** What an entry shows this time, and whether it can be chosen. */
  private resolve(item: MenuItemProperties, payload: unknown): MenuItemProperties {
    const { customCommand, isItemDisabled } = this.props;

    return {
      ...item,
      command: customCommand?.(item, payload) ?? item.command,
      disabled: isItemDisabled ? isItemDisabled(item, payload) : (item.disabled ?? false),
    };
  }

  private activate(index: number, then?: () => void): void {
    this.setState({ activeItemIndex: index }, then);
  }

  /** The focus stays on the whole, so screen readers must be told which entry the keys are at. */
  private tellActiveItem(): void {
    const { current: content } = this.contentRef;
    if (content) content.ariaActiveDescendantElement = content.querySelector(".menuItem.active");
  }

  /** A menu can be longer than the window. */
  private showActiveItem = (): void =>
    this.contentRef.current?.querySelector(".active")?.scrollIntoView({ block: "nearest" });

  private handleItemMouseEnter(index: number): void {
    this.activate(index);
    this.selectableItems.forEach((item, position) => {
      if (position !== index) {
        item?.closeSubMenu();
      }
    });
  }

  private handleItemClick = (props: MenuItemProperties, altActive: boolean): void => {
    if (this.isDone) return;
    const result = this.props.onItemClick?.(props, altActive, this.state.payload);
    const closeSoon = () => {
      this.isDone = true;
      // Unless it has been opened again.
      setTimeout(() => this.isDone && this.close());
    };
    if (result instanceof Promise) {
      void result.then((done) => done && closeSoon());
    } else if (result !== false) {
      closeSoon();
    }
  };

  private handlePopupOpen = (): void => {
    removeFromMenuStack(this);
    menuStack.push(this);

    // Otherwise Enter and the arrows would go to whatever had the focus.
    const content = this.contentRef.current;
    if (content) {
      content.role = "menu";
      content.tabIndex = -1;
      this.tellActiveItem();
      content.focus({ preventScroll: true });
    }
    this.props.onOpen?.(this.props);
  };

  private handlePopupClose = (cancelled: boolean): void => {
    for (const item of this.selectableItems) {
      item?.closeSubMenu();
    }
    removeFromMenuStack(this);
    this.handleClosed(cancelled);
  };

  private handleClosed = (cancelled: boolean): void => {
    this.setState({ activeItemIndex: -1, open: false });
    this.props.onClose?.(cancelled, this.props);
  };

  private get isNative(): boolean {
    ensureNativeMenuHandlerRegistered();
    return this.props.useNativeMenu !== false && hasNativeMenus();
  }
}

function isSelectable(item: ReactElement, { command }: MenuItemProperties): boolean {
  return item.type === MenuItem && command?.title !== "-";
}
