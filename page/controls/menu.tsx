import {
  cloneElement,
  createRef,
  type ReactElement,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
} from "react";
import type { NativeMenuEvent } from "../../protocol/native-menus";
import { ComponentPlacement, elementChildren, hasNativeMenus, KeyboardKeys } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Divider } from "./divider";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import { Label } from "./label";
import { Orientation } from "./layout";
import {
  firstEnabledItem,
  type NativeItems,
  nativeMenuItems,
  nativeMenuPoint,
} from "./native-menu";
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

  /** A menu that opens under a resting pointer has not been pointed at. */
  private handleMouseMove = (event: ReactMouseEvent): void => {
    if (this.isPointedAt || (event.movementX === 0 && event.movementY === 0)) return;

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

interface NativeMenuRegistration {
  menu: Menu;
  payload: unknown;
  entries: NativeItems["entries"];
}

/**
 * A popup or context menu of `MenuItem` elements. The host shows it natively where it can,
 * otherwise it is drawn in the page; its owner hears the same in both cases.
 */
export class Menu extends ComponentBase<MenuProperties, MenuState> {
  /** The menus that are open in the page, a sub-menu after the menu it belongs to. */
  private static readonly menuStack: Menu[] = [];

  private static nativeMenuSequence = 0;
  private static readonly nativeMenuRegistrations = new Map<string, NativeMenuRegistration>();
  private static nativeMenuHandlerRegistered = false;

  override state: MenuState = { activeItemIndex: -1, payload: undefined, open: false };

  private readonly popupRef = createRef<Popup>();
  private readonly contentRef = createRef<HTMLDivElement>();

  /** The entries that keys can reach, as last drawn. */
  private selectableItems: Array<MenuItem | null> = [];
  private nativeMenuRequestId?: string;

  /** Who gets the keys back when the menu closes. */
  private formerFocus: Element | null = null;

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

  override componentWillUnmount(): void {
    Menu.removeFromMenuStack(this);
  }

  get clientRect(): DOMRect | undefined {
    return this.popupRef.current?.clientRect;
  }

  /** Shows the menu at an anchor. The payload comes back with every callback of this showing. */
  open(anchor: DOMRect, activateFirst: boolean, options?: PortalOptions, payload?: unknown): void {
    if (this.isNative) {
      this.openNatively(anchor, activateFirst, payload);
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

  close(): void {
    if (this.isNative) {
      if (this.nativeMenuRequestId) {
        void window.hostBridge?.closeNativeMenu(this.nativeMenuRequestId);
      }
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
      case KeyboardKeys.ArrowDown: {
        this.activate((activeItemIndex + 1) % count, this.showActiveItem);
        break;
      }

      case KeyboardKeys.ArrowUp: {
        this.activate(activeItemIndex <= 0 ? count - 1 : activeItemIndex - 1, this.showActiveItem);
        break;
      }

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
        activeItem?.click(event);
        break;
      }

      default: {
        return;
      }
    }

    event.stopPropagation();
    event.preventDefault();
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
    const result = this.props.onItemClick?.(props, altActive, this.state.payload);
    const closeSoon = () => setTimeout(() => this.close());
    if (result instanceof Promise) {
      void result.then((done) => done && closeSoon());
    } else if (result !== false) {
      closeSoon();
    }
  };

  private handlePopupOpen = (): void => {
    Menu.removeFromMenuStack(this);
    Menu.menuStack.push(this);

    // Otherwise Enter and the arrows would go to whatever had the focus.
    this.formerFocus = document.activeElement;
    const content = this.contentRef.current;
    if (content) {
      content.tabIndex = -1;
      content.focus({ preventScroll: true });
    }
    this.props.onOpen?.(this.props);
  };

  private handlePopupClose = (cancelled: boolean): void => {
    for (const item of this.selectableItems) {
      item?.closeSubMenu();
    }
    Menu.removeFromMenuStack(this);
    if (this.contentRef.current?.contains(document.activeElement)) {
      (this.formerFocus as HTMLElement | null)?.focus?.({ preventScroll: true });
    }
    this.setState({ activeItemIndex: -1, open: false });
    this.props.onClose?.(cancelled, this.props);
  };

  // Native menus.

  private get isNative(): boolean {
    Menu.ensureNativeMenuHandlerRegistered();
    return this.props.useNativeMenu !== false && hasNativeMenus();
  }

  private openNatively(anchor: DOMRect, activateFirst: boolean, payload: unknown): void {
    const bridge = window.hostBridge;
    if (!bridge) return;

    if (this.nativeMenuRequestId) {
      void bridge.closeNativeMenu(this.nativeMenuRequestId);
    }

    const id = `native-menu-${++Menu.nativeMenuSequence}`;
    const { entries, items } = nativeMenuItems(this.props.children, (item) =>
      this.resolve(item, payload),
    );
    if (items.length === 0) return;

    this.nativeMenuRequestId = id;
    Menu.nativeMenuRegistrations.set(id, { menu: this, payload, entries });

    // Without a point the host takes the pointer's own.
    const isPointer = !activateFirst && anchor.width <= 2 && anchor.height <= 2;
    this.props.onOpen?.(this.props);
    bridge
      .showNativeMenu({
        id,
        ...(isPointer ? undefined : nativeMenuPoint(this.placement, anchor)),
        items,
        positioningItem: activateFirst ? firstEnabledItem(items) : undefined,
      })
      .catch(() => Menu.handleNativeMenuEvent({ type: "close", requestId: id, cancelled: true }));
  }

  private static ensureNativeMenuHandlerRegistered(): void {
    if (!Menu.nativeMenuHandlerRegistered && hasNativeMenus()) {
      Menu.nativeMenuHandlerRegistered = true;
      window.hostBridge?.setNativeMenuHandler(Menu.handleNativeMenuEvent);
    }
  }

  private static handleNativeMenuEvent = (event: NativeMenuEvent): void => {
    const registration = Menu.nativeMenuRegistrations.get(event.requestId);
    if (!registration) return;

    const { entries, menu, payload } = registration;
    if (event.type === "select") {
      const item = entries.get(event.itemId);
      if (item) {
        menu.props.onItemClick?.(item, false, payload);
      }
      return;
    }

    Menu.nativeMenuRegistrations.delete(event.requestId);
    if (menu.nativeMenuRequestId === event.requestId) {
      menu.nativeMenuRequestId = undefined;
    }
    menu.setState({ activeItemIndex: -1, open: false });
    menu.props.onClose?.(event.cancelled, menu.props);
  };

  // The menus of the page as a whole.

  /** Listens for what concerns whichever menu is open. Called once, by `installControls`. */
  static initialize(): void {
    document.body.addEventListener("click", (event) => {
      if (!happenedIn(event, [...menuParts, "statusbarItem"])) {
        setTimeout(() => Menu.findRootOpenMenu()?.close());
      }
    });
    document.addEventListener(
      "mousedown",
      (event) => {
        if (!happenedIn(event, menuParts)) {
          Menu.findRootOpenMenu()?.close();
        }
      },
      { capture: true },
    );
    document.body.addEventListener("keydown", (event) => {
      if (event.key === KeyboardKeys.Tab) {
        Menu.findRootOpenMenu()?.close();
      } else if (event.key === KeyboardKeys.Alt) {
        Menu.findRootOpenMenu()?.showAlternatives(true);
      } else {
        Menu.findLeafOpenMenu()?.handleMenuKeyDown(event);
      }
    });
    document.body.addEventListener("keyup", (event) => {
      if (event.key === KeyboardKeys.Alt) {
        Menu.findRootOpenMenu()?.showAlternatives(false);
      }
    });
  }

  private showAlternatives(altActive: boolean): void {
    for (const item of this.selectableItems) {
      item?.setState({ altActive });
    }
  }

  private static findRootOpenMenu(): Menu | undefined {
    return Menu.menuStack.at(0);
  }

  private static findLeafOpenMenu(): Menu | undefined {
    return Menu.menuStack.at(-1);
  }

  private static removeFromMenuStack(menu: Menu): void {
    const index = Menu.menuStack.indexOf(menu);
    if (index >= 0) {
      Menu.menuStack.splice(index, 1);
    }
  }
}

const menuParts = ["menu", "menuItem", "submenu"];

function isSelectable(item: ReactElement, { command }: MenuItemProperties): boolean {
  return item.type === MenuItem && command?.title !== "-";
}

function happenedIn(event: Event, classes: string[]): boolean {
  return event
    .composedPath()
    .some(
      (target) =>
        target instanceof Element && classes.some((name) => target.classList.contains(name)),
    );
}
