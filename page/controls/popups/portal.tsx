import type { ReactNode } from "react";
import { createPortal } from "react-dom";
import { KeyboardKeys } from "../../base";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { focusableElements } from "../focus";
import { Stack } from "../stack";
import "./portal.css";

export interface PortalOptions {
  /** Escape closes the portal while it is the topmost one. */
  closeOnEscape?: boolean;
  /** A press on the backdrop closes the portal. */
  closeOnPortalClick?: boolean;
  /** The backdrop keeps the mouse from the page. */
  blockMouseEvents?: boolean;
  backgroundOpacity?: number;
  /** A region of the page that the backdrop leaves visible. */
  spotlight?: Pick<DOMRect, "left" | "top" | "width" | "height">;
}

export interface PortalProperties extends ComponentProperties {
  /** Where the content goes instead of the document body. */
  container?: HTMLElement;

  onOpen?(props: Readonly<ComponentProperties>): void;
  /** `cancelled` tells that the user dismissed the portal, rather than its owner closing it. */
  onClose?(cancelled: boolean, props: Readonly<ComponentProperties>): void;
}

interface PortalState {
  open: boolean;
  options: PortalOptions;
}

/** Shows its children above the page, over a backdrop. Everything that floats stands on it. */
export class Portal extends ComponentBase<PortalProperties, PortalState> {
  /** The open portals, the latest on top. */
  static readonly portalStack = new Stack<Portal>();

  override state: PortalState = { open: false, options: {} };

  private host?: HTMLElement;

  /** Tells what was asked for last, while the state may still wait to be applied. */
  private wantsOpen = false;

  /** Each showing draws its content afresh, even right after the last one. */
  private showings = 0;

  constructor(props: PortalProperties) {
    super(props);

    this.addHandledProperties("container");
  }

  override componentDidUpdate(): void {
    if (this.state.open) {
      this.applyOptions(this.state.options);
    } else {
      this.removeHost();
    }
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.wantsOpen = false;
    this.leaveStack();
    this.removeHost();
  }

  get isOpen(): boolean {
    return this.wantsOpen;
  }

  open(options?: PortalOptions): void {
    if (this.wantsOpen) return;

    const effective = {
      closeOnEscape: true,
      closeOnPortalClick: false,
      blockMouseEvents: true,
      ...options,
    };

    const showing = ++this.showings;
    this.wantsOpen = true;
    this.host ??= this.createHost();
    this.applyOptions(effective);

    this.setState({ open: true, options: effective }, () => {
      if (this.wantsOpen && this.showings === showing) {
        Portal.portalStack.push(this);
        this.props.onOpen?.(this.props);
      }
    });
  }

  close(cancelled: boolean): void {
    if (!this.wantsOpen) return;

    // The content is still in the page while the owner hears of it.
    this.wantsOpen = false;
    this.leaveStack();
    this.setState({ open: false, options: {} });
    this.props.onClose?.(cancelled, this.props);
  }

  updateOptions(options: PortalOptions): void {
    if (this.wantsOpen) {
      this.setState((state) => ({ options: { ...state.options, ...options } }));
    }
  }

  override render(): ReactNode {
    return this.state.open && this.host
      ? createPortal(this.props.children, this.host, String(this.showings))
      : null;
  }

  private createHost(): HTMLElement {
    const host = document.createElement("div");
    if (this.props.id) {
      host.id = this.props.id;
    }
    host.addEventListener("mousedown", this.handleHostPress);
    host.addEventListener("wheel", this.handleHostWheel, { passive: false });
    (this.props.container ?? document.body).appendChild(host);
    return host;
  }

  private removeHost(): void {
    this.host?.remove();
    this.host = undefined;
  }

  private leaveStack(): void {
    const index = Portal.portalStack.indexOf(this);
    if (index >= 0) {
      Portal.portalStack.splice(index, 1);
    }
  }

  private applyOptions(options: PortalOptions): void {
    const { backgroundOpacity = 0.5, blockMouseEvents = true, spotlight } = options;
    const host = this.host;
    if (!host) return;

    host.className = this.getEffectiveClassNames([
      "portal",
      !blockMouseEvents && "ignoreMouse",
      spotlight && "spotlight",
    ]);
    host.style.setProperty("--background-opacity", String(backgroundOpacity));
    for (const side of ["left", "top", "width", "height"] as const) {
      if (spotlight) {
        host.style.setProperty(`--spotlight-${side}`, `${spotlight[side]}px`);
      } else {
        host.style.removeProperty(`--spotlight-${side}`);
      }
    }
  }

  /** Escape is for the topmost portal alone, whether or not it heeds it. */
  static handleKeyDown(event: KeyboardEvent): void {
    const portal = Portal.portalStack.top;
    if (!portal || event.isComposing || endsInnerPart(event)) return;

    if (event.key === KeyboardKeys.Escape && portal.state.options.closeOnEscape) {
      event.stopImmediatePropagation();
      portal.close(true);
    } else if (event.key === KeyboardKeys.Tab && event.target === document.body && portal.host) {
      // What had the focus has gone: the way on must not lead into the page below.
      const [first] = focusableElements(portal.host);
      if (first) {
        event.preventDefault();
        first.focus();
      }
    }
  }

  private handleHostPress = (event: MouseEvent): void => {
    if (event.target !== this.host) return;
    if (this.state.options.closeOnPortalClick) this.close(true);
    // The focus stays inside.
    else event.preventDefault();
  };

  private handleHostWheel = (event: WheelEvent): void => {
    if (event.target === this.host && this.state.options.blockMouseEvents !== false) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
}

/** A cell that is edited, or an open list of choices, is left first. */
function endsInnerPart({ key, target }: KeyboardEvent): boolean {
  if (key !== KeyboardKeys.Escape || !(target instanceof Element)) return false;
  const openList = CSS.supports("selector(:open)") ? ", select:open" : "";
  return target.closest(`.tabulator-editing${openList}`) !== null;
}
