import { createRef, type ReactNode, type RefObject } from "react";
import { ComponentPlacement } from "../../base";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { Orientation } from "../layout";
import { computeFlippedPosition } from "./placement";
import { Portal, type PortalOptions } from "./portal";
import "./popup.css";

export interface PopupProperties extends ComponentProperties {
  /** Stands before the children. */
  header?: ReactNode;
  placement?: ComponentPlacement;
  /** Stays on its side of the anchor, even without room. */
  pinned?: boolean;
  showArrow?: boolean;
  orientation?: Orientation;
  innerRef?: RefObject<HTMLDivElement | null>;

  onOpen?(props: Readonly<ComponentProperties>): void;
  onClose?(cancelled: boolean, props: Readonly<ComponentProperties>): void;
}

interface PopupState {
  currentTarget?: DOMRect;
}

/** How far the arrow keeps the content from its anchor. */
const arrowOffset = 10;

/** Floats beside an anchor until the user presses Escape or anywhere outside. */
export class Popup extends ComponentBase<PopupProperties, PopupState> {
  override state: PopupState = {};

  private readonly portalRef = createRef<Portal>();
  private readonly ownContentRef = createRef<HTMLDivElement>();

  /** Content may still grow after it was placed, e.g. when a text gets its colours. */
  private readonly sizeObserver = new ResizeObserver(() => this.placeContent());

  constructor(props: PopupProperties) {
    super(props);

    this.addHandledProperties(
      "header",
      "placement",
      "pinned",
      "showArrow",
      "orientation",
      "innerRef",
    );
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.sizeObserver.disconnect();
  }

  get isOpen(): boolean {
    return this.portalRef.current?.isOpen ?? false;
  }

  get clientRect(): DOMRect | undefined {
    return this.contentRef.current?.getBoundingClientRect();
  }

  open(anchor: DOMRect, options?: PortalOptions): void {
    this.setState({ currentTarget: anchor }, () =>
      this.portalRef.current?.open({
        closeOnEscape: true,
        closeOnPortalClick: true,
        backgroundOpacity: 0,
        ...options,
      }),
    );
  }

  close(cancelled: boolean): void {
    this.portalRef.current?.close(cancelled);
  }

  /** Follows an anchor that has moved or changed its size. */
  updatePosition(anchor: DOMRect, options?: PortalOptions): void {
    this.portalRef.current?.updateOptions(options ?? {});
    this.setState({ currentTarget: anchor }, this.placeContent);
  }

  override render(): ReactNode {
    const { children, header, orientation = Orientation.TopDown, showArrow = true } = this.props;

    return (
      <Portal
        ref={this.portalRef}
        className="popupPortal"
        {...this.unhandledProperties}
        onOpen={this.handleOpen}
        onClose={this.handleClose}
      >
        <Container
          innerRef={this.contentRef}
          className={this.getEffectiveClassNames([
            "popup",
            "visible",
            this.placement,
            !showArrow && "noArrow",
          ])}
          orientation={orientation}
          fixedScrollbars={false}
        >
          {header}
          {children}
        </Container>
      </Portal>
    );
  }

  private get contentRef(): RefObject<HTMLDivElement | null> {
    return this.props.innerRef ?? this.ownContentRef;
  }

  private get placement(): ComponentPlacement {
    return this.props.placement ?? ComponentPlacement.TopLeft;
  }

  private handleOpen = (): void => {
    this.props.onOpen?.(this.props);
    this.placeContent();
    if (this.contentRef.current) {
      this.sizeObserver.observe(this.contentRef.current);
    }
  };

  private handleClose = (cancelled: boolean): void => {
    this.sizeObserver.disconnect();
    this.props.onClose?.(cancelled, this.props);
  };

  private placeContent = (): void => {
    const content = this.contentRef.current;
    const { pinned = false, showArrow = true } = this.props;
    if (!this.state.currentTarget || !content) return;

    content.classList.remove(...Object.values(ComponentPlacement));
    content.classList.add(this.placement);

    const { left, top } = computeFlippedPosition(
      this.placement,
      content,
      this.state.currentTarget,
      showArrow ? arrowOffset : 0,
      !pinned,
    );
    content.style.left = `${left}px`;
    content.style.top = `${top}px`;
  };
}
