import { StatusBarAlignment } from "../base";
import { requisitions } from "../messaging";

declare module "../messaging/hub-events" {
  interface HubEvents {
    updateStatusBarItem: { id: string; [detail: string]: unknown };
  }
}

/** A colour that follows the theme. */
export interface StatusBarColor {
  /** The style variable of the colour's key. */
  variableName: string;
}

export interface StatusBarItemOptions {
  id?: string;
  text?: string;
  tooltip?: string;
  command?: string;
  alignment?: StatusBarAlignment;
  /** Items with a higher one stand further left in their group. */
  priority?: number;
  timeout?: number;
}

/** What page modules see of an item, whether or not the page has a status bar. */
export interface StatusBarEntry {
  readonly id: string;
  readonly alignment: StatusBarAlignment;
  readonly priority?: number;
  name?: string;
  text: string;
  tooltip?: string;
  color?: string | StatusBarColor;
  backgroundColor?: string | StatusBarColor;
  command?: string;
  accessibilityInformation?: unknown;
  timeout?: number;

  show(): void;
  hide(): void;
  dispose(): void;
}

/** What both kinds of items keep. */
abstract class StatusBarEntryBase {
  readonly alignment: StatusBarAlignment;
  readonly priority?: number;
  name?: string;
  tooltip?: string;
  color?: string | StatusBarColor;
  backgroundColor?: string | StatusBarColor;
  command?: string;
  accessibilityInformation?: unknown;

  protected currentText: string;

  constructor({ alignment, priority, text, tooltip }: StatusBarItemOptions) {
    this.alignment = alignment ?? StatusBarAlignment.Left;
    this.priority = priority;
    this.tooltip = tooltip;
    this.currentText = text ?? "";
  }
}

/** An item of the status bar in the page. */
export class StatusBarItem extends StatusBarEntryBase implements StatusBarEntry {
  private static nextNumber = 0;

  readonly id: string;
  /** Tells items apart that stand for the same: one may come before the other has gone. */
  readonly number = StatusBarItem.nextNumber++;

  private currentTimeout?: number;
  private isVisible = true;

  constructor(
    options: StatusBarItemOptions,
    private readonly redraw: () => void,
    private readonly remove: (item: StatusBarItem) => void,
  ) {
    super(options);
    this.id = options.id ?? `statusBarItem.${this.number}`;
    this.command = options.command;
    this.currentTimeout = options.timeout;
  }

  get text(): string {
    return this.currentText;
  }

  set text(value: string) {
    this.currentText = value;
    this.redraw();
  }

  get timeout(): number | undefined {
    return this.currentTimeout;
  }

  set timeout(value: number | undefined) {
    this.currentTimeout = value;
    this.redraw();
  }

  get visible(): boolean {
    return this.isVisible;
  }

  show(): void {
    this.isVisible = true;
    this.redraw();
  }

  hide(): void {
    this.isVisible = false;
    this.redraw();
  }

  dispose(): void {
    this.remove(this);
  }
}

/** An item while the page has no status bar: whatever holds the page is told to show it. */
export class ProxyStatusBarItem extends StatusBarEntryBase implements StatusBarEntry {
  private static nextId = 0;

  readonly id: string;
  timeout?: number;

  constructor(options: StatusBarItemOptions) {
    super(options);
    const id = options.id ?? `statusBarItem.${ProxyStatusBarItem.nextId++}`;
    this.id = id.startsWith("vyr.") ? id : `vyr.${id}`;
    this.timeout = options.timeout;
    this.show();
  }

  get text(): string {
    return this.currentText;
  }

  set text(value: string) {
    this.currentText = value;
    this.send({ state: "show", ...this.content });
  }

  show(): void {
    this.send({ state: "show", ...this.content, timeout: this.timeout });
  }

  hide(): void {
    this.send({ state: "hide" });
  }

  dispose(): void {
    this.send({ state: "dispose" });
  }

  private get content(): Record<string, unknown> {
    const { alignment, priority, text, tooltip } = this;
    return { text, tooltip, alignment, priority };
  }

  private send(data: Record<string, unknown>): void {
    requisitions.executeRemote("updateStatusBarItem", { id: this.id, ...data });
  }
}
