import type { ClipboardEvent, KeyboardEvent, ReactNode, RefObject, SyntheticEvent } from "react";
import { createRef } from "react";
import { DateTimeInputType, KeyboardKeys } from "../../../base";
import { ComponentBase, type ComponentProperties } from "../../../controls";

export interface DateTimeProperties extends ComponentProperties {
  type: DateTimeInputType;
  value?: string;
  autoFocus?: boolean;
  spellCheck?: boolean;
  innerRef?: RefObject<HTMLInputElement | null>;

  /** Also tells whether it was typed. Where a part was chosen, the arrow keys step it. */
  onChange?(event: SyntheticEvent, props: Readonly<DateTimeProperties>, isTyped: boolean): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
  onCancel?(event: KeyboardEvent, props: Readonly<DateTimeProperties>): void;
}

/** In its part, 27 would be the year 27. */
const first: Partial<Record<DateTimeInputType, string>> = {
  date: "1000-01-01",
  "datetime-local": "1000-01-01T00:00",
};
const last: Partial<Record<DateTimeInputType, string>> = {
  date: "9999-12-31",
  "datetime-local": "9999-12-31T23:59:59",
};

interface DateTimeState {
  /** In place of the parts. */
  written?: string;
}

/**
 * A field for a date, a time or both. Who types at once writes a text in place of the value, which is read as
 * a whole. Who first goes to one of the parts that the browser gives the field changes the parts.
 */
export class DateTime extends ComponentBase<DateTimeProperties, DateTimeState> {
  override state: DateTimeState = {};

  private readonly ownRef = createRef<HTMLInputElement>();
  /** Into a part, since the user went there. */
  private typed?: string;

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
        min={first[type]}
        max={last[type]}
        className={this.getEffectiveClassNames(["dateTime"])}
        value={written ?? value}
        spellCheck={spellCheck}
        onChange={this.handleChange}
        onKeyDown={this.handleKeyDown}
        onKeyPress={this.handleKeyPress}
        onPaste={this.handlePaste}
        onPointerDown={this.enterPart}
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
      this.props.onChange?.(event, { ...this.props, value }, Boolean(this.typed));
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
    if (this.state.written !== undefined || event.key.length > 1) return;
    const text = (this.typed ?? "") + event.key;
    // The parts know no separators, and would take 1/14/2031 for a day in November.
    if (this.typed !== undefined && !/^\d+[-/.:]$/.test(text)) {
      this.typed = text;
      return;
    }
    event.preventDefault();
    this.write(event, text);
  };

  private readonly handleKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { onCancel, onConfirm } = this.props;
    const current = { ...this.props, value: event.currentTarget.value };
    const isDeleted = /^(Backspace|Delete)$/.test(event.key);
    if (isDeleted && this.typed === undefined && this.state.written === undefined) {
      event.preventDefault();
      this.write(event, "");
    } else if (isDeleted || event.key.startsWith("Arrow")) this.enterPart();
    // The browser would select the texts around the parts, or open a list in which Enter chooses this moment.
    const isSelectAll = (event.ctrlKey || event.metaKey) && event.key === KeyboardKeys.A;
    const isForText = isSelectAll || event.key === KeyboardKeys.Space;
    if (isForText && this.state.written === undefined) event.preventDefault();
    if (event.key === KeyboardKeys.Enter) onConfirm?.(event, current);
    if (event.key === KeyboardKeys.Escape) onCancel?.(event, this.props);
  };

  private readonly enterPart = (): void => {
    this.typed = "";
  };
}

/** The moment that a text means, as fields and databases write it. Nothing when it is not whole. */
function momentOf(written: string, type: DateTimeInputType): string | undefined {
  // Some keyboards write wide digits.
  const text = written.normalize("NFKC").trim();
  if (text === "") return text;
  if (type === "time") return timeOf(text);
  // A time in digits may follow at once.
  const parts = text.replace(/^(\d{8})(?=(\d\d){2,3}\D*$)/, "$1 ");
  const [, day = "", clock = "00:00"] = /^([\d/.-]+)(?:[ T]+(.+))?$/.exec(parts) ?? [];
  const date = /^\d+$/.test(day) ? dateOfDigits(day) : dateOf(day);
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
  const date = [year, ...rest.map((part) => part.padStart(2, "0"))].join("-");
  return isWhole && DateTime.canShow(DateTimeInputType.Date, date) ? date : undefined;
}

/** The one day that digits alone can mean: 1112031 is one in January or in November. */
function dateOfDigits(digits: string): string | undefined {
  const dates = digitForms.flatMap((form) => {
    const numbers = form.exec(digits)?.slice(1) ?? [];
    return dateOf(numbers.join(ownSeparator)) ?? [];
  });
  const [date, ...others] = new Set(dates);
  return others.length === 0 ? date : undefined;
}

const dateParts = ["year", "month", "day"];

/** Of the user's language. */
const ownParts = new Intl.DateTimeFormat().formatToParts();
const ownOrder = ownParts
  .map(({ type }) => type as string)
  .filter((type) => dateParts.includes(type));
const ownSeparator = ownParts.find(({ type }) => type === "literal")!.value.trim();

/** Years of our times: in others, the digits could also be a day and a month. */
const digitForms = [dateParts, ownOrder].flatMap((order) =>
  [
    [2, 2],
    [1, 2],
    [2, 1],
  ].map(([month, day]) => {
    const forms: Record<string, string> = {
      year: "((?:1[6-9]|2\\d)\\d\\d|9999)",
      month: `(\\d{${month}})`,
      day: `(\\d{${day}})`,
    };
    return new RegExp(`^${order.map((part) => forms[part]).join("")}$`);
  }),
);

/** Of a day's 24 hours, unless the text says which half it means. */
function timeOf(text: string): string | undefined {
  const parts = text.replace(/^(-?\d\d?)(\d\d)(\d\d)?(?![\d:])/, (_, ...numbers) => {
    return numbers.slice(0, 3).filter(Boolean).join(":");
  });
  const [, sign, hours, rest, half] = wholeTime.exec(parts) ?? [];
  if (!hours) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : hours;
  return sign + String(hour).padStart(2, "0") + rest;
}

const wholeTime = /^(-?)(\d{1,3})((?::[0-5]\d){1,2}(?:\.\d+)?)(?: ?([ap])m?)?$/i;
