import { createRef, type ReactNode, type RefObject } from "react";
import {
  appParameters,
  isDesktopHost,
  KeyboardKeys,
  NotificationType,
  StatusBarAlignment,
} from "../base";
import { requisitions } from "../messaging";
import { announce } from "./announce";
import { Button } from "./button";
import { ComponentBase } from "./component-base";
import { Container } from "./container";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import { Label } from "./label";
import { ContentAlignment, Orientation } from "./layout";
import { keepOffButtons } from "./notification-place";
import { StatusBar } from "./status-bar";
import type { StatusBarEntry } from "./status-bar-item";
import "./notification-center.css";

declare module "../messaging/hub-events" {
  interface HubEvents {
    showInfo: string;
    showWarning: string;
    showError: string;
  }
}

export interface Notification {
  type: NotificationType;
  text: string;
  /** How the text is drawn, e.g. "ansi". */
  language?: string;
  /** Captions of buttons, the default one first. */
  items?: string[];
  /** How long information without buttons stays, in milliseconds. */
  timeout?: number;
  /** Ends when it no longer holds: the toast goes then as at the end of its time. */
  until?: AbortSignal;
}

interface ShownNotification {
  id: number;
  notification: Notification;
  /** Ends the wait of whoever showed the notification. */
  settle: (caption?: string) => void;
}

interface HistoryEntry extends ShownNotification {
  isNew: boolean;
  /** Was new when the user opened the history, which counts it while it is open. */
  shownAsNew?: boolean;
}

interface Toast extends ShownNotification {
  elementRef: RefObject<HTMLDivElement | null>;
  displayState: "adding" | "normal" | "removing";
  timer?: ReturnType<typeof setTimeout>;
}

interface NotificationCenterState {
  /** What is on screen, the newest first. */
  toasts: Toast[];
  history: HistoryEntry[];
  showHistory: boolean;
  silent: boolean;
}

const maxToasts = 3;
const defaultTimeout = 5000;

/** After this time a toast only leaves the screen: it still waits for an answer in the history. */
const hideDelay = 15_000;

/** Longer than the slowest transition of a toast. */
const transitionLimit = 400;

const showHistoryCommand = "notifications:showHistory";

const looks = {
  [NotificationType.Information]: { icon: IconGlyph.Info, className: "info" },
  [NotificationType.Warning]: { icon: IconGlyph.Warning, className: "warning" },
  [NotificationType.Error]: { icon: IconGlyph.Error, className: "error" },
};

/** Shows notifications as toasts and keeps them in a history until they are dealt with. */
export class NotificationCenter extends ComponentBase<{}, NotificationCenterState> {
  override state: NotificationCenterState = {
    toasts: [],
    history: [],
    showHistory: false,
    silent: false,
  };

  private readonly hostRef = createRef<HTMLDivElement>();
  private nextId = 0;
  private bellItem?: StatusBarEntry;

  override componentDidMount(): void {
    this.lifetime.listen(document, "keydown", this.handleKeyDown);
    this.lifetime.own(keepOffButtons(this.hostRef.current!));
    const { showError, showInfo, showWarning } = this;
    this.lifetime.own(requisitions.registerAll({ showInfo, showWarning, showError }));
    if (appParameters.hideStatusBar) return;

    this.lifetime.own(requisitions.register("statusBarButtonClick", this.statusBarButtonClick));
    if (!isDesktopHost()) {
      this.bellItem = StatusBar.createStatusBarItem({
        id: "showNotificationHistory",
        command: showHistoryCommand,
        tooltip: "Show Notifications",
        text: "$(bell)",
        alignment: StatusBarAlignment.Right,
      });
      this.updateStatusBarItem();
    }
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.bellItem?.dispose();
    for (const toast of this.state.toasts) {
      clearTimeout(toast.timer);
    }
    for (const entry of this.state.history) {
      entry.settle();
    }
  }

  /** Resolves when the user is done with it, with the caption of the button that was pressed. */
  showNotification(notification: Notification): Promise<string | undefined> {
    return new Promise((resolve) => this.addToast(notification, resolve));
  }

  override render(): ReactNode {
    const { showHistory } = this.state;

    return (
      <Container
        innerRef={this.hostRef}
        className={this.getEffectiveClassNames(["notificationCenter", showHistory && "history"])}
        orientation={Orientation.TopDown}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {showHistory ? this.renderHistory() : this.renderMainToasts()}
      </Container>
    );
  }

