import type { KeyboardEvent, ReactNode, RefObject, SyntheticEvent } from "react";
import { createRef } from "react";
import { DateTimeInputType, KeyboardKeys } from "../../../base";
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

/**
 * Of a date. With more than four digits for the year, the field would wait for them, and where the year comes
 * last, it takes 2031-12-24 for a day of 1224. Older dates are for a text.
 */
const limits: Partial<Record<DateTimeInputType, { min: string; max: string }>> = {
  [DateTimeInputType.Date]: { min: "1583-01-01", max: "9999-12-31" },
  [DateTimeInputType.DateTime]: { min: "1583-01-01T00:00", max: "9999-12-31T23:59:59" },
};

/** The browser's field for a date, a time or both. */
export class DateTime extends ComponentBase<DateTimeProperties> {
  private readonly ownRef = createRef<HTMLInputElement>();

  constructor(props: DateTimeProperties) {
    super(props);

    this.addHandledProperties("type", "value", "autoFocus", "spellCheck", "innerRef");
  }

  /** Whether the field can show a moment as it is: it knows no fractions beyond a thousandth. */
  static canShow(type: DateTimeInputType, value: string): boolean {
    const input = document.createElement("input");
    Object.assign(input, { type, value, ...limits[type] });
    return value === "" || (input.value !== "" && !input.validity.rangeUnderflow);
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
        // With seconds.
        step={1}
        {...limits[type]}
        className={this.getEffectiveClassNames(["dateTime"])}
        value={value}
        spellCheck={spellCheck}
        onChange={this.handleChange}
        onKeyDown={this.handleKeyDown}
        {...this.unhandledProperties}
      />
    );
  }

  private get inputRef(): RefObject<HTMLInputElement | null> {
    return this.props.innerRef ?? this.ownRef;
  }

  private readonly handleChange = (event: SyntheticEvent<HTMLInputElement>): void => {
    this.props.onChange?.(event, { ...this.props, value: event.currentTarget.value });
  };

  private readonly handleKeyDown = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { onCancel, onConfirm } = this.props;
    const current = { ...this.props, value: event.currentTarget.value };
    if (event.key === KeyboardKeys.Enter) onConfirm?.(event, current);
    if (event.key === KeyboardKeys.Escape) onCancel?.(event, this.props);
  };
}
