import { createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { CheckState, KeyboardEventType, KeyboardKeys, MouseEventType } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./checkbox.css";

export interface CheckboxProperties extends ComponentProperties {
  checkState?: CheckState;
  caption?: string;
  /** Only shows the state: whatever holds the check box deals with clicks and keys. */
  ignoreExternalEvents?: boolean;

  onChange?(checkState: CheckState, props: Readonly<CheckboxProperties>): void;
}

/** A check box with three states, which its owner keeps. */
export class Checkbox extends ComponentBase<CheckboxProperties> {
  private readonly labelRef = createRef<HTMLLabelElement>();

  constructor(props: CheckboxProperties) {
    super(props);

    this.addHandledProperties("checkState", "caption", "disabled", "ignoreExternalEvents");
    this.connectEvents("onKeyPress");
    if (!props.ignoreExternalEvents) {
      this.connectEvents("onClick");
    }
  }

  override componentDidMount(): void {
    this.publishState(this.checkState);
  }

  override componentDidUpdate(): void {
    this.publishState(this.checkState);
  }

  /** Does what a click on the box does. */
  toggleCheckState(): void {
    const state =
      this.checkState === CheckState.Checked ? CheckState.Unchecked : CheckState.Checked;

    this.publishState(state);
    this.props.onChange?.(state, this.props);
  }

  override render(): ReactNode {
    const { caption, children, disabled, ignoreExternalEvents } = this.props;

    return (
      <label
        ref={this.labelRef}
        role="checkbox"
        aria-checked={ariaStates[this.checkState]}
        aria-disabled={disabled || undefined}
        tabIndex={ignoreExternalEvents ? undefined : 0}
        className={this.getEffectiveClassNames([
          "checkbox",
          this.classFromProperty(this.checkState, ["unchecked", "checked", "indeterminate"]),
          this.classFromProperty(disabled, "disabled"),
        ])}
        {...this.unhandledProperties}
      >
        <span className="checkMark" />
        {caption ?? children}
      </label>
    );
  }

  protected override handleMouseEvent(type: MouseEventType, event: MouseEvent): boolean {
    if (type !== MouseEventType.Click && type !== MouseEventType.DoubleClick) return true;

    if (this.props.ignoreExternalEvents) {
      event.preventDefault();
      return false;
    }

    event.stopPropagation();
    this.toggleCheckState();
    return true;
  }

  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    if (type !== KeyboardEventType.Press) return true;

    if (this.props.ignoreExternalEvents) {
      event.preventDefault();
    } else if (event.key === KeyboardKeys.Space || event.key === KeyboardKeys.Enter) {
      event.preventDefault();
      this.toggleCheckState();
    }
    return true;
  }

  private get checkState(): CheckState {
    return this.props.checkState ?? CheckState.Unchecked;
  }

  /** Whoever finds the element in the page, e.g. a form, reads the state from it. */
  private publishState(state: CheckState): void {
    if (this.labelRef.current) {
      Object.assign(this.labelRef.current, { value: state });
    }
  }
}

const ariaStates = {
  [CheckState.Unchecked]: false,
  [CheckState.Checked]: true,
  [CheckState.Indeterminate]: "mixed",
} as const;
