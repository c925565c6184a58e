import { Component, createRef, type ReactNode } from "react";
import { AdministrationPageBody } from "../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
} from "../../app/admin-pages/page-frame";
import { CommandMenu } from "../../app/commands/command-menu";
import { type Command, commandButtons } from "../../app/commands/commands";
import { poll } from "../../app/tasks/tasks";
import { errorText, ui } from "../../base";
import { Assets, IconGlyph, Search, type SearchValues, Toolbar } from "../../controls";
import type { ToolbarItems } from "../../main/documents/open-document";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import { type Account, isPasswordExpired } from "./account";
import { accountCommands } from "./account-commands";
import { AccountDialogs, type UnopenedDialog } from "./account-dialogs";
import { AccountGrid } from "./account-grid";
import { readAccounts, readRules, type ServerRules } from "./account-reading";
import { isFound, parseSearchTerms, prepareSearch } from "./account-search";
import { PolicyFigures } from "./policy-figures";
import { counted } from "./policy-summary";
import type { RightsSection } from "./rights/rights-dialog";
import "./accounts.css";

interface UserAccountsProperties {
  backend: ShellInterfaceSqlEditor;
  toolbar: Pick<ToolbarItems, "navigation" | "auxiliary">;
  unopened: UnopenedDialog;
}

interface UserAccountsState extends ServerRules {
  /** Nothing until they were read, and when they cannot be. */
  accounts?: readonly Account[];
  hasFailed: boolean;
  search: SearchValues;
  expiredOnly: boolean;
}

const unknown: ServerRules = { plugins: [], policy: {}, partialRevokesEnabled: false };

const commands: ReadonlyArray<Command<UserAccounts>> = [
  {
    id: "refreshAccounts",
    title: "Refresh",
    icon: Assets.toolbar.refreshIcon2,
    run: (page) => page.reload(),
  },
  {
    id: "createUser",
    title: "Create user",
    icon: IconGlyph.Add,
    run: (page) => page.dialogs?.create(),
  },
];

/** Who may use the server, and what is asked of them. */
export class UserAccounts extends Component<UserAccountsProperties, UserAccountsState> {
  override state: UserAccountsState = {
    ...unknown,
    hasFailed: false,
    search: {},
    expiredOnly: false,
  };

  private reading?: ReturnType<typeof poll>;
  private readonly menuRef = createRef<CommandMenu<Account>>();
  private readonly dialogsRef = createRef<AccountDialogs>();
  private readonly filtered = new FilteredAccounts();

  override componentDidMount(): void {
    this.startReading();
  }

  override componentDidUpdate({ backend }: UserAccountsProperties): void {
    if (backend !== this.props.backend) this.startReading();
  }

  override componentWillUnmount(): void {
    this.reading?.end();
  }

  get dialogs(): AccountDialogs | null {
    return this.dialogsRef.current;
  }

