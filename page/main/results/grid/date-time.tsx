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

/** Without it, the field would take six digits for a year. */
const last: Partial<Record<DateTimeInputType, string>> = {
  [DateTimeInputType.Date]: "9999-12-31",
  [DateTimeInputType.DateTime]: "9999-12-31T23:59:59",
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
        // With seconds.
        step={1}
        max={last[type]}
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
