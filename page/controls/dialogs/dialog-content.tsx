import {
  createRef,
  type KeyboardEvent,
  type PointerEvent,
  type ReactElement,
  type ReactNode,
} from "react";
import { clampValue, KeyboardEventType, KeyboardKeys, PointerEventType } from "../../base";
import { Assets } from "../assets";
import { Button } from "../button";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { nextFocusInside } from "../focus";
import { Icon } from "../icon";
import { ContentAlignment, Orientation } from "../layout";
import "./dialog.css";

/** The buttons of a dialog: `begin` stands at the left edge, `end` runs inwards from the right. */
export interface DialogActions {
  begin?: ReactElement[];
  end?: ReactElement[];
}

export interface DialogContentProperties extends ComponentProperties {
  caption?: ReactNode;
  header?: ReactNode;
  content?: ReactNode;
  actions?: DialogActions;
  onCloseClick?(): void;
}

const mainButtonSelector = ".button.default:not(.disabled)";

/** The frame of a dialog: title bar, header, scrolling content and the row of buttons. */
export class DialogContent extends ComponentBase<DialogContentProperties> {
  private readonly frameRef = createRef<HTMLDivElement>();
  private readonly contentRef = createRef<HTMLDivElement>();

  private static count = 0;
  private readonly titleId = `dialogTitle${++DialogContent.count}`;

  private isDragging = false;
  private dragStartX = -1;
  private dragStartY = -1;
  private lastDeltaX = 0;
  private lastDeltaY = 0;

  constructor(props: DialogContentProperties) {
    super(props);

    this.addHandledProperties(
      "caption",
      "header",
      "content",
      "actions",
      "onCloseClick",
      "draggable",
      "disabled",
    );
    this.connectEvents("onKeyDown");
    if (props.draggable) {
      this.connectEvents("onPointerDown", "onPointerMove", "onPointerUp");
    }
  }

  /** Unless a field took the focus, it goes to the first one, or else to the main button. */
  override componentDidMount(): void {
    const frame = this.frameRef.current!;
    const field = frame.querySelector<HTMLElement>(".input:not(:disabled, :read-only)");
    const mainButton = frame.querySelector<HTMLElement>(mainButtonSelector);
    // Where nothing is to be filled in, the text is what the buttons answer.
    if (mainButton && !field) {
      frame.ariaDescribedByElements = [
        ...frame.querySelectorAll(":scope > .header, :scope > .content"),
      ];
    }
    const takeFocus = () => {
      if (frame.contains(document.activeElement)) return;
      (field ?? mainButton ?? frame).focus({ preventScroll: true });
      field?.scrollIntoView({ block: "nearest" });
    };
    takeFocus();
    // A file dialog above keeps the focus, and gives it back to what lies behind this one.
    if (!frame.contains(document.activeElement))
      document.addEventListener("focusin", takeFocus, { once: true });
  }

  /** Remembers how far the view is from the end, so that content growing there stays in sight. */
  override getSnapshotBeforeUpdate(): number | null {
    const element = this.contentRef.current;
    return element && element.scrollHeight - element.scrollTop;
  }

  override componentDidUpdate(
    _props: DialogContentProperties,
    _state: {},
    distanceFromEnd: number | null,
  ): void {
    const element = this.contentRef.current;
    if (element && distanceFromEnd !== null) {
      element.scrollTop = element.scrollHeight - distanceFromEnd;
    }
  }

  override render(): ReactNode {
    return (
      <div
        ref={this.frameRef}
        role="dialog"
        aria-modal="true"
        aria-labelledby={this.props.caption ? this.titleId : undefined}
        tabIndex={-1}
        className={this.getEffectiveClassNames(["dialog", "visible"])}
        {...this.unhandledProperties}
      >
        {this.props.children ?? this.renderParts()}
      </div>
    );
  }

  /** Tab goes round inside the dialog: what lies behind it can't be used. */
  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    const frame = this.frameRef.current;
    if (type !== KeyboardEventType.Down || !frame?.contains(event.target as Node)) return true;
    if (event.key === KeyboardKeys.Tab) {
      const next = nextFocusInside(frame, event.shiftKey);
      if (next) {
        event.preventDefault();
        next.focus();
      }
    } else if (event.key === KeyboardKeys.Enter && event.target === frame) {
      // A click on the text has taken the keys from the buttons.
      event.preventDefault();
      frame.querySelector<HTMLElement>(mainButtonSelector)?.click();
    }

    return true;
  }

  protected override handlePointerEvent(type: PointerEventType, event: PointerEvent): boolean {
    const frame = this.frameRef.current;
    if (!this.props.draggable || !frame) return true;

    if (type === PointerEventType.Down) {
      // Only the bare title bar moves the frame: nothing on it, nor that of a dialog opened from here.
      const target = event.target as HTMLElement;
      if (target.classList.contains("title") && target.parentElement === frame) {
        this.isDragging = true;
        this.dragStartX = event.clientX - this.lastDeltaX;
        this.dragStartY = event.clientY - this.lastDeltaY;
        frame.setPointerCapture(event.pointerId);
      }
    } else if (this.isDragging && type === PointerEventType.Move) {
      event.stopPropagation();
      // The pointer may leave the window, the title bar must not.
      this.lastDeltaX = clampValue(event.clientX, 0, window.innerWidth) - this.dragStartX;
      this.lastDeltaY = clampValue(event.clientY, 0, window.innerHeight) - this.dragStartY;
      frame.style.transform = `translate(${this.lastDeltaX}px, ${this.lastDeltaY}px)`;
    } else if (this.isDragging && type === PointerEventType.Up) {
      this.isDragging = false;
      frame.releasePointerCapture(event.pointerId);
    }

    return true;
  }

  private renderParts(): ReactNode {
    const { actions, caption, content, disabled, header } = this.props;

    return (
      <>
        {caption && (
          <div className="title verticalCenterContent">
            <span id={this.titleId} style={{ display: "contents" }}>
              {caption}
            </span>
            <Button
              id="closeButton"
              imageOnly
              disabled={disabled}
              aria-label="Close"
              onClick={this.handleCloseClick}
            >
              <Icon src={Assets.misc.close2Icon} />
            </Button>
          </div>
        )}
        {header && <div className="header">{header}</div>}
        {content && (
          <div ref={this.contentRef} className="content fixedScrollbar">
            {content}
          </div>
        )}
        {actions && (
          <div className="footer verticalCenterContent">
            <Container className="leftItems" orientation={Orientation.LeftToRight}>
              {actions.begin}
            </Container>
            {/* In the order of the screen, for the Tab key. */}
            <Container
              className="rightItems"
              orientation={Orientation.LeftToRight}
              mainAlignment={ContentAlignment.End}
            >
              {actions.end?.toReversed()}
            </Container>
          </div>
        )}
      </>
    );
  }

  private handleCloseClick = (): void => this.props.onCloseClick?.();
}
