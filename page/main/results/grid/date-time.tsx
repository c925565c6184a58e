import type { ClipboardEvent, KeyboardEvent, ReactNode, RefObject, SyntheticEvent } from "react";
import { createRef } from "react";
import { type DateTimeInputType, KeyboardKeys } from "../../../base";
import { ComponentBase, type ComponentProperties } from "../../../controls";

export interface DateTimeProperties extends ComponentProperties {
  type: DateTimeInputType;
  value?: string;
  autoFocus?: boolean;
  spellCheck?: boolean;
  innerRef?: RefObject<HTMLInputElement | null>;

  onChange?(event: SyntheticEvent, props: Readonly<DateTimeProperties>): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
  onCancel?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
}

const last: Partial<Record<DateTimeInputType, string>> = {
  date: "9999-12-31",
  "datetime-local": "9999-12-31T23:59:59",
};

/** A day as it stands in databases, and perhaps a time. */
const written = /(\d{4}-\d\d-\d\d)(?:[ T](\d\d:\d\d(?::\d\d)?))?$/;
/** The beginning of such a time. */
const timeBegins = /\d{4}-\d\d-\d\d[ T][\d:]*$/;

/**
 * A field for a date, a time or both. The browser fills its parts in the order of the user's language; a
 * text that begins with the year is taken as it is.
 */
export class DateTime extends ComponentBase<DateTimeProperties> {
  private readonly ownRef = createRef<HTMLInputElement>();
  private typed = "";

  constructor(props: DateTimeProperties) {
    super(props);

    this.addHandledProperties("type", "value", "autoFocus", "spellCheck", "innerRef");
  }

  /** Whether the field can show a moment as it is: it knows no fractions beyond a thousandth. */
  static canShow(type: DateTimeInputType, value: string): boolean {
    const input = document.createElement("input");
    input.type = type;
    input.value = value;
    return value === "" || input.value !== "";
  }

  override componentDidMount(): void {
    if (this.props.autoFocus) this.inputRef.current?.focus();
  }

  override render(): ReactNode {
    const { spellCheck = true, type, value } = this.props;
    return (
      <input
        ref={this.inputRef}
        type={type}
        // With seconds, and no more than four digits for the year.
        step={1}
        max={last[type]}
        className={this.getEffectiveClassNames(["dateTime"])}
        value={value}
        spellCheck={spellCheck}
        onChange={this.handleChange}
        onKeyDown={this.handleKeyDown}
        onPaste={this.handlePaste}
        {...this.unhandledProperties}
      />
    );
  }

  private get inputRef(): RefObject<HTMLInputElement | null> {
    return this.props.innerRef ?? this.ownRef;
  }

  private readonly handleChange = (event: SyntheticEvent<HTMLInputElement>): void =>
    this.props.onChange?.(event, { ...this.props, value: event.currentTarget.value });

  private readonly handlePaste = (event: ClipboardEvent): void =>
    this.takeWritten(event, event.clipboardData.getData("text").trim());

  private takeWritten(event: SyntheticEvent, text: string): void {
    const { type } = this.props;
    const [, day, time = "00:00"] = written.exec(text) ?? [];
    const value = type === "date" ? day : day && `${day}T${time}`;
    if (type === "time" || !value || !DateTime.canShow(type, value)) return;
    event.preventDefault();
    this.props.onChange?.(event, { ...this.props, value });
  }

  private readonly handleKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { onCancel, onConfirm } = this.props;
    const current = { ...this.props, value: event.currentTarget.value };
    this.typed = /^[-\d: T]$/.test(event.key) ? this.typed + event.key : "";
    if (timeBegins.test(this.typed)) event.preventDefault();
    this.takeWritten(event, this.typed);
    if (event.key === KeyboardKeys.Enter) onConfirm?.(event, current);
    if (event.key === KeyboardKeys.Escape) onCancel?.(event, this.props);
  };
}
