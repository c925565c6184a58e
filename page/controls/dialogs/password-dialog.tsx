import { type ChangeEvent, createRef, type ReactNode } from "react";
import type { PasswordRequest } from "../../base";
import { requisitions, Semaphore } from "../../messaging";
import { Button } from "../button";
import { ComponentBase } from "../component-base";
import { Grid, GridCell } from "../grid";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Input, type InputProperties } from "../input";
import { Label } from "../label";
import { ContentAlignment } from "../layout";
import { Dialog } from "./dialog";
import "./password-dialog.css";

interface PasswordDialogState {
  request?: PasswordRequest;
  password: string;
  confirmPassword: string;
}

/** Asks for a password. */
export class PasswordDialog extends ComponentBase<{}, PasswordDialogState> {
  override state: PasswordDialogState = { password: "", confirmPassword: "" };

  private readonly dialogRef = createRef<Dialog>();
  private signal?: Semaphore<string>;

  override componentDidMount(): void {
    const handle = (isConnected: boolean) => {
      // With the backend has gone who wanted to know.
      if (!isConnected && this.signal) this.cancel();
      return false;
    };
    this.lifetime.own(requisitions.register("socketStateChanged", handle));
  }

  /** Resolves with the password, which may be empty, or with nothing when the user cancels. */
  async show(request: PasswordRequest): Promise<string | undefined> {
    await this.setStatePromise({ request, password: "", confirmPassword: "" });
    this.signal = new Semaphore();
    this.dialogRef.current?.open();
    const password = await this.signal.wait();
    this.signal = undefined;
    return typeof password === "string" ? password : undefined;
  }

  override render(): ReactNode {
    const { request } = this.state;
    if (!request) return null;

    const message = validationMessage(this.state);

    return (
      <Dialog
        ref={this.dialogRef}
        className="passwordDialog"
        caption={
          <>
            <Icon src={IconGlyph.Lock} />
            <Label caption={request.caption ?? "Enter Password"} />
          </>
        }
        content={this.renderFields(request, message)}
        actions={{
          end: [
            <Button
              key="ok"
              id="ok"
              caption={request.submitCaption ?? "OK"}
              isDefault
              disabled={message !== ""}
              onClick={this.accept}
            />,
            <Button key="cancel" id="cancel" caption="Cancel" onClick={this.cancel} />,
          ],
        }}
        onClose={this.handleClose}
      />
    );
  }

  private renderFields(request: PasswordRequest, message: string): ReactNode {
    const { confirmPasswordLabel = "Confirm Password", passwordLabel = "Password" } = request;
    const { confirmPassword, password } = this.state;

    return (
      <Grid columns={["30%", "auto"]} rowGap={8} columnGap={8}>
        {request.description?.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and stay in place
          <GridCell key={index} columnSpan={2} crossAlignment={ContentAlignment.Start}>
            <Label id="caption" language="ansi" wrap caption={line} />
          </GridCell>
        ))}
        {request.service && (
          <Row caption="Service:">
            <Label language="ansi" caption={request.service} />
          </Row>
        )}
        {request.user && (
          <Row caption="User Name:">
            <Label language="ansi" caption={request.user} />
          </Row>
        )}
        <Row caption={`${passwordLabel}:`}>
          <Input
            id="password"
            aria-label={passwordLabel}
            password
            autoFocus
            value={password}
            onChange={this.handlePasswordChange}
            onConfirm={this.accept}
          />
        </Row>
        {request.confirmPassword && (
          <Row caption={`${confirmPasswordLabel}:`}>
            <Input
              id="confirmPassword"
              aria-label={confirmPasswordLabel}
              password
              value={confirmPassword}
              onChange={this.handleConfirmationChange}
              onConfirm={this.accept}
            />
          </Row>
        )}
        {message && (
          <GridCell columnSpan={2} crossAlignment={ContentAlignment.Start}>
            <Label className="resultText" language="ansi" caption={message} />
          </GridCell>
        )}
      </Grid>
    );
  }

  private handlePasswordChange = (_event: ChangeEvent, { value = "" }: InputProperties): void =>
    this.setState({ password: value });

  private handleConfirmationChange = (_event: ChangeEvent, { value = "" }: InputProperties): void =>
    this.setState({ confirmPassword: value });

  private accept = (): void => {
    if (validationMessage(this.state) === "") {
      this.dialogRef.current?.close(false);
    }
  };

  private cancel = (): void => this.dialogRef.current?.close(true);

  private handleClose = (cancelled: boolean): void =>
    this.signal?.notify(cancelled ? undefined : this.state.password);
}

function Row(properties: { caption: string; children: ReactNode }): ReactNode {
  return (
    <>
      <GridCell className="left" crossAlignment={ContentAlignment.Center}>
        <Label caption={properties.caption} />
      </GridCell>
      <GridCell className="right" crossAlignment={ContentAlignment.Center}>
        {properties.children}
      </GridCell>
    </>
  );
}

/** What keeps the entries from being accepted; empty when nothing does. */
function validationMessage(state: PasswordDialogState): string {
  const { confirmPassword, password, request } = state;
  if (password === "" && (request?.passwordRequired || request?.confirmPassword)) {
    return "Enter a password.";
  }

  if (!request?.confirmPassword) return "";

  if (confirmPassword === "") return "Confirm the password.";
  return password === confirmPassword ? "" : "Passwords do not match.";
}