  override render(): ReactNode {
    const { accounts, expiredOnly, hasFailed, partialRevokesEnabled, plugins, policy, search } =
      this.state;
    const shown = this.filtered.of(accounts ?? [], search.value, expiredOnly);
    return (
      <AdministrationPageFrame>
        <AdministrationPageHeading
          icon={Assets.nimbra.profileIcon}
          heading="User Accounts"
          subtitle={accounts && countText(shown.length, accounts.length)}
        >
          <PolicyFigures
            accounts={accounts ?? []}
            policy={policy}
            plugins={plugins}
            expiredOnly={expiredOnly}
            onToggleExpired={() => this.setState({ expiredOnly: !expiredOnly })}
          />
        </AdministrationPageHeading>
        <AdministrationPageBody>
          <div className="pagePane accountsPane">
            {this.renderToolbar()}
            {accounts && (
              <AccountGrid
                accounts={shown}
                partialRevokesEnabled={partialRevokesEnabled}
                onOpen={this.edit}
                onShowRights={this.showRights}
                onShowMenu={this.showMenu}
              />
            )}
            {hasFailed && <p className="pageNotice">The accounts could not be read.</p>}
          </div>
          <CommandMenu
            ref={this.menuRef}
            entriesOf={(account) => (this.dialogs ? accountCommands(account, this.dialogs) : [])}
          />
          <AccountDialogs
            ref={this.dialogsRef}
            backend={this.props.backend}
            unopened={this.props.unopened}
            reload={this.reload}
            reloadWithNew={this.reloadWithNew}
            onLocked={this.markLocked}
          />
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }

  private renderToolbar(): ReactNode {
    const { auxiliary, navigation } = this.props.toolbar;
    return (
      <Toolbar dropShadow={false}>
        {navigation}
        <Search
          placeholder="Search users, hosts, auth, roles, privileges"
          leadingIcon={IconGlyph.Search}
          buttons={{ clearAll: true, clearAllIcon: IconGlyph.Close, hideClearAllWhenEmpty: true }}
          values={this.state.search}
          onChange={(_event, _props, search) => this.setState({ search })}
        />
        <span className="expander" />
        {auxiliary}
        {commandButtons(commands, this)}
      </Toolbar>
    );
  }

  /** Reads everything again, after the reading under way. */
  readonly reload = async (failure = "Cannot display user accounts"): Promise<void> => {
    const { reading } = this;
    try {
      await reading?.now();
    } catch (error) {
      if (reading !== this.reading) return;
      this.setState({ ...unknown, accounts: undefined, hasFailed: true });
      void ui.showErrorMessage(`${failure}: ${errorText(error)}`);
    }
  };

  /** Behind a filter, a new account would look as if it had not been made. */
  private readonly reloadWithNew = async (failure: string): Promise<void> => {
    const known = this.state.accounts?.map(({ id }) => id) ?? [];
    await this.reload(failure);
    if (this.filtered.found.every(({ id }) => known.includes(id)))
      this.setState({ search: {}, expiredOnly: false });
  };

  private startReading(): void {
    this.reading?.end();
    this.reading = poll(0, this.read);
    void this.reload();
  }

  private readonly read = async (signal: AbortSignal): Promise<void> => {
    const { backend } = this.props;
    const accounts = await readAccounts(backend);
    if (signal.aborted) return;
    // The accounts need not wait for the rest.
    this.setState({ accounts, hasFailed: false });
    prepareSearch(accounts, signal);
    const rules = await readRules(backend, accounts, this.state.policy);
    if (!signal.aborted) this.setState(rules);
  };

  private readonly edit = (account: Account): void => void this.dialogs?.edit(account);

  private readonly showRights = (account: Account, section: RightsSection): void =>
    void this.dialogs?.showRights(account, section);

  private readonly showMenu = (account: Account, anchor: DOMRect, byKeyboard: boolean): void =>
    this.menuRef.current?.open(account, anchor, byKeyboard);

  private readonly markLocked = ({ id }: Account, accountLocked: boolean): void =>
    this.setState(({ accounts }) => ({
      accounts: accounts?.map((one) =>
        one.id === id ? { ...one, accountLocked, temporarilyLocked: false } : one,
      ),
    }));
}

/** The accounts that pass the filters: the same list as long as nothing changes. */
class FilteredAccounts {
  private from: readonly unknown[] = [];
  found: readonly Account[] = [];

  of(accounts: readonly Account[], text = "", expiredOnly: boolean): readonly Account[] {
    const from = [accounts, text, expiredOnly];
    if (from.some((value, index) => value !== this.from[index])) {
      const terms = parseSearchTerms(text);
      this.from = from;
      this.found = accounts.filter(
        (account) => (!expiredOnly || isPasswordExpired(account)) && isFound(account, terms),
      );
    }
    return this.found;
  }
}

function countText(found: number, all: number): string {
  return found === all ? counted(all, "account") : `${found} of ${counted(all, "account")}`;
}
