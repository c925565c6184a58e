import {
  type AriaAttributes,
  Component,
  type CSSProperties,
  type DragEvent,
  type FocusEvent,
  type HTMLAttributes,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type SyntheticEvent,
} from "react";
import {
  classNames,
  DragEventType,
  FocusEventType,
  KeyboardEventType,
  Lifetime,
  MouseEventType,
  PointerEventType,
} from "../base";
import "./controls.css";

/**
 * What every control accepts. Anything a control doesn't consume itself reaches its main element.
 *
 * The handlers are written as methods so that a caller may declare the properties of the very
 * control it handles, e.g. `(event, props: ButtonProperties) => …`.
 */
export interface ComponentProperties extends AriaAttributes, PassedAttributes {
  children?: ReactNode;
  className?: string;
  size?: string | number;
  disabled?: boolean;
  style?: CSSProperties;
  "data-tooltip"?: string;

  onClick?(event: MouseEvent | KeyboardEvent, props: Readonly<ComponentProperties>): void;
  onDoubleClick?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onKeyDown?(event: KeyboardEvent, props: Readonly<ComponentProperties>): void;
  onKeyUp?(event: KeyboardEvent, props: Readonly<ComponentProperties>): void;
  onKeyPress?(event: KeyboardEvent, props: Readonly<ComponentProperties>): void;
  onFocus?(event: FocusEvent, props: Readonly<ComponentProperties>): void;
  onBlur?(event: FocusEvent, props: Readonly<ComponentProperties>): void;
  onMouseEnter?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onMouseLeave?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onMouseDown?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onMouseUp?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onMouseMove?(event: MouseEvent, props: Readonly<ComponentProperties>): void;
  onPointerDown?(event: PointerEvent, props: Readonly<ComponentProperties>): void;
  onPointerUp?(event: PointerEvent, props: Readonly<ComponentProperties>): void;
  onPointerMove?(event: PointerEvent, props: Readonly<ComponentProperties>): void;
  onDragStart?(event: DragEvent, props: Readonly<ComponentProperties>): void;
  onDragOver?(event: DragEvent, props: Readonly<ComponentProperties>): void;
  onDragEnter?(event: DragEvent, props: Readonly<ComponentProperties>): void;
  onDragLeave?(event: DragEvent, props: Readonly<ComponentProperties>): void;
  onDrop?(event: DragEvent, props: Readonly<ComponentProperties>): void;
}

type PassedAttributes = Pick<
  HTMLAttributes<HTMLElement>,
  | "id"
  | "title"
  | "role"
  | "tabIndex"
  | "draggable"
  | "hidden"
  | "onContextMenu"
  | "onKeyDownCapture"
  | "onPaste"
  | "onScroll"
  | "onWheel"
  | "onTransitionEnd"
>;

/**
 * The base of all controls and page components. It tells the properties a control consumes from
 * those it passes on, puts a hook of the control between each element event and the caller's
 * handler, keeps events away from disabled controls, and composes the style classes.
 */
export class ComponentBase<
  P extends ComponentProperties = ComponentProperties,
  S = {},
