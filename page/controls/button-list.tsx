import { Component, createRef, type FocusEvent, type KeyboardEvent, type ReactNode } from "react";
import { KeyboardKeys } from "../base";
import { nextEntry } from "./current-entry";

/** Many buttons of one kind, as one stop of the Tab key: arrows go from one to the next. */
export class ButtonList extends Component<{ className?: string; children?: ReactNode }> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private current = 0;

  override componentDidMount(): void {
    this.markStop();
  }

  override componentDidUpdate(): void {
    this.markStop();
  }

  override render(): ReactNode {
    const { children, className } = this.props;
    return (
      <div
        ref={this.hostRef}
        className={className}
        onFocus={this.handleFocus}
        onKeyDown={this.handleKey}
      >
        {children}
      </div>
    );
  }

  private get buttons(): HTMLElement[] {
    return [...this.hostRef.current!.querySelectorAll<HTMLElement>("[role=button]:not(.disabled)")];
  }

  private markStop(): void {
    const { buttons } = this;
    this.current = Math.min(this.current, Math.max(0, buttons.length - 1));
    for (const [index, button] of buttons.entries()) {
      button.tabIndex = index === this.current ? 0 : -1;
    }
  }

  private readonly handleFocus = ({ target }: FocusEvent<HTMLElement>): void => {
    const index = this.buttons.indexOf(target);
    if (index < 0) return;
    this.current = index;
    this.markStop();
  };

  private readonly handleKey = (event: KeyboardEvent<HTMLElement>): void => {
    const { buttons, current } = this;
    const sideways = { ArrowLeft: KeyboardKeys.ArrowUp, ArrowRight: KeyboardKeys.ArrowDown };
    const key = sideways[event.key as keyof typeof sideways] ?? event.key;
    const next = nextEntry(key, current, { count: buttons.length });
    if (next === undefined) return;
    event.preventDefault();
    buttons[next].focus();
  };
}
