import {
  type ChangeEvent,
  createRef,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from "react";
import { clampValue, isNumericValue, KeyboardKeys, TextAlignment, toNumericValue } from "../base";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Grid, GridCell } from "./grid";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import { Input, type InputProperties } from "./input";
import { ContentAlignment } from "./layout";
import "./up-down.css";

type NumericValue = number | bigint;

export interface UpDownProperties extends ComponentProperties {
  value?: NumericValue | string;
  min?: NumericValue;
  max?: NumericValue;
  step?: number;
  /** Shown in an empty field, from where steps then start. */
  placeholder?: NumericValue | string;
  /** The field may be empty. Unset, it may if the first value was missing. */
  nullable?: boolean;
  textAlignment?: TextAlignment;
  innerRef?: RefObject<HTMLDivElement | null>;

  /** Gets the text as typed, or the number after a step. */
  onChange?(value: NumericValue | string, props: Readonly<UpDownProperties>): void;
  onConfirm?(value: NumericValue | undefined, props: Readonly<UpDownProperties>): void;
  onCancel?(props: Readonly<UpDownProperties>): void;
}

interface UpDownState {
  currentValue?: NumericValue;
  /** What is being typed: it may not be a number yet, as "-" or "1.". */
  typedText?: string;
  startedEmpty?: boolean;
}

/** A number field with buttons for the next and the previous number. Its owner keeps the value. */
export class UpDown extends ComponentBase<UpDownProperties, UpDownState> {
  override state: UpDownState = {};

  private readonly ownRef = createRef<HTMLDivElement>();

  constructor(props: UpDownProperties) {
    super(props);

    this.addHandledProperties(
      "value",
      "min",
      "max",
      "step",
      "placeholder",
      "nullable",
      "disabled",
      "textAlignment",
      "id",
      "innerRef",
      "aria-label",
    );
  }

  static getDerivedStateFromProps(
    { max, min, nullable, value }: UpDownProperties,
    state: UpDownState,
  ): Partial<UpDownState> {
    const startedEmpty = state.startedEmpty ?? isMissing(value);
    const number = readNumber(value, nullable ?? startedEmpty);

    return {
      startedEmpty,
      currentValue: number === undefined ? undefined : clampValue<NumericValue>(number, min, max),
    };
  }

  override componentDidMount(): void {
    const element = this.gridRef.current;
    element?.style.setProperty("--item-height", `${element.offsetHeight}px`);

    // The user may already be typing elsewhere, and a dialog begins with its first field.
    if (!document.activeElement?.matches("input, textarea") && !element?.closest(".dialog")) {
      element?.querySelector("input")?.focus({ preventScroll: true });
    }
  }

  override render(): ReactNode {
    const { disabled, id = "upDownInput", placeholder } = this.props;

    return (
      <Grid
        innerRef={this.gridRef}
        className={this.getEffectiveClassNames(["upDown"])}
        columns={["auto", 16]}
        {...this.unhandledProperties}
      >
        <GridCell id="content" rowSpan={2} crossAlignment={ContentAlignment.Center}>
          <Input
            id={id}
            aria-label={this.props["aria-label"]}
            value={this.shownText}
            placeholder={placeholder?.toString()}
            textAlignment={this.props.textAlignment ?? TextAlignment.End}
            spellCheck={false}
            disabled={disabled}
            onChange={this.handleInputChange}
            onConfirm={this.handleConfirm}
            onCancel={this.handleCancel}
            onCustomKeyDown={this.handleArrowKeys}
            onBlur={this.handleBlur}
          />
        </GridCell>
        <Button
          id="up"
          aria-hidden
          imageOnly
          tabIndex={-1}
          disabled={disabled}
          onClick={() => this.step(1)}
        >
          <Icon src={IconGlyph.ChevronUp} />
        </Button>
        <Button
          id="down"
          aria-hidden
          imageOnly
          tabIndex={-1}
          disabled={disabled}
          onClick={() => this.step(-1)}
        >
          <Icon src={IconGlyph.ChevronDown} />
        </Button>
      </Grid>
    );
  }

  private get gridRef(): RefObject<HTMLDivElement | null> {
    return this.props.innerRef ?? this.ownRef;
  }

  private get shownText(): string {
    const { currentValue, typedText } = this.state;
    // An owner that has refused a text leaves it to be mended.
    return typedText ?? (currentValue ?? this.props.value)?.toString() ?? "";
  }

  private step(direction: 1 | -1): void {
    const { disabled, onChange, placeholder, step = 1 } = this.props;
    // A text that is no number has no next one: 1 or -1 would take its place.
    if (disabled || Number.isNaN(Number(this.shownText))) return;

    const start = this.state.currentValue ?? readNumber(placeholder, true) ?? 0;
    this.setState({ typedText: undefined });
    onChange?.(
      typeof start === "bigint" ? start + BigInt(direction * step) : start + direction * step,
      this.props,
    );
  }

  /** Half a number, like "-" or "1e", stays in the field and is not reported yet. */
  private handleInputChange = (_event: ChangeEvent, { value = "" }: InputProperties): void => {
    this.setState({ typedText: value });
    if (!Number.isNaN(Number(value))) {
      this.props.onChange?.(value, this.props);
    }
  };

  private handleBlur = (): void => this.setState({ typedText: undefined });

  private handleConfirm = (): void => this.props.onConfirm?.(this.state.currentValue, this.props);

  private handleCancel = (): void => this.props.onCancel?.(this.props);

  /** The buttons are no stops of the Tab key, so the keys do their work. */
  private handleArrowKeys = (event: KeyboardEvent): boolean => {
    if (event.key !== KeyboardKeys.ArrowUp && event.key !== KeyboardKeys.ArrowDown) return false;

    event.preventDefault();
    event.stopPropagation();
    this.step(event.key === KeyboardKeys.ArrowUp ? 1 : -1);
    return true;
  };
}

function isMissing(value: unknown): value is undefined | null {
  return value === undefined || value === null;
}

function readNumber(value: UpDownProperties["value"], nullable: boolean): NumericValue | undefined {
  return isNumericValue(value) ? value : toNumericValue(value, nullable as true);
}
