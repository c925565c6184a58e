import { createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { CheckState, convertPixelValue } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./toggle.css";

export interface ToggleProperties extends ComponentProperties {
  checkState?: CheckState;
  round?: boolean;
  caption?: string;

  // These three are applied once, when the toggle appears.
  borderWidth?: string | number;
  color?: string;
  checkedColor?: string;

  /** The user asks for the other state, which is passed. The owner decides. */
  onChange?(event: MouseEvent | KeyboardEvent, checkState: CheckState): void;
}

/** A switch. It shows what its owner says and never switches itself. */
export class Toggle extends ComponentBase<ToggleProperties> {
  private readonly labelRef = createRef<HTMLLabelElement>();

  constructor(props: ToggleProperties) {
    super(props);

    this.addHandledProperties(
      "id",
      "checkState",
      "disabled",
      "round",
      "caption",
      "borderWidth",
      "color",
      "checkedColor",
    );
  }

  override componentDidMount(): void {
    const { borderWidth, checkedColor, color } = this.props;
    const style = this.labelRef.current!.style;
    if (color) {
      style.setProperty("--toggle-color", color);
    }
    if (checkedColor) {
      style.setProperty("--toggle-checked-color", checkedColor);
    }
    if (borderWidth !== undefined) {
      style.setProperty("--toggle-border-width", String(convertPixelValue(borderWidth)));
    }
  }

  override render(): ReactNode {
    const { caption, checkState, children, disabled, id = "", round = true } = this.props;
    const className = this.getEffectiveClassNames([
      "toggle",
      this.classFromProperty(round, "round"),
      this.classFromProperty(disabled, "disabled"),
    ]);
    const isOn = checkState === CheckState.Checked;

    return (
      <>
        <input
          type="checkbox"
          id={id}
          className={className}
          checked={isOn}
          readOnly
          aria-hidden
          tabIndex={-1}
          {...this.unhandledProperties}
        />
        <label
          ref={this.labelRef}
          htmlFor={id}
          role="switch"
          aria-checked={isOn}
          aria-disabled={disabled}
          className={className}
          tabIndex={0}
          onClick={this.requestChange}
          onKeyPress={this.requestChange}
        >
          {children ?? caption}
        </label>
      </>
    );
  }

  private requestChange = (event: MouseEvent | KeyboardEvent): void => {
    event.preventDefault();
    if (!this.props.disabled) {
      const isOn = this.props.checkState === CheckState.Checked;
      this.props.onChange?.(event, isOn ? CheckState.Unchecked : CheckState.Checked);
    }
  };
}