> extends Component<P, S> {
  /** Owns what the component has begun, and ends it with the component. */
  protected readonly lifetime = new Lifetime();

  /** Properties that never reach the main element. */
  protected readonly handledProps: string[] = [...baseHandledProps];

  /** Events that the control's hooks see even if the caller gave no handler. */
  protected readonly forcedEvents = new Set<EventProperty>();

  /** Made once, so that the element keeps its listeners from one render to the next. */
  private readonly internalHandlers = new Map<EventProperty, (event: SyntheticEvent) => void>(
    eventProperties.map((name) => [name, (event) => this.dispatch(name, event)]),
  );

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  /** Applies a state change and resolves once it has been drawn. */
  setStatePromise<K extends keyof S>(state: Parameters<Component<P, S>["setState"]>[0]) {
    return new Promise<void>((resolve) => this.setState<K>(state as Pick<S, K>, resolve));
  }

  /** The class text of the main element: base class, the control's classes, the caller's. */
  protected getEffectiveClassNames(classes: Array<string | undefined | null | false>): string {
    // A control may hand its own finished class text to an inner control: name the base once.
    const own = this.props.className?.replace(/(^|\s)vyr(\s|$)/, "$1");
    return classNames("vyr", classes, own, this.props.size);
  }

  /** Picks the class that stands for a value: from a list by index, or a single one when set. */
  protected classFromProperty(
    value: boolean | number | string | null | undefined,
    classes: string | string[],
  ): string | undefined {
    if (value === undefined || value === null) return undefined;

    if (Array.isArray(classes)) return classes[Number(value)];
    return value ? classes : undefined;
  }

  protected addHandledProperties(...names: Array<keyof P & string>): void {
    this.handledProps.push(...names);
  }

  protected connectEvents(...names: EventProperty[]): void {
    for (const name of names) {
      this.forcedEvents.add(name);
    }
  }

  protected connectDragEvents(): void {
    this.connectEvents("onDragStart", "onDragOver", "onDragEnter", "onDragLeave", "onDrop");
  }

  /** What the caller wants on the main element, other than handlers of events. */
  protected get passedProperties(): Record<string, unknown> {
    return Object.fromEntries(
      Object.entries(this.props).filter(([name]) => !this.handledProps.includes(name)),
    );
  }

  /** What a control spreads onto its main element, after its own attributes. */
  protected get unhandledProperties(): Record<string, unknown> {
    const result = this.passedProperties;
    for (const name of eventProperties) {
      if (this.props[name] || this.forcedEvents.has(name)) {
        result[name] = this.internalHandlers.get(name);
      }
    }

    return result;
  }

  // Hooks for the controls. An answer of false keeps the event from the caller's handler.

  protected handleMouseEvent(_type: MouseEventType, _event: MouseEvent): boolean {
    return true;
  }

  protected handleKeyboardEvent(_type: KeyboardEventType, _event: KeyboardEvent): boolean {
    return true;
  }

  protected handleFocusEvent(_type: FocusEventType, _event: FocusEvent): boolean {
    return true;
  }

  protected handlePointerEvent(_type: PointerEventType, _event: PointerEvent): boolean {
    return true;
  }

  protected handleDragEvent(_type: DragEventType, _event: DragEvent): boolean {
    return true;
  }

  protected isDisabled(event: SyntheticEvent): boolean {
    if (!this.props.disabled) return false;
    // The Tab key leads on from here all the same, and the keys of the application's commands work.
    const { altKey, ctrlKey, key, metaKey } = event as KeyboardEvent;
    const leadsOn = /^(Tab|F\d+)$/.test(key) || altKey || ctrlKey || metaKey;
    if (!key || !leadsOn) event.preventDefault();
    return true;
  }

  private dispatch(name: EventProperty, event: SyntheticEvent): void {
    // What a control has opened elsewhere on the page, such as a menu, keeps its events to itself.
    if (!event.currentTarget.contains(event.target as Node)) return;

    // A disabled control still has to accept or refuse what is dragged over it.
    if (name !== "onDragOver" && this.isDisabled(event)) return;

    const [hook, type] = eventTable[name];
    const handle = this[hook] as (type: number, event: SyntheticEvent) => boolean;
    if (handle.call(this, type, event)) {
      const callerHandler = this.props[name] as CallerHandler | undefined;
      callerHandler?.(event, this.props);
    }
  }
}

type CallerHandler = (event: SyntheticEvent, props: ComponentProperties) => void;

/** Which hook an element event goes to, and how the hook calls it. */
const eventTable = {
  onClick: ["handleMouseEvent", MouseEventType.Click],
  onDoubleClick: ["handleMouseEvent", MouseEventType.DoubleClick],
  onKeyDown: ["handleKeyboardEvent", KeyboardEventType.Down],
  onKeyUp: ["handleKeyboardEvent", KeyboardEventType.Up],
  onKeyPress: ["handleKeyboardEvent", KeyboardEventType.Press],
  onFocus: ["handleFocusEvent", FocusEventType.Focus],
  onBlur: ["handleFocusEvent", FocusEventType.Blur],
  onMouseEnter: ["handleMouseEvent", MouseEventType.Enter],
  onMouseLeave: ["handleMouseEvent", MouseEventType.Leave],
  onMouseDown: ["handleMouseEvent", MouseEventType.Down],
  onMouseUp: ["handleMouseEvent", MouseEventType.Up],
  onMouseMove: ["handleMouseEvent", MouseEventType.Move],
  onPointerDown: ["handlePointerEvent", PointerEventType.Down],
  onPointerUp: ["handlePointerEvent", PointerEventType.Up],
  onPointerMove: ["handlePointerEvent", PointerEventType.Move],
  onDragStart: ["handleDragEvent", DragEventType.Start],
  onDragOver: ["handleDragEvent", DragEventType.Over],
  onDragEnter: ["handleDragEvent", DragEventType.Enter],
  onDragLeave: ["handleDragEvent", DragEventType.Leave],
  onDrop: ["handleDragEvent", DragEventType.Drop],
} as const;

export type EventProperty = keyof typeof eventTable;

const eventProperties = Object.keys(eventTable) as EventProperty[];

const baseHandledProps = [
  "class",
  "className",
  "size",
  "children",
  "onChange",
  "onConfirm",
  "onCancel",
  "onMouseEnter",
  "onMouseLeave",
  "onMouseDown",
  "onMouseUp",
  "onMouseMove",
  "onPointerDown",
  "onPointerUp",
  "onPointerMove",
  "onDragStart",
  "onDragOver",
  "onDragEnter",
  "onDragLeave",
  "onDrop",
  "onFocus",
  "onBlur",
  "onResize",
  "onClick",
  "onDoubleClick",
  "onKeyDown",
  "onKeyUp",
  "onKeyPress",
  "onAction",
  "onMount",
  "onUnmount",
  "onItemClick",
  "onOpen",
  "onClose",
  "onSelect",
];
