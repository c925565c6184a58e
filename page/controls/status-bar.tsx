import type { MouseEvent, ReactNode } from "react";
import { StatusBarAlignment } from "../base";
import { requisitions } from "../messaging";
import { Button } from "./button";
import { ComponentBase } from "./component-base";
import { Container } from "./container";
import { glyphClassNames } from "./icon";
import { ContentAlignment } from "./layout";
import {
  ProxyStatusBarItem,
  type StatusBarColor,
  type StatusBarEntry,
  StatusBarItem,
  type StatusBarItemOptions,
} from "./status-bar-item";
import "./status-bar.css";

declare module "../messaging/hub-events" {
  interface HubEvents {
    statusBarButtonClick: { type: string; event?: MouseEvent };
  }
}

interface StatusBarState {
  items: StatusBarItem[];
}

/** All status messages share this item. It stands behind the items with a priority of their own. */
const messageItemOptions: StatusBarItemOptions = {
  id: "vyr.fe.statusBarMessage",
  alignment: StatusBarAlignment.Left,
  priority: -1000,
};

const defaultMessageTime = 5000;

/** The strip of items at the bottom of the page. */
export class StatusBar extends ComponentBase<{}, StatusBarState> {
  /** The bar of the page, if it has one. */
  private static current?: StatusBar;

  override state: StatusBarState = { items: [] };

  /** What hides status messages, by the id of their item. */
  private readonly messageTimers = new Map<string, ReturnType<typeof setTimeout>>();

  static createStatusBarItem(options: StatusBarItemOptions): StatusBarEntry {
    return StatusBar.current?.addItem(options) ?? new ProxyStatusBarItem(options);
  }

  /** Shows a text for a time in milliseconds, or until a promise settles. */
  static setStatusBarMessage(
    text: string,
    until?: number | Promise<unknown>,
  ): { dispose: () => void } {
    if (StatusBar.current) return StatusBar.current.showMessage(text, until);

    const timeout = typeof until === "number" ? until : undefined;
    const item = new ProxyStatusBarItem({ ...messageItemOptions, text, timeout });
    if (until instanceof Promise) {
      const hide = () => item.hide();
      until.then(hide, hide);
    }
    return { dispose: () => item.dispose() };
  }

  override componentDidMount(): void {
    StatusBar.current = this;
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    if (StatusBar.current === this) {
      StatusBar.current = undefined;
    }
    for (const timer of this.messageTimers.values()) {
      clearTimeout(timer);
    }
  }

  override render(): ReactNode {
    return (
      <Container
        className={this.getEffectiveClassNames(["statusbar", "verticalCenterContent"])}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {this.renderGroup("leftItems", StatusBarAlignment.Left)}
        {this.renderGroup("rightItems", StatusBarAlignment.Right)}
      </Container>
    );
  }

  private renderGroup(className: string, alignment: StatusBarAlignment): ReactNode {
    const priorityOf = (item: StatusBarItem) => item.priority ?? -1_000_000;
    const items = this.state.items
      .filter((item) => item.visible && item.alignment === alignment)
      .sort((left, right) => priorityOf(right) - priorityOf(left));

    return (
      <Container
        className={className}
        crossAlignment={ContentAlignment.Stretch}
        fixedScrollbars={false}
      >
        {items.map((item) => (
          <Button
            key={item.number}
            id={item.id}
            className="statusbarItem"
            title={item.tooltip}
            imageOnly={!item.text}
            disabled={!item.command}
            style={{
              color: colorValue(item.color),
              backgroundColor: colorValue(item.backgroundColor),
            }}
            {...{ "data-command": item.command }}
            onClick={(event) => reportClick(item, event as MouseEvent)}
          >
            {renderStatusText(item.text)}
          </Button>
        ))}
      </Container>
    );
  }

  private redraw = (): void => this.forceUpdate();

  private removeItem = (item: StatusBarItem): void =>
    this.setState(({ items }) => ({ items: items.filter((candidate) => candidate !== item) }));

  private addItem(options: StatusBarItemOptions): StatusBarItem {
    const item = new StatusBarItem(options, this.redraw, this.removeItem);
    this.setState(({ items }) => ({ items: [...items, item] }));
    return item;
  }

  private messageItem?: StatusBarItem;

  private showMessage(text: string, until?: number | Promise<unknown>): { dispose: () => void } {
    const id = messageItemOptions.id as string;
    clearTimeout(this.messageTimers.get(id));
    this.messageTimers.delete(id);

    this.messageItem ??= this.addItem(messageItemOptions);
    const item = this.messageItem;
    item.text = text;
    item.show();

    const hide = () => item.hide();
    if (until instanceof Promise) {
      until.then(hide, hide);
    } else {
      item.timeout = until ?? defaultMessageTime;
      this.messageTimers.set(id, setTimeout(hide, item.timeout));
    }

    return { dispose: hide };
  }
}

/** Draws references like "$(bell)" and "$(loading~spin)" in a text as icons. */
function renderStatusText(text: string): ReactNode[] {
  return text
    .replace(/[\r\n]/g, "")
    .split(/(\$\([a-z~-]+\))/)
    .filter((part) => part !== "")
    .map((part, index) => {
      const name = /^\$\(([a-z~-]+)\)$/.exec(part)?.[1];
      if (!name) return part;

      const glyph = name.replace(/~spin$/, "");
      const spin = glyph === name ? "" : " codicon-modifier-spin";

      // biome-ignore lint/suspicious/noArrayIndexKey: the same icon may come twice
      return <span key={index} className={glyphClassNames(glyph) + spin} />;
    });
}

function colorValue(color?: string | StatusBarColor): string | undefined {
  return typeof color === "object" ? `var(${color.variableName})` : color;
}

function reportClick(item: StatusBarItem, event: MouseEvent): void {
  void requisitions.execute("statusBarButtonClick", { type: item.command ?? "", event });
}
