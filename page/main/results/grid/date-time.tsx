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

  /** Also tells whether a whole day was typed. From single parts the arrow keys lead to another one. */
  onChange?(event: SyntheticEvent, props: Readonly<DateTimeProperties>, isWhole: boolean): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
  onCancel?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
}

const last: Partial<Record<DateTimeInputType, string>> = {
  date: "9999-12-31",
  "datetime-local": "9999-12-31T23:59:59",
};

/**
 * The keys that make clear that a text is being typed. The parts of the field know no separators, and would
 * take 1/4/2031 for a day in December.
 */
const beginnings: Partial<Record<DateTimeInputType, RegExp>> = {
  date: /^\d+[-/.]$/,
  "datetime-local": /^\d+[-/.]$/,
  // A span of time can be negative.
  time: /^(\d+:|-)$/,
};

interface DateTimeState {
  /** In place of the parts. */
  written?: string;
}

/**
 * A field for a date, a time or both. The browser gives it parts in the order of the user's language. A
 * text with separators is read as a whole: in this order, too, or as databases write it, with the year first.
 */
export class DateTime extends ComponentBase<DateTimeProperties, DateTimeState> {
  override state: DateTimeState = {};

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
    const { written } = this.state;
    return (
      <input
        ref={this.inputRef}
        // The same element, so that the focus stays.
        type={written === undefined ? type : "text"}
        // With seconds, and no more than four digits for the year.
        step={1}
        max={last[type]}
        className={this.getEffectiveClassNames(["dateTime"])}
        value={written ?? value}
        spellCheck={spellCheck}
        onChange={this.handleChange}
        onKeyDown={this.handleKeyDown}
        onKeyPress={this.handleKeyPress}
        onPaste={this.handlePaste}
        onPointerDown={this.forgetTyped}
        {...this.unhandledProperties}
      />
    );
  }

  private get inputRef(): RefObject<HTMLInputElement | null> {
    return this.props.innerRef ?? this.ownRef;
  }

  private readonly handleChange = (event: SyntheticEvent<HTMLInputElement>): void => {
    const { value } = event.currentTarget;
    if (this.state.written === undefined) {
      this.props.onChange?.(event, { ...this.props, value }, /^\d{8}$/.test(this.typed));
      return;
    }
    // Whoever looks at the text itself would see it with its own separators.
    event.stopPropagation();
    this.write(event, value);
  };

  private write(event: SyntheticEvent<HTMLInputElement>, written: string): void {
    const value = momentOf(written, this.props.type);
    event.currentTarget.setCustomValidity(value === undefined ? "incomplete" : "");
    this.setState({ written });
    this.props.onChange?.(event, { ...this.props, value: value ?? "" }, true);
  }

  private readonly handlePaste = (event: ClipboardEvent<HTMLInputElement>): void => {
    const text = event.clipboardData.getData("text").trim();
    if (this.state.written !== undefined || !text) return;
    event.preventDefault();
    this.write(event, text);
  };

  /** Also the key that has opened the field: it went down elsewhere. */
  private readonly handleKeyPress = (event: KeyboardEvent<HTMLInputElement>): void => {
    this.typed += event.key;
    const { type } = this.props;
    const text = beginnings[type]?.test(this.typed) ? this.typed : dayOfDigits(this.typed, type);
    if (this.state.written !== undefined || !text) return;
    event.preventDefault();
    this.write(event, text);
  };

  private readonly handleKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { onCancel, onConfirm } = this.props;
    const current = { ...this.props, value: event.currentTarget.value };
    if (event.key === "Backspace") this.typed = this.typed.slice(0, -1);
    // They lead to other parts.
    else if (/^(Arrow|Tab)/.test(event.key)) this.forgetTyped();
    // The browser would select the texts around the parts, or open a list in which Enter chooses this moment.
    const isSelectAll = (event.ctrlKey || event.metaKey) && event.key === KeyboardKeys.A;
    const isForText = isSelectAll || event.key === KeyboardKeys.Space;
    if (isForText && this.state.written === undefined) event.preventDefault();
    if (event.key === KeyboardKeys.Enter) onConfirm?.(event, current);
    if (event.key === KeyboardKeys.Escape) onCancel?.(event, this.props);
  };

  private readonly forgetTyped = (): void => {
    this.typed = "";
  };
}

/** A day written as 20311224. Nobody means 2/03/1224, and with the year last no day of our times looks so. */
function dayOfDigits(typed: string, type: DateTimeInputType): string | undefined {
  const [, ...parts] = /^((?:19|20)\d\d)(\d\d)(\d\d)$/.exec(typed) ?? [];
  const text = parts.join("-");
  return type !== "time" && momentOf(text, type) ? text : undefined;
}

/** The moment that a text means, as fields and databases write it. Nothing when it is not whole. */
function momentOf(written: string, type: DateTimeInputType): string | undefined {
  const text = written.trim();
  if (text === "") return text;
  if (type === "time") return timeOf(text);
  const [, day = "", clock = "00:00"] = /^([\d/.-]+)(?:[ T]+(.+))?$/.exec(text) ?? [];
  const date = dateOf(day);
  const time = timeOf(clock);
  if (!date || !time) return undefined;
  const moment = type === "date" ? date : `${date}T${time}`;
  // Without the fraction of a second, which can be longer than the field knows.
  return DateTime.canShow(type, moment.slice(0, 19)) ? moment : undefined;
}

function dateOf(text: string): string | undefined {
  const numbers = text.split(/[-/.]/);
  const isYearFirst = numbers[0].length === 4;
  // Where 1.4.2031 is written, it is a day in April, and 1/4/2031 is what the field shows for one in January.
  if (!isYearFirst && !text.includes(ownSeparator)) return undefined;
  const order = isYearFirst ? dateParts : ownOrder;
  const [year, ...rest] = dateParts.map((part) => numbers[order.indexOf(part)] ?? "");
  const isWhole = numbers.length === 3 && year.length === 4;
  return isWhole ? [year, ...rest.map((part) => part.padStart(2, "0"))].join("-") : undefined;
}

const dateParts = ["year", "month", "day"];

/** Of the user's language. */
const ownParts = new Intl.DateTimeFormat().formatToParts();
const ownOrder = ownParts
  .map(({ type }) => type as string)
  .filter((type) => dateParts.includes(type));
const ownSeparator = ownParts.find(({ type }) => type === "literal")!.value.trim();

/** Of a day's 24 hours, unless the text says which half it means. */
function timeOf(text: string): string | undefined {
  const [, sign, hours, rest, half] = wholeTime.exec(text) ?? [];
  if (!hours) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : hours;
  return sign + String(hour).padStart(2, "0") + rest;
}

const wholeTime = /^(-?)(\d{1,3})((?::[0-5]\d){1,2}(?:\.\d+)?)(?: ?([ap])m?)?$/i;
