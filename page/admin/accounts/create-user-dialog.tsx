import { Component, createRef, type ReactNode } from "react";
import { DialogHost } from "../../app/dialogs/dialog-host";
import { runTask } from "../../app/tasks/tasks";
import { DialogResponseClosure, DialogType } from "../../base";
import { type DialogValidation, type DialogValues, ValueEditDialog } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { BackendRecord } from "../../messaging/shell/command-family";
import {
  type AccountDetails,
  type AccountForm,
  accountChanges,
  accountForm,
  newAccount,
} from "./account-form";
import {
  createDialogValues,
  type FormMode,
  forgetPasswords,
  readForm,
} from "./account-form-values";
import type { ServerPolicy } from "./policy-summary";

interface CreateUserDialogProperties {
  backend: Pick<ShellInterfaceSqlEditor, "createOstraUser" | "updateOstraUser">;
  /** An account was created or changed; a password that the server has chosen comes with it. */
  onSaved(mode: FormMode, generatedPassword?: string): void;
}

/** Whom the form is for, fixed when it opens. */
interface Subject {
  mode: FormMode;
  before: AccountForm;
  account?: AccountDetails;
}

const titles: Record<FormMode, string> = {
  create: "Create User Account",
  edit: "Edit User Account",
  clone: "Clone User Account",
};

/** Creates, edits and clones accounts. */
export class CreateUserDialog extends Component<CreateUserDialogProperties, { mode: FormMode }> {
  override state: { mode: FormMode } = { mode: "create" };

  private readonly dialogRef = createRef<ValueEditDialog>();
  private acceptsEmptyPasswords = false;

  show(
    mode: FormMode,
    { defaults, plugins }: { defaults: ServerPolicy; plugins: readonly string[] },
    account?: AccountDetails,
  ): void {
    const before = accountForm(defaults, account);
    if (mode === "clone") before.userName += "_copy";
    const subject: Subject = { mode, before, account };
    this.setState({ mode });
    this.dialogRef.current?.show(
      createDialogValues(before, [...plugins, account?.plugin ?? ""], mode),
      { title: titles[mode] },
      { ...subject },
    );
  }

  override render(): ReactNode {
    return (
      <ValueEditDialog
        ref={this.dialogRef}
        id="createUserDialog"
        confirmCaption={this.state.mode === "edit" ? "Apply" : "OK"}
        onValidate={(closing, values, subject) =>
          closing
            ? validateCreateUserValues(readForm(values), subject as unknown as Subject)
            : { messages: {} }
        }
        onClose={this.handleClose}
      />
    );
  }

  private readonly handleClose = async (
    closure: DialogResponseClosure,
    values: DialogValues,
    payload?: Record<string, unknown>,
  ): Promise<boolean> => {
    const subject = payload as unknown as Subject;
    const isDone =
      closure !== DialogResponseClosure.Accept || (await this.save(readForm(values), subject));
    if (isDone) forgetPasswords(values);
    return isDone;
  };

  private async save(form: AccountForm, { account, before, mode }: Subject): Promise<boolean> {
    const { backend } = this.props;
    if (mode === "edit") {
      const changes = accountChanges(form, before, account!);
      if (!changes) return true;
      return this.send("Cannot update user account", mode, () =>
        backend.updateOstraUser({ ...changes }),
      );
    }
    if (!(await this.confirmEmptyPassword(form))) return false;
    return this.send("Cannot create user account", mode, () =>
      backend.createOstraUser({ ...newAccount(form, before, account) }),
    );
  }

  private async send(
    what: string,
    mode: FormMode,
    request: () => Promise<BackendRecord | null>,
  ): Promise<boolean> {
    const answer = await runTask(what, async () => {
      const result = await request();
      if (!result) throw new Error("The connection is closed.");
      return result as { generatedPassword?: string };
    });
    if (answer) this.props.onSaved(mode, answer.generatedPassword);
    return answer !== undefined;
  }

  private async confirmEmptyPassword(form: AccountForm): Promise<boolean> {
    const { hostName, password, randomPassword, userName } = form;
    if (this.acceptsEmptyPasswords || randomPassword || password !== "") return true;
    const { closure, data } = await DialogHost.showDialog({
      id: "emptyPasswordConfirmDialog",
      type: DialogType.Confirm,
      parameters: {
        title: "Confirmation",
        prompt:
          `Create '${userName.trim()}'@'${hostName.trim()}' without a password?\n\n` +
          "Unless another authentication method is configured, this account may be accessible " +
          "without a password.\n\nDo you want to continue?",
        accept: "Yes",
        refuse: "No",
        default: "No",
        checkboxId: "doNotAskAgain",
        checkboxCaption: "Do not ask again for this session",
        checkboxChecked: false,
      },
    });
    if (closure !== DialogResponseClosure.Accept) return false;
    this.acceptsEmptyPasswords = data?.doNotAskAgain === true;
    return true;
  }
}

function validateCreateUserValues(form: AccountForm, { mode }: Subject): DialogValidation {
  const messages: DialogValidation["messages"] = {};
  // What cannot be changed needs no check: anonymous accounts have no name.
  if (mode !== "edit" && form.userName.trim() === "") {
    messages.userName = "The user name must not be empty";
  }
  if (mode === "create" && form.hostName.trim() === "") {
    messages.hostName = "The host must not be empty";
  }
  if (mode === "create" && form.plugin.trim() === "") {
    messages.authenticationPlugin = "Select an authentication plugin";
  }
  const { password, passwordConfirmation, randomPassword } = form;
  if (!randomPassword && password !== "" && passwordConfirmation !== password) {
    messages.passwordConfirmation = "The password confirmation does not match";
  }
  return { messages };
}
