import { Component, createRef, type ReactNode } from "react";
import { Button, CopyButton, Dialog, Icon, IconGlyph, Input, Label } from "../../controls";

/** Shows a password that the server has chosen, this one time. */
export class GeneratedPasswordDialog extends Component<
  {},
  { password: string; isVisible: boolean }
> {
  override state = { password: "", isVisible: false };

  private readonly dialogRef = createRef<Dialog>();

  show(password: string): void {
    this.setState({ password, isVisible: false }, () => this.dialogRef.current?.open());
  }

  override render(): ReactNode {
    const { isVisible, password } = this.state;
    const toggleTitle = isVisible ? "Hide password" : "Show password";
    return (
      <Dialog
        ref={this.dialogRef}
        id="generatedPasswordDialog"
        className="passwordDialog"
        caption={
          <>
            <Icon src={IconGlyph.Lock} />
            <Label caption="Generated Password" />
          </>
        }
        content={
          <div className="generatedPassword">
            <Label wrap caption="Save this password now. It will not be shown again." />
            <div className="passwordRow">
              <Input
                id="generatedPassword"
                aria-label="Generated Password"
                readOnly
                password={!isVisible}
                value={password}
              />
              <Button
                imageOnly
                aria-label={toggleTitle}
                data-tooltip={toggleTitle}
                onClick={() => this.setState({ isVisible: !isVisible })}
              >
                <Icon
                  src={isVisible ? IconGlyph.EyeClosed : IconGlyph.Eye}
                  data-tooltip="inherit"
                />
              </Button>
              <CopyButton value={() => this.state.password} />
            </div>
          </div>
        }
        actions={{
          end: [
            <Button
              key="close"
              id="close"
              caption="Close"
              isDefault
              onClick={() => this.dialogRef.current?.close(false)}
            />,
          ],
        }}
        onClose={() => this.setState({ password: "", isVisible: false })}
      />
    );
  }
}
