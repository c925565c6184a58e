import { type ContextType, createContext, createRef, type ReactNode } from "react";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Portal, type PortalOptions } from "../popups/portal";
import { type DialogActions, DialogContent } from "./dialog-content";
import { isTyping } from "./typing";

export interface DialogProperties extends ComponentProperties {
  caption?: ReactNode;
  header?: ReactNode;
  content?: ReactNode;
  actions?: DialogActions;
  container?: HTMLElement;

  onOpen?(props: Readonly<DialogProperties>): void;
  onClose?(cancelled: boolean, props: Readonly<DialogProperties>): void;
}

type OpeningTime = "now" | "later" | "never";

const atOnce = (): OpeningTime => "now";

const DialogOpening = createContext(atOnce);

/**
 * Stands around dialogs that load before they open. What was asked meanwhile is answered first, since their
 * page may close with that.
 */
export function LateDialogs({
  children,
  opening = atOnce,
}: {
  children: ReactNode;
  /** Whether they may open where the user is now. */
  opening?(): OpeningTime;
}): ReactNode {
  const behindQuestions = () => {
    const time = opening();
    return time === "now" && !Portal.portalStack.empty ? "later" : time;
  };
  return <DialogOpening value={behindQuestions}>{children}</DialogOpening>;
}

/** A modal dialog that can be moved by its title bar. */
export class Dialog extends ComponentBase<DialogProperties> {
  static override contextType = DialogOpening;

  declare context: ContextType<typeof DialogOpening>;

  private readonly portalRef = createRef<Portal>();

  /** What the owner asked for; a disabled dialog ignores Escape all the same. */
  private closeOnEscape = true;

  /** Runs while somebody still types, is asked something else or is on another page, and opens the dialog then. */
  private waiting?: ReturnType<typeof setInterval>;

  constructor(props: DialogProperties) {
    super(props);

    this.addHandledProperties("caption", "header", "content", "actions", "container", "disabled");
  }

  override componentDidUpdate(previous: DialogProperties): void {
    if (Boolean(previous.disabled) !== Boolean(this.props.disabled)) {
      this.portalRef.current?.updateOptions({ closeOnEscape: this.heedsEscape });
    }
  }

  get isOpen(): boolean {
    return this.waiting !== undefined || (this.portalRef.current?.isOpen ?? false);
  }

  open(options?: PortalOptions): void {
    this.closeOnEscape = options?.closeOnEscape ?? true;
    if (this.portalRef.current?.isOpen) return;
    const open = () => {
      const time = this.context();
      if (time === "never") this.handleClose(true);
      if (time !== "now" || isTyping()) return;
      this.stopWaiting();
      this.portalRef.current?.open({
        backgroundOpacity: 0.5,
        ...options,
        closeOnEscape: this.heedsEscape,
      });
    };
    this.stopWaiting();
    this.waiting = setInterval(open, 100);
    open();
  }

  close(cancelled: boolean): void {
    if (this.waiting === undefined) this.portalRef.current?.close(cancelled);
    else this.handleClose(cancelled);
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.stopWaiting();
  }

  override render(): ReactNode {
    const { actions, caption, children, container, content, disabled, header } = this.props;

    return (
      <Portal
        ref={this.portalRef}
        container={container}
        {...this.unhandledProperties}
        onOpen={this.handleOpen}
        onClose={this.handleClose}
      >
        {/* What is asked for in an open dialog does not wait for that one. */}
        <DialogOpening value={atOnce}>
          <DialogContent
            className={this.getEffectiveClassNames([])}
            caption={caption}
            header={header}
            content={content}
            actions={actions}
            draggable
            disabled={disabled}
            onCloseClick={this.handleCloseClick}
          >
            {children}
          </DialogContent>
        </DialogOpening>
      </Portal>
    );
  }

  private get heedsEscape(): boolean {
    return this.closeOnEscape && !this.props.disabled;
  }

  private handleOpen = (): void => this.props.onOpen?.(this.props);

  private handleClose = (cancelled: boolean): void => {
    this.stopWaiting();
    this.props.onClose?.(cancelled, this.props);
  };

  private stopWaiting(): void {
    clearInterval(this.waiting);
    this.waiting = undefined;
  }

  private handleCloseClick = (): void => this.close(true);
}
