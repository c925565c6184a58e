import { Component, createRef, type ReactNode } from "react";
import { runTask } from "../../app/tasks/tasks";
import { errorText, ui } from "../../base";
import { LateDialogs, ValueEditDialog } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import { type Account, accountIdentifier } from "./account";
import type { AccountActions } from "./account-commands";
import { type AccountDetails, onlyChange } from "./account-form";
import type { FormMode } from "./account-form-values";
import { readAccounts } from "./account-reading";
import { accountStatements, createUserAccountSqlDialogValues } from "./account-sql";
import { CreateUserDialog } from "./create-user-dialog";
import { GeneratedPasswordDialog } from "./generated-password-dialog";
import { PasswordChangeDialog } from "./password-change-dialog";
import { RightsDialog, type RightsSection } from "./rights/rights-dialog";

/** What was asked for on a page that was left before its dialog could open. */
export interface UnopenedDialog {
  ask?(dialogs: AccountDialogs): unknown;
}

interface AccountDialogsProperties {
  backend: ShellInterfaceSqlEditor;
  unopened: UnopenedDialog;
  /** Reads the list again. A failure is told with these words. */
  reload(failure?: string): Promise<void>;
  /** The same, and shows the account that was made. */
  reloadWithNew(failure: string): Promise<void>;
  onLocked(account: Account, isLocked: boolean): void;
}

/** Everything that can be done with accounts, with the dialogs for it. */
export class AccountDialogs extends Component<AccountDialogsProperties> implements AccountActions {
  private readonly accountRef = createRef<CreateUserDialog>();
  private readonly passwordRef = createRef<PasswordChangeDialog>();
  private readonly generatedRef = createRef<GeneratedPasswordDialog>();
  private readonly rightsRef = createRef<RightsDialog>();
  private readonly sqlRef = createRef<ValueEditDialog>();

  /** Only the latest form that was asked for opens, whichever answer comes last. */
  private opening = new AbortController();

  override componentDidMount(): void {
    this.props.unopened.ask?.(this);
  }

  override componentWillUnmount(): void {
    this.opening.abort();
  }

  override render(): ReactNode {
    return (
      <>
        <LateDialogs>
          <CreateUserDialog
            ref={this.accountRef}
            backend={this.props.backend}
            onSaved={this.handleSaved}
          />
          <ValueEditDialog ref={this.sqlRef} id="viewUserAccountSqlDialog" />
          <RightsDialog
            ref={this.rightsRef}
            backend={this.props.backend}
            reload={() => this.props.reload()}
          />
        </LateDialogs>
        <PasswordChangeDialog ref={this.passwordRef} id="userAccountPasswordDialog" />
        <GeneratedPasswordDialog ref={this.generatedRef} />
      </>
    );
  }

  create = (): Promise<void> => this.openForm("create");
  edit = (account: Account): Promise<void> => this.openForm("edit", account);
  clone = (account: Account): Promise<void> => this.openForm("clone", account);

  setLock = async (account: Account, isLocked: boolean): Promise<void> => {
    const { backend, onLocked } = this.props;
    await runTask(`Cannot ${isLocked ? "lock" : "unlock"} user account`, async () => {
      await backend.updateOstraUser(onlyChange(account, { accountLocked: isLocked }));
      onLocked(account, isLocked);
    });
  };

  resetPassword = async (account: Account): Promise<void> => {
    const { backend, reload } = this.props;
    this.beginOpening();
    const change = await this.passwordRef.current?.show({
      requestId: "userAccountResetPassword",
      caption: "Reset Password",
      account: accountIdentifier(account),
      onAccept: async ({ password }) => {
        try {
          await backend.updateOstraUser(onlyChange(account, { authString: password }));
          return undefined;
        } catch (error) {
          return `Cannot reset user account password: ${errorText(error)}`;
        }
      },
    });
    if (change) await reload();
  };

  viewSql = (account: Account): Promise<void> =>
    this.open(
      "Cannot load user account SQL",
      (dialogs) => dialogs.viewSql(account),
      async (signal) => {
        const text = await accountStatements(this.props.backend, account);
        if (signal.aborted) return;
        this.sqlRef.current?.show(createUserAccountSqlDialogValues(text), {
          title: "User Account SQL",
        });
      },
    );

  /** With the account as it is now: the list may be old. */
  showRights = (account: Account, section: RightsSection): Promise<void> =>
    this.open(
      "Cannot load roles and privileges",
      (dialogs) => dialogs.showRights(account, section),
      async (signal) => {
        const accounts = await readAccounts(this.props.backend);
        const current = accounts.find(({ id }) => id === account.id);
        if (!current)
          throw new Error(`There is no account "${accountIdentifier(account)}" any more.`);
        await this.rightsRef.current?.show(current, accounts, section, signal);
      },
    );

  remove = async (account: Account): Promise<void> => {
    const { backend, reload } = this.props;
    const question = `Are you sure the user account "${accountIdentifier(account)}" should be deleted? This operation cannot be reverted.`;
    if ((await ui.confirm(question, "Delete", "Cancel")) !== "Delete") return;
    await runTask("Cannot delete user account", async () => {
      await backend.deleteOstraUser(account.user, account.host);
      await reload();
    });
  };

  private openForm(mode: FormMode, account?: Account): Promise<void> {
    const { backend } = this.props;
    return this.open(
      "Cannot load user account details",
      (dialogs) => dialogs.openForm(mode, account),
      async (signal) => {
        const [plugins = [], defaults = {}, details] = await Promise.all([
          backend.listOstraAuthenticationPlugins().catch(() => []),
          backend.getOstraCreateUserDefaults().catch(() => ({})),
          account && backend.getOstraUser(account.user, account.host),
        ]);
        if (signal.aborted || (account && !details)) return;
        this.accountRef.current?.show(mode, { plugins, defaults }, details as AccountDetails);
      },
    );
  }

  /** Loads a dialog and shows it. When the page is left meanwhile, it is asked for again there. */
  private async open(
    failure: string,
    ask: UnopenedDialog["ask"],
    work: (signal: AbortSignal) => Promise<void>,
  ): Promise<void> {
    const opening = this.beginOpening(ask);
    await runTask(failure, work, opening);
    if (!opening.signal.aborted) this.props.unopened.ask = undefined;
  }

  private beginOpening(ask?: UnopenedDialog["ask"]): AbortController {
    this.opening.abort();
    this.opening = new AbortController();
    this.props.unopened.ask = ask;
    return this.opening;
  }

  private readonly handleSaved = (mode: FormMode, generatedPassword?: string): void => {
    // Before anything else: nobody can ask for it again.
    if (generatedPassword) this.generatedRef.current?.show(generatedPassword);
    const { reload, reloadWithNew } = this.props;
    const [what, update] = mode === "edit" ? ["updated", reload] : ["created", reloadWithNew];
    void update(`User account was ${what}, but the account list could not be updated`);
  };
}
