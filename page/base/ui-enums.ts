/** Enums of controls and pages. Numbers and texts are stored, compared or written to styles. */

export enum ComponentPlacement {
  TopLeft = "top-start",
  TopCenter = "top",
  TopRight = "top-end",
  RightTop = "right-start",
  RightCenter = "right",
  RightBottom = "right-end",
  BottomLeft = "bottom-start",
  BottomCenter = "bottom",
  BottomRight = "bottom-end",
  LeftTop = "left-start",
  LeftCenter = "left",
  LeftBottom = "left-end",
}

export enum MouseEventType {
  Click,
  DoubleClick,
  Enter,
  Leave,
  Down,
  Up,
  Move,
}

export enum KeyboardEventType {
  Down,
  Up,
  Press,
}

export enum PointerEventType {
  Down,
  Up,
  Move,
}

export enum DragEventType {
  Start,
  Over,
  Enter,
  Leave,
  Drop,
}

export enum FocusEventType {
  Focus,
  Blur,
}

export enum SelectionType {
  None,
  Highlight,
  Single,
  Multi,
}

export enum CheckState {
  Unchecked,
  Checked,
  Indeterminate,
}

export enum TextAlignment {
  Start = "start",
  Center = "center",
  End = "end",
}

export enum DropdownVariant {
  Default,
  AiryDropdown,
}

export enum StatusBarAlignment {
  Left = 1,
  Right = 2,
}

export enum NotificationType {
  Information,
  Warning,
  Error,
}

export enum TabPosition {
  Top = "top",
  Right = "right",
  Bottom = "bottom",
  Left = "left",
}

export enum SetDataAction {
  Replace,
  Update,
  Add,
  Set,
}

export enum CommonDialogValueOption {
  ReadOnly,
  Disabled,
  AutoFocus,
  Grouped,
  NewGroup,
  Hidden,
}

export enum EditorMode {
  /** Documents. */
  Standard,
  /** Shell consoles. */
  Terminal,
}

/** What the result area of a code block is doing: Execute is offered in Idle, Stop in all others. */
export enum LoadingState {
  Idle = "idle",
  Pending = "pending",
  Waiting = "waiting",
  Loading = "loading",
}

export enum DateTimeInputType {
  Date = "date",
  Time = "time",
  DateTime = "datetime-local",
  Week = "week",
  Month = "month",
}

export enum HexGrouping {
  None = "noGrouping",
  Byte = "grouping1",
  Word = "grouping2",
  DoubleWord = "grouping4",
  QuadWord = "grouping8",
}

export enum ConnectionTileAction {
  Open,
  CreateNew,
  Group,
  Back,
}

/** The keys of keyboard events that the page asks for. */
export const KeyboardKeys = {
  Alt: "Alt",
  Enter: "Enter",
  Tab: "Tab",
  Space: " ",
  ArrowDown: "ArrowDown",
  ArrowLeft: "ArrowLeft",
  ArrowRight: "ArrowRight",
  ArrowUp: "ArrowUp",
  Escape: "Escape",
  A: "a",
} as const;
