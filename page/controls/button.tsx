import type { DragEvent, KeyboardEvent, MouseEvent, ReactNode, RefObject } from "react";
import { DragEventType, KeyboardEventType, KeyboardKeys, MouseEventType } from "../base";
import type { HubEventName } from "../messaging";
import { requisitions } from "../messaging";
import { ComponentBase, type ComponentProperties } from "./component-base";
import type { Orientation } from "./layout";
import "./button.css";

export interface ButtonProperties extends ComponentProperties {
  caption?: string;
  /** A style of its own, e.g. "flat". */
  appearance?: string;
  round?: boolean;
  imageOnly?: boolean;
  toggled?: boolean;
  /** Marks the action that Enter stands for in a dialog. */
  isDefault?: boolean;
  orientation?: Orientation;

  /** The hub event a click raises, in place of `onClick`. */
  requestType?: HubEventName;
  /** Takes the focus when clicked. Otherwise the focus stays where the user is working. */
  focusOnClick?: boolean;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** A push button, which can also be dragged and dropped on. */
export class Button extends ComponentBase<ButtonProperties> {
  /** Drag-enter events without their drag-leave: the pointer also enters the button's children. */
  private dragInsideCounter = 0;

  constructor(props: ButtonProperties) {
    super(props);

    this.addHandledProperties(
      "innerRef",
      "round",
      "orientation",
      "imageOnly",
      "toggled",
      "isDefault",
      "requestType",
      "disabled",
      "focusOnClick",
      "appearance",
      "style",
      "caption",
    );

    this.connectEvents("onKeyDown", "onMouseDown");
    if (props.requestType) {
      this.connectEvents("onClick");
    }
    if (props.draggable) {
      this.connectDragEvents();
    }
  }

  override render(): ReactNode {
    const { appearance, caption, children, disabled, imageOnly } = this.props;
    const { innerRef, isDefault, orientation, round, style, toggled } = this.props;
    const isText = !children && Boolean(caption);

    return (
      <div
        ref={innerRef}
        role="button"
        tabIndex={disabled ? -1 : 0}
        aria-disabled={disabled || undefined}
        aria-pressed={this.props.role ? undefined : toggled}
        className={this.getEffectiveClassNames([
          "button",
          appearance,
          this.classFromProperty(isText, "text"),
          this.classFromProperty(round, "round"),
          this.classFromProperty(imageOnly, "imageOnly"),
          this.classFromProperty(toggled, "toggled"),
          this.classFromProperty(disabled, "disabled"),
          this.classFromProperty(isDefault, "default"),
        ])}
        style={{ ...style, flexDirection: orientation }}
        data-tooltip={isText ? "expand" : undefined}
        {...this.unhandledProperties}
      >
        {children ?? caption}
      </div>
    );
  }

  protected override handleMouseEvent(type: MouseEventType, event: MouseEvent): boolean {
    if (type === MouseEventType.Down) {
      if (this.props.focusOnClick) {
        (event.currentTarget as HTMLElement).focus();
      } else if (this.props.draggable) {
        keepFocusFrom(event.currentTarget as HTMLElement);
      } else {
        event.preventDefault();
      }
    } else if (type === MouseEventType.Click) {
      if (this.props.requestType) {
        void requisitions.execute(this.props.requestType);
        return false;
      }
      event.stopPropagation();
    }

    return true;
  }

  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    const activates = event.key === KeyboardKeys.Enter || event.key === KeyboardKeys.Space;
    if (type !== KeyboardEventType.Down || !activates) return true;
    // With Ctrl a key is meant for the window, to run a script for one.
    if (event.ctrlKey || event.metaKey) return true;

    event.preventDefault();
    event.stopPropagation();
    // A key still held from the last press would answer the question that it opened.
    if (event.repeat) return false;

    if (this.props.requestType) {
      void requisitions.execute(this.props.requestType);
    } else {
      this.props.onClick?.(event, this.props);
    }

    return false;
  }

  protected override handleDragEvent(type: DragEventType, event: DragEvent): boolean {
    if (!event.dataTransfer) return true;

    const element = event.currentTarget;
    if (type === DragEventType.Over) {
      event.preventDefault();
      return true;
    }

    event.stopPropagation();
    switch (type) {
      case DragEventType.Start: {
        // Only the types of an entry can be read while the drag is under way.
        event.dataTransfer.setData(`sourceid:${element.id}`, "");
        event.dataTransfer.effectAllowed = "move";
        break;
      }

      case DragEventType.Enter: {
        if (this.dragInsideCounter++ === 0) {
          element.classList.add("dropTarget");
        }
        break;
      }

      case DragEventType.Leave: {
        if (--this.dragInsideCounter === 0) {
          element.classList.remove("dropTarget");
        }
        break;
      }

      case DragEventType.Drop: {
        this.dragInsideCounter = 0;
        element.classList.remove("dropTarget");
        event.preventDefault();
        break;
      }
    }

    return true;
  }
}

/**
 * Gives the focus back that a press takes. Preventing the press would do without, but nothing could
 * be dragged then; neither could it if the focus went back before the press has been dealt with.
 */
function keepFocusFrom(element: HTMLElement): void {
  // Not who had it at the press: what that has brought to the screen may have taken it since.
  const giveBack = ({ relatedTarget }: FocusEvent) => {
    const former = relatedTarget as HTMLElement | null;
    const goBack = () => {
      removeEventListener("mouseup", goBack, { capture: true });
      // When that has gone by the press, or is a tab beside this one, the keys go on from here.
      const stays = former?.isConnected && former.parentElement !== element.parentElement;
      if (document.activeElement !== element || !stays) return;
      element.blur();
      former.focus({ preventScroll: true });
    };
    setTimeout(goBack);
    // What is typed while the window is busy with a long text comes before the timer.
    addEventListener("mouseup", goBack, { capture: true });
  };
  element.addEventListener("focus", giveBack, { once: true });
  setTimeout(() => element.removeEventListener("focus", giveBack));
}
