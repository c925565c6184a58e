import {
  createRef,
  isValidElement,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from "react";
import { CheckState, DialogResponseClosure } from "../../base";
import { Button, type ButtonProperties } from "../button";
import { Checkbox, type CheckboxProperties } from "../checkbox";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Label } from "../label";
import { Orientation } from "../layout";
import { Dialog } from "./dialog";

/** The texts of the buttons; a button without one is left out. */
export interface ConfirmDialogButtons {
  accept?: string;
  refuse?: string;
  alternative?: string;
  /** The text of the button that Enter stands for. */
  default?: string;
}

export interface ConfirmDialogProperties extends ComponentProperties {
  onClose?(closure: DialogResponseClosure, values?: Record<string, unknown>): void;
}

interface ConfirmDialogState {
  /** A text, or a finished element (with a key), which then is the whole content. */
  message: ReactNode;
  buttons: ConfirmDialogButtons;
  title?: string;
  description?: string[];
  values?: Record<string, unknown>;
  checkboxId?: string;
  checkboxCaption?: string;
}

/** Asks a question with up to three answers and perhaps a check box. */
export class ConfirmDialog extends ComponentBase<ConfirmDialogProperties, ConfirmDialogState> {
  override state: ConfirmDialogState = { message: "", buttons: {} };

  private readonly dialogRef = createRef<Dialog>();

  constructor(props: ConfirmDialogProperties) {
    super(props);

    this.addHandledProperties("onClose");
  }

  show(
    message: ReactNode,
    buttons: ConfirmDialogButtons,
    title?: string,
    description?: string[],
    values?: Record<string, unknown>,
    checkboxId?: string,
    checkboxCaption?: string,
  ): void {
    this.setState(
      { message, buttons, title, description, values, checkboxId, checkboxCaption },
      () => this.dialogRef.current?.open({ closeOnEscape: true }),
    );
  }

  override render(): ReactNode {
    const { buttons, title } = this.state;

    return (
      <Dialog
        ref={this.dialogRef}
        className={this.getEffectiveClassNames(["confirmDialog"])}
        caption={
          <>
            <Icon src={IconGlyph.Question} />
            <Label caption={title ?? "Confirm"} />
          </>
        }
        content={this.renderContent()}
        actions={{
          end: [
            this.renderButton("alternative", buttons.alternative),
            this.renderButton("accept", buttons.accept),
            this.renderButton("refuse", buttons.refuse),
          ].filter((button) => button !== undefined),
        }}
        {...this.unhandledProperties}
        onClose={this.handleClose}
      />
    );
  }

  private renderContent(): ReactNode {
    const { checkboxCaption, checkboxId, description, message, values } = this.state;
    if (isValidElement(message) && message.key !== null) return message;

    return (
      <Container orientation={Orientation.TopDown}>
        {message && <Label id="dialogMessage" wrap caption={message} />}
        <Container className="description" orientation={Orientation.TopDown}>
          {description?.map((line, index) => (
            <Label
              // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and stay in place
              key={index}
              id={`caption${index}`}
              language="text"
              wrap
              caption={line}
            />
          ))}
        </Container>
        {checkboxCaption && checkboxId && (
          <Checkbox
            id={checkboxId}
            caption={checkboxCaption}
            checkState={values?.[checkboxId] === true ? CheckState.Checked : CheckState.Unchecked}
            onChange={this.handleCheckboxChange}
          />
        )}
      </Container>
    );
  }

  private renderButton(id: string, text?: string): ReactElement | undefined {
    if (!text) return undefined;
    const { accept, alternative, default: wanted, refuse } = this.state.buttons;
    // Enter does the harmless thing where the question doesn't say what it stands for.
    const isThere = wanted && [accept, alternative, refuse].includes(wanted);
    const defaultText = isThere ? wanted : (refuse ?? accept);

    return (
      <Button
        key={id}
        id={id}
        caption={text.replaceAll("&", "")}
        isDefault={text === defaultText}
        onClick={this.handleButtonClick}
      />
    );
  }

  private handleCheckboxChange = (checkState: CheckState, props: CheckboxProperties): void => {
    const { id } = props;
    if (id) {
      this.setState(({ values }) => ({
        values: { ...values, [id]: checkState === CheckState.Checked },
      }));
    }
  };

  private handleButtonClick = (_event: MouseEvent, props: ButtonProperties): void => {
    this.dialogRef.current?.close(false);
    this.props.onClose?.(
      closures[props.id ?? ""] ?? DialogResponseClosure.Decline,
      this.state.values,
    );
  };

  private handleClose = (cancelled: boolean): void => {
    if (cancelled) {
      this.props.onClose?.(DialogResponseClosure.Cancel, this.state.values);
    }
  };
}

const closures: Record<string, DialogResponseClosure> = {
  accept: DialogResponseClosure.Accept,
  alternative: DialogResponseClosure.Alternative,
};