  private renderMainToasts(): ReactNode {
    return this.state.toasts.map((toast) => {
      const height = toast.elementRef.current?.offsetHeight ?? 0;

      return (
        <Container
          key={toast.id}
          id={`toast-${toast.id}`}
          innerRef={toast.elementRef}
          role={toast.notification.type === NotificationType.Error ? "alert" : undefined}
          className={`toast ${looks[toast.notification.type].className} ${toast.displayState}`}
          orientation={Orientation.TopDown}
          fixedScrollbars={false}
          style={{ marginBottom: toast.displayState === "removing" ? -height : undefined }}
        >
          {this.renderNotification(toast)}
        </Container>
      );
    });
  }

  private renderHistory(): ReactNode {
    const { history } = this.state;

    return (
      <>
        <Container
          id="historyHeader"
          crossAlignment={ContentAlignment.Center}
          fixedScrollbars={false}
        >
          <Label caption={this.historyTitle} />
          {historyAction("Clear All Notifications", IconGlyph.ClearAll, this.clearHistory)}
          {historyAction("Switch Do Not Disturb Mode", IconGlyph.BellSlash, this.toggleSilentMode)}
          {historyAction("Hide Notifications (Escape)", IconGlyph.ChevronDown, this.toggleHistory)}
        </Container>
        <Container id="historyContainer" orientation={Orientation.TopDown}>
          {history.map((entry) => (
            <Container
              key={entry.id}
              className={`toast ${looks[entry.notification.type].className} normal`}
              orientation={Orientation.TopDown}
              fixedScrollbars={false}
            >
              {this.renderNotification(entry)}
            </Container>
          ))}
        </Container>
      </>
    );
  }

  private renderNotification(entry: ShownNotification): ReactNode {
    const { items, language, text, type } = entry.notification;

    return (
      <>
        <Container fixedScrollbars={false}>
          <Icon className="typeIcon" src={looks[type].icon} />
          <Label wrap language={language} caption={text} />
          <Button
            className="closeButton"
            imageOnly
            aria-label="Close"
            onClick={() => this.closeToast(entry)}
          >
            <Icon src={IconGlyph.Close} />
          </Button>
        </Container>
        {items && items.length > 0 && (
          <Container mainAlignment={ContentAlignment.End} fixedScrollbars={false}>
            {items.map((item, index) => (
              <Button
                key={item}
                className="itemButton"
                caption={item}
                isDefault={index === 0}
                onClick={() => this.closeToast(entry, item)}
              />
            ))}
          </Container>
        )}
      </>
    );
  }

  private get historyTitle(): string {
    const { history } = this.state;
    const count = history.filter((entry) => entry.isNew || entry.shownAsNew).length;
    if (history.length === 0) return "NO NOTIFICATIONS";

    return count === 0
      ? "NO NEW NOTIFICATIONS"
      : `${count} NEW NOTIFICATION${count > 1 ? "S" : ""}`;
  }

  private addToast(notification: Notification, settle: HistoryEntry["settle"]): void {
    const { items, text, timeout = defaultTimeout, type, until } = notification;
    const entry: HistoryEntry = { id: this.nextId++, isNew: true, notification, settle };
    this.setState(({ history }) => ({ history: [entry, ...history] }), this.updateStatusBarItem);
    if (this.state.silent && type !== NotificationType.Error) return;

    const toast: Toast = {
      id: entry.id,
      notification,
      settle,
      elementRef: createRef(),
      displayState: "adding",
    };
    // Readers tell an alert as it appears, and nothing else.
    if (type !== NotificationType.Error) announce(text);
    const isPassing = type === NotificationType.Information && !items?.length;
    const leave = () => (isPassing ? this.closeToast(toast) : this.hideToast(toast));
    toast.timer = setTimeout(leave, isPassing ? timeout : hideDelay);
    until?.addEventListener("abort", () => this.findToast(toast.id) && leave());

    this.setState(
      ({ toasts }) => {
        for (const pushedOut of toasts.slice(maxToasts - 1)) {
          clearTimeout(pushedOut.timer);
        }
        return { toasts: [toast, ...toasts.slice(0, maxToasts - 1)] };
      },
      () => this.slideIn(toast),
    );
  }

  /** The user is done with a notification. */
  private closeToast({ id, settle }: ShownNotification, caption?: string): void {
    const remove = () => {
      this.setState(
        ({ history }) => ({ history: history.filter((entry) => entry.id !== id) }),
        this.updateStatusBarItem,
      );
      settle(caption);
    };

    if (this.state.showHistory) {
      clearTimeout(this.findToast(id)?.timer);
      this.dropToast(id);
      remove();
    } else {
      this.slideOut(id, remove);
    }
  }

  /** Takes a toast from the screen. The notification stays in the history. */
  private hideToast({ id }: Toast): void {
    this.slideOut(id);
  }

