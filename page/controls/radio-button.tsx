import { createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { CheckState, KeyboardEventType, KeyboardKeys, MouseEventType } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./radio-button.css";

export interface RadiobuttonProperties extends ComponentProperties {
  checkState?: CheckState;
  caption?: string;
  /** Buttons of the same name form a group, wherever they stand on the page. */
  name?: string;

  onChange?(checkState: CheckState, props: Readonly<RadiobuttonProperties>): void;
}

const steps: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** One choice of a group. It marks itself at once and unmarks the others. */
export class Radiobutton extends ComponentBase<RadiobuttonProperties> {
  private readonly inputRef = createRef<HTMLInputElement>();

  constructor(props: RadiobuttonProperties) {
    super(props);

    this.addHandledProperties("checkState", "caption", "name", "disabled");
    this.connectEvents("onClick", "onKeyPress", "onKeyDown");
  }

  override componentDidMount(): void {
    this.showState();
  }

  override componentDidUpdate(previous: RadiobuttonProperties): void {
    if (previous.checkState !== this.props.checkState) {
      this.showState();
    }
  }

  setChecked(): void {
    for (const input of this.group) input.checked = false;
    this.inputRef.current!.checked = true;
    this.props.onChange?.(CheckState.Checked, this.props);
  }

  override render(): ReactNode {
    const { caption = "Radiobutton", checkState, children, disabled, name } = this.props;

    return (
      <div
        role="radio"
        aria-checked={checkState === CheckState.Checked}
        aria-disabled={disabled}
        tabIndex={0}
        className={this.getEffectiveClassNames([
          "radioButton",
          this.classFromProperty(disabled, "disabled"),
        ])}
        {...this.unhandledProperties}
      >
        <input ref={this.inputRef} type="radio" name={name} readOnly aria-hidden tabIndex={-1} />
        <span className="checkMark" />
        {children ?? caption}
      </div>
    );
  }

  protected override handleMouseEvent(type: MouseEventType, _event: MouseEvent): boolean {
    if (type === MouseEventType.Click) {
      this.setChecked();
    }
    return true;
  }

  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    if (type === KeyboardEventType.Down) this.chooseNeighbour(event);
    const isChoice = event.key === KeyboardKeys.Space || event.key === KeyboardKeys.Enter;
    if (type === KeyboardEventType.Press && isChoice) {
      event.preventDefault();
      this.setChecked();
    }
    return true;
  }

  /** The arrow keys choose within the group, as they do among the browser's own buttons. */
  private chooseNeighbour(event: KeyboardEvent): void {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    const buttons = this.group
      .map((input) => input.parentElement!)
      .filter((button) => button.ariaDisabled !== "true");
    const current = buttons.indexOf(this.inputRef.current!.parentElement!);
    const next = buttons.at((current + step) % buttons.length);
    next?.focus();
    next?.click();
  }

  private get group(): HTMLInputElement[] {
    const { name } = this.props;
    const elements = name ? [...document.getElementsByName(name)] : [];
    return elements.filter((element) => element instanceof HTMLInputElement);
  }

  private showState(): void {
    this.inputRef.current!.checked = this.props.checkState === CheckState.Checked;
  }
}
