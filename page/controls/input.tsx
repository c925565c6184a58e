import {
  type ChangeEvent,
  createRef,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from "react";
import { KeyboardKeys, type TextAlignment } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./input.css";

type TextElement = HTMLInputElement | HTMLTextAreaElement;

export interface InputProperties extends ComponentProperties {
  value?: string;
  placeholder?: string;
  password?: boolean;
  multiLine?: boolean;
  multiLineCount?: number;
  /** Enter confirms a text area and Shift+Enter adds a line, instead of the other way round. */
  multiLineSwitchEnterKeyBehavior?: boolean;
  textAlignment?: TextAlignment;
  autoFocus?: boolean;
  readOnly?: boolean;
  spellCheck?: boolean;
  maxLength?: number;
  innerRef?: RefObject<TextElement | null>;

  onChange?(event: ChangeEvent<TextElement>, props: Readonly<InputProperties>): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<InputProperties>): void;
  onCancel?(event: KeyboardEvent, props: Readonly<InputProperties>): void;
  /** Sees every key first. An answer of true means that it was dealt with. */
  onCustomKeyDown?(event: KeyboardEvent, props: Readonly<InputProperties>): boolean;
}

/** A text field, password field or text area. It shows `value` and reports every edit. */
export class Input extends ComponentBase<InputProperties> {
  private readonly ownRef = createRef<TextElement>();

  constructor(props: InputProperties) {
    super(props);

    this.addHandledProperties(
      "password",
      "autoFocus",
      "value",
      "textAlignment",
      "multiLine",
      "multiLineCount",
      "multiLineSwitchEnterKeyBehavior",
      "innerRef",
      "readOnly",
      "spellCheck",
      "onCustomKeyDown",
      "style",
    );
  }

  override componentDidMount(): void {
    if (this.props.autoFocus) {
      this.element?.focus();
      // Whoever types at once replaces what was proposed.
      this.select();
    }
  }

  /** Selects the whole text of a single-line field. */
  select(): void {
    if (!this.props.multiLine) {
      this.element?.select();
    }
  }

  override render(): ReactNode {
    const { multiLine, multiLineCount, password, readOnly, spellCheck = true } = this.props;
    const { style, textAlignment, value } = this.props;

    const attributes = {
      className: this.getEffectiveClassNames(["input"]),
      // An owner whose record has no text yet still owns the field.
      value: "value" in this.props ? (value ?? "") : undefined,
      spellCheck,
      // The browser's list of former entries would take Arrow Down.
      autoComplete: "off",
      readOnly,
      style: { ...style, textAlign: textAlignment },
      onChange: this.handleChange,
      onKeyDown: this.handleKeyDown,
      ...this.unhandledProperties,
    };

    return multiLine ? (
      <textarea
        ref={this.elementRef as RefObject<HTMLTextAreaElement | null>}
        rows={multiLineCount}
        {...attributes}
      />
    ) : (
      <input
        ref={this.elementRef as RefObject<HTMLInputElement | null>}
        type={password ? "password" : "text"}
        {...attributes}
      />
    );
  }

  private get elementRef(): RefObject<TextElement | null> {
    return this.props.innerRef ?? this.ownRef;
  }

  private get element(): TextElement | null {
    return this.elementRef.current;
  }

  private handleChange = (event: ChangeEvent<TextElement>): void => {
    this.props.onChange?.(event, { ...this.props, value: event.target.value });
  };

  private handleKeyDown = (event: KeyboardEvent<TextElement>): void => {
    const { multiLine, multiLineSwitchEnterKeyBehavior, onCancel, onConfirm, onCustomKeyDown } =
      this.props;
    if (event.nativeEvent.isComposing) {
      // Enter and Escape belong to the input method until the character stands.
      return;
    }

    const current = { ...this.props, value: event.currentTarget.value };

    if (onCustomKeyDown?.(event, current)) return;

    switch (event.key) {
      case KeyboardKeys.Enter: {
        if (!multiLine || event.shiftKey !== Boolean(multiLineSwitchEnterKeyBehavior)) {
          // The key would also go to what has the focus afterwards, and into a text area.
          if (onConfirm) event.preventDefault();
          onConfirm?.(event, current);
        }
        break;
      }

      case KeyboardKeys.A: {
        if (event.metaKey) {
          this.select();
        }
        break;
      }

      case KeyboardKeys.Escape: {
        onCancel?.(event, this.props);
        break;
      }

      case KeyboardKeys.ArrowDown:
      case KeyboardKeys.ArrowLeft:
      case KeyboardKeys.ArrowRight:
      case KeyboardKeys.ArrowUp: {
        if (multiLine) {
          event.stopPropagation();
        }
        break;
      }
    }
  };
}
