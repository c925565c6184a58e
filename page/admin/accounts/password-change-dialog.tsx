import { Component, createRef, type ReactNode } from "react";
import { errorText } from "../../base";
import {
  Button,
  ContentAlignment,
  Dialog,
  Grid,
  GridCell,
  Icon,
  IconGlyph,
  Input,
  Label,
} from "../../controls";

export interface PasswordChangeRequest {
  requestId?: string;
  caption?: string;
  description?: readonly string[];
  service?: string;
  user?: string;
  account?: string;
  requireCurrentPassword?: boolean;
  /** Answers what is wrong, or nothing. */
  onAccept(result: PasswordChange): Promise<string | undefined>;
}

export interface PasswordChange {
  password: string;
  currentPassword?: string;
}

interface PasswordChangeState {
  request?: PasswordChangeRequest;
  current: string;
  password: string;
  confirmation: string;
  error: string;
  isAccepting: boolean;
}

const empty = { current: "", password: "", confirmation: "", error: "", isAccepting: false };

/** Asks for a new password. What was typed is gone when it closes. */
export class PasswordChangeDialog extends Component<{ id?: string }, PasswordChangeState> {
  override state: PasswordChangeState = empty;

  private readonly dialogRef = createRef<Dialog>();
  private finish?: (result?: PasswordChange) => void;
  private result?: PasswordChange;

  /** Resolves with what was accepted, or with nothing when the user cancels. */
  show(request: PasswordChangeRequest): Promise<PasswordChange | undefined> {
    this.result = undefined;
    return new Promise((resolve) => {
      this.finish = resolve;
      this.setState({ ...empty, request }, () => this.dialogRef.current?.open());
    });
  }

  override render(): ReactNode {
    const { isAccepting, request } = this.state;
    if (!request) return null;
    return (
      <Dialog
        ref={this.dialogRef}
        id={this.props.id}
        className="passwordDialog changeDialog"
        caption={
          <>
            <Icon src={IconGlyph.Lock} />
            <Label caption={request.caption ?? "Change Password"} />
          </>
        }
        content={this.renderFields(request)}
        actions={{
          end: [
            <Button
              key="ok"
              id="ok"
              caption="OK"
              isDefault
              disabled={isAccepting}
              onClick={this.accept}
            />,
            <Button
              key="cancel"
              id="cancel"
              caption="Cancel"
              onClick={() => this.dialogRef.current?.close(true)}
            />,
          ],
        }}
        onClose={this.handleClose}
      />
    );
  }

  private renderFields(request: PasswordChangeRequest): ReactNode {
    const { error } = this.state;
    const { account, description = [], requireCurrentPassword, service, user } = request;
    const texts = { "Service:": service, "User Name:": user, "Account:": account };
    return (
      <Grid columns={["30%", "auto"]} rowGap={8} columnGap={8}>
        {description.map((line) => (
          <GridCell key={line} columnSpan={2}>
            <Label wrap caption={line} />
          </GridCell>
        ))}
        {Object.entries(texts).map(
          ([caption, text]) => text && row(caption, <Label caption={text} />),
        )}
        {requireCurrentPassword && this.renderField("Current Password:", "current", true)}
        {this.renderField("Enter New Password:", "password", !requireCurrentPassword)}
        {this.renderField("Confirm Password:", "confirmation")}
        {error && (
          <GridCell columnSpan={2}>
            <Label className="passwordError" wrap caption={error} role="alert" />
          </GridCell>
        )}
      </Grid>
    );
  }

  private renderField(
    caption: string,
    name: "current" | "password" | "confirmation",
    autoFocus = false,
  ): ReactNode {
    return row(
      caption,
      <Input
        id={name}
        aria-label={caption.slice(0, -1)}
        password
        autoFocus={autoFocus}
        value={this.state[name]}
        onChange={(_event, { value = "" }) =>
          this.setState((state) => ({ ...state, [name]: value, error: "" }))
        }
        onConfirm={this.accept}
      />,
    );
  }

  private readonly accept = async (): Promise<void> => {
    const { current, isAccepting, password, request } = this.state;
    if (isAccepting || !request) return;
    const mistake = mistakeIn(this.state);
    if (mistake) {
      this.setState({ error: mistake });
      return;
    }
    const result = request.requireCurrentPassword
      ? { password, currentPassword: current }
      : { password };
    this.setState({ isAccepting: true });
    const error = await request.onAccept(result).catch(errorText);
    // Cancelled meanwhile, and perhaps open again for another account.
    if (this.state.request !== request) return;
    this.setState({ isAccepting: false, error: error ?? "" });
    if (error) return;
    this.result = result;
    this.dialogRef.current?.close(false);
  };

  private readonly handleClose = (cancelled: boolean): void => {
    const { finish, result } = this;
    this.result = undefined;
    this.setState({ ...empty, request: undefined });
    finish?.(cancelled ? undefined : result);
  };
}

function row(caption: string, content: ReactNode): ReactNode {
  return [
    <GridCell key={`${caption}label`} className="left" crossAlignment={ContentAlignment.Center}>
      <Label caption={caption} />
    </GridCell>,
    <GridCell key={caption} className="right" crossAlignment={ContentAlignment.Center}>
      {content}
    </GridCell>,
  ];
}

function mistakeIn(state: PasswordChangeState): string | undefined {
  const { confirmation, current, password, request } = state;
  if (password === "") return "Enter a password.";
  if (password !== confirmation) return "The password confirmation does not match.";
  if (request?.requireCurrentPassword && current === "") return "Enter the current password.";
  return current !== "" && current === password
    ? "The new password must differ from the current password."
    : undefined;
}