  private slideIn(toast: Toast): void {
    const element = toast.elementRef.current;
    if (element) {
      element.style.marginBottom = `${-element.offsetHeight}px`;
      element.classList.remove("adding");
    }
    setTimeout(() => {
      if (element) {
        element.style.marginBottom = "";
      }
      if (this.findToast(toast.id)?.displayState === "adding") {
        this.setDisplayState(toast.id, "normal");
      }
    });
  }

  private slideOut(id: number, then?: () => void): void {
    const toast = this.findToast(id);
    clearTimeout(toast?.timer);
    this.setDisplayState(id, "removing", () =>
      afterTransition(toast?.elementRef.current, () => {
        this.dropToast(id);
        then?.();
      }),
    );
  }

  private findToast(id: number): Toast | undefined {
    return this.state.toasts.find((toast) => toast.id === id);
  }

  private dropToast(id: number): void {
    this.setState(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) }));
  }

  private setDisplayState(
    id: number,
    displayState: Toast["displayState"],
    applied?: () => void,
  ): void {
    this.setState(
      ({ toasts }) => ({
        toasts: toasts.map((toast) => (toast.id === id ? { ...toast, displayState } : toast)),
      }),
      applied,
    );
  }

  private toggleHistory = (): void => {
    this.setState(
      ({ history, showHistory }) => ({
        showHistory: !showHistory,
        history: showHistory
          ? history
          : history.map((entry) => ({ ...entry, isNew: false, shownAsNew: entry.isNew })),
      }),
      this.updateStatusBarItem,
    );
  };

  /** Forgets everything, also what is on the screen. */
  clear(): void {
    for (const { id, timer } of this.state.toasts) {
      clearTimeout(timer);
      this.dropToast(id);
    }
    this.clearHistory();
  }

  private clearHistory = (): void => {
    for (const entry of this.state.history) {
      entry.settle();
    }
    this.setState({ history: [] }, this.updateStatusBarItem);
  };

  private toggleSilentMode = (): void => {
    this.setState(({ silent }) => ({ silent: !silent }), this.updateStatusBarItem);
  };

  private updateStatusBarItem = (): void => {
    const { history, showHistory, silent } = this.state;
    const count = countNew(history);
    if (!this.bellItem) return;

    const dot = !showHistory && count > 0 ? "-dot" : "";
    if (showHistory) {
      this.bellItem.tooltip = "Hide Notifications";
    } else if (count > 0) {
      this.bellItem.tooltip = `${count} New Notification${count > 1 ? "s" : ""}`;
    } else {
      this.bellItem.tooltip = history.length > 0 ? "No New Notifications" : "No Notifications";
    }
    this.bellItem.text = `$(bell${silent ? "-slash" : ""}${dot})`;
  };

  private handleKeyDown = (event: KeyboardEvent): void => {
    const { showHistory, toasts } = this.state;
    if (event.key !== KeyboardKeys.Escape) return;

    const newest = toasts.find((toast) => toast.displayState !== "removing");
    if (showHistory) {
      this.toggleHistory();
    } else if (newest) {
      this.hideToast(newest);
    }
  };

  private showInfo = (text: string): Promise<boolean> =>
    this.showAndWait(NotificationType.Information, text);

  private showWarning = (text: string): Promise<boolean> =>
    this.showAndWait(NotificationType.Warning, text);

  private showError = (text: string): Promise<boolean> =>
    this.showAndWait(NotificationType.Error, text);

  private async showAndWait(type: NotificationType, text: string): Promise<boolean> {
    await this.showNotification({ type, text });
    return true;
  }

  private statusBarButtonClick = async ({ type }: { type: string }): Promise<boolean> => {
    if (type !== showHistoryCommand) return false;
    this.toggleHistory();
    return true;
  };
}

function historyAction(tooltip: string, icon: IconGlyph, onClick: () => void): ReactNode {
  return (
    <Button imageOnly data-tooltip={tooltip} aria-label={tooltip} onClick={onClick}>
      <Icon className="actionIcon" src={icon} data-tooltip="inherit" />
    </Button>
  );
}

function countNew(history: HistoryEntry[]): number {
  return history.filter((entry) => entry.isNew).length;
}

/** No transition ends in a hidden window, or where the user wants no motion. */
function afterTransition(element: Element | null | undefined, action: () => void): void {
  const finish = (event?: Event) => {
    if (!event || event.target === element) {
      clearTimeout(timer);
      element?.removeEventListener("transitionend", finish);
      action();
    }
  };
  const timer = setTimeout(finish, transitionLimit);
  element?.addEventListener("transitionend", finish);
}
