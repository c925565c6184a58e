import type { KeyboardEvent, MouseEvent, ReactNode } from "react";
import { classNames, errorText, ui } from "../base";
import { requisitions } from "../messaging";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { IconButton } from "./icon-button";
import { IconGlyph } from "./icon-glyph";
import "./copy-button.css";

export interface CopyButtonProperties extends ComponentProperties {
  /** What to copy. A function is asked at the moment of the click. */
  value: string | (() => string);
  focusOnClick?: boolean;
}

/** How long the button says that it has copied. */
const feedbackTime = 2000;

/** Copies a text to the clipboard. */
export class CopyButton extends ComponentBase<CopyButtonProperties, { copied: boolean }> {
  override state = { copied: false };

  private feedbackTimer?: ReturnType<typeof setTimeout>;

  constructor(props: CopyButtonProperties) {
    super(props);

    this.addHandledProperties("value");
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    clearTimeout(this.feedbackTimer);
  }

  override render(): ReactNode {
    const { copied } = this.state;
    const { className } = this.props;

    return (
      <IconButton
        icon={copied ? IconGlyph.Check : IconGlyph.Copy}
        tooltip={copied ? "Copied to Clipboard" : "Copy to Clipboard"}
        {...this.unhandledProperties}
        className={classNames(className, "copyButton", copied && "copied")}
        onClick={this.copy}
      />
    );
  }

  private copy = async (event: MouseEvent | KeyboardEvent): Promise<void> => {
    const { onClick, value } = this.props;
    try {
      await requisitions.writeToClipboard(typeof value === "function" ? value() : value);
    } catch (error) {
      void ui.showErrorMessage(`The text could not be copied: ${errorText(error)}`);
      return;
    }

    this.setState({ copied: true });
    clearTimeout(this.feedbackTimer);
    this.feedbackTimer = setTimeout(() => this.setState({ copied: false }), feedbackTime);
    onClick?.(event, this.props);
  };
}
