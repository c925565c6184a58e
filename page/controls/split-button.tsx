import {
  cloneElement,
  createRef,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  type RefObject,
} from "react";
import { ComponentPlacement, hasNativeMenus, KeyboardKeys } from "../base";
import { type HubEventName, requisitions } from "../messaging";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import type { Menu, MenuProperties } from "./popups/menu";
import "./split-button.css";

export interface SplitButtonProperties extends ComponentProperties {
  caption?: string;
  /** A `Menu` with the alternatives. */
  menu: ReactElement<MenuProperties>;
  isDefault?: boolean;

  /** The hub event that the action raises, in place of `onClick`. */
  requestType?: HubEventName;
  focusOnClick?: boolean;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** A button for the usual action, with a menu of alternatives beside it. */
export class SplitButton extends ComponentBase<SplitButtonProperties> {
  private readonly triggerRef = createRef<HTMLDivElement>();
  private readonly menuRef = createRef<Menu>();

  constructor(props: SplitButtonProperties) {
    super(props);

    this.addHandledProperties(
      "caption",
      "menu",
      "isDefault",
      "requestType",
      "focusOnClick",
      "innerRef",
      "disabled",
      "tabIndex",
    );
  }

  override render(): ReactNode {
    const { caption, children, disabled, focusOnClick, innerRef, isDefault, menu } = this.props;
    const segment = { disabled, focusOnClick, tabIndex: this.props.tabIndex ?? 0 };

    return (
      <div
        ref={innerRef}
        className={this.getEffectiveClassNames([
          "splitButton",
          this.classFromProperty(disabled, "disabled"),
          this.classFromProperty(isDefault, "default"),
        ])}
        {...this.passedProperties}
      >
        <Button className="splitButtonPrimary" {...segment} onClick={this.handleAction}>
          {children ?? caption}
        </Button>
        <Button
          innerRef={this.triggerRef}
          className="splitButtonTrigger"
          aria-haspopup="menu"
          aria-label="More"
          {...segment}
          onClick={this.openMenu}
          onKeyDown={this.handleTriggerKey}
        >
          <Icon src={IconGlyph.ChevronDown} data-tooltip="inherit" />
        </Button>
        {cloneElement(menu, {
          ref: this.menuRef,
          placement: menu.props.placement ?? ComponentPlacement.BottomRight,
        } as MenuProperties)}
      </div>
    );
  }

  private handleAction = (event: MouseEvent | KeyboardEvent): void => {
    const { onClick, requestType } = this.props;
    if (requestType) {
      void requisitions.execute(requestType);
    } else {
      onClick?.(event, this.props);
    }
  };

  private handleTriggerKey = (event: KeyboardEvent): void => {
    if (event.key !== KeyboardKeys.ArrowDown) return;

    event.preventDefault();
    event.stopPropagation();
    this.openMenu(event);
  };

  private openMenu = (event: MouseEvent | KeyboardEvent): void => {
    const trigger = this.triggerRef.current;
    if (!trigger) return;

    // The host shows its own menus where the pointer is.
    const isNative = this.props.menu.props.useNativeMenu !== false && hasNativeMenus();
    const isPointer = "clientX" in event && isNative;
    const anchor = isPointer
      ? new DOMRect(event.clientX, event.clientY, 2, 2)
      : trigger.getBoundingClientRect();
    this.menuRef.current?.close();
    this.menuRef.current?.open(anchor, !("clientX" in event));
  };
}
