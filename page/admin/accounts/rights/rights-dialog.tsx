import { Component, createRef, type ReactNode } from "react";
import { DialogResponseClosure, errorText, ui } from "../../../base";
import { type DialogSection, type DialogValues, ValueEditDialog } from "../../../controls";
import type { ShellInterfaceSqlEditor } from "../../../messaging";
import { type Account, accountIdentifier } from "../account";
import { readAccounts } from "../account-reading";
import { objectGrants } from "../object-privileges";
import { GlobalPrivilegeEditor, type GlobalPrivileges } from "./global-privilege-editor";
import { type AccountRights, changedFrom, listsToSend } from "./lists-to-send";
import { ObjectPrivilegeEditor } from "./object-privilege-editor";
import { directPrivileges, type ObjectRights } from "./object-rights";
import { loadGlobalPrivileges, loadObjectRights, roleAssignment } from "./rights-loading";
import { type RoleAssignment, RoleAssignmentEditor } from "./role-assignment-editor";
import "./rights.css";

export type RightsSection = "roles" | "globalPrivileges" | "objectPrivileges";

/** Whose rights the dialog shows, as they were when it opened. */
interface Subject {
  account: Account;
  opened: AccountRights;
}

interface RightsDialogProperties {
  backend: ShellInterfaceSqlEditor;
  reload(): Promise<void>;
}

/** The roles and rights of an account. */
export class RightsDialog extends Component<RightsDialogProperties> {
  private readonly dialogRef = createRef<ValueEditDialog>();

  /** Opens with what the server says now, unless something else was opened meanwhile. */
  async show(
    account: Account,
    accounts: readonly Account[],
    section: RightsSection,
    signal: AbortSignal,
  ): Promise<void> {
    const { backend } = this.props;
    const globalPrivileges = await loadGlobalPrivileges(backend, account, accounts);
    const objects = await loadObjectRights(backend, account, accounts);
    if (signal.aborted) return;
    const values = dialogValues(
      roleAssignment(account, accounts),
      globalPrivileges,
      objects,
      section,
    );
    const subject: Subject = { account, opened: rightsIn(values) };
    this.dialogRef.current?.show(
      values,
      { title: `Roles and Privileges for ${accountIdentifier(account)}` },
      { ...subject },
    );
  }

  override render(): ReactNode {
    return (
      <ValueEditDialog
        ref={this.dialogRef}
        id="manageRolesAndPrivilegesDialog"
        confirmCaption="Apply"
        onClose={(closure, values, subject) =>
          closure === DialogResponseClosure.Accept &&
          this.apply(rightsIn(values), subject as unknown as Subject)
        }
      />
    );
  }

  /** Sends one list after the other. The first that fails keeps the dialog open. */
  private async apply(
    edited: AccountRights,
    { account: { id }, opened }: Subject,
  ): Promise<boolean> {
    const { backend, reload } = this.props;
    let scope = "rights";
    try {
      const accounts = await readAccounts(backend);
      const account = accounts.find((each) => each.id === id);
      if (!account) throw new Error("The account is no longer there.");
      const { defaultRoles, selectedRoles: roles } = roleAssignment(account, accounts);
      const now = {
        roles,
        defaultRoles,
        globalPrivileges: account.globalPrivileges,
        objects: { ...opened.objects, privileges: directPrivileges(objectGrants(account)) },
      };
      const requests = listsToSend(account, accounts, now, changedFrom(now, opened, edited));
      for (const request of requests) {
        scope = request.scope;
        await request.send(backend);
      }
      const tell = (what: string, rights: string[]) =>
        rights.length > 0 && void ui.showInformationMessage(`${what}: ${rights.join("; ")}`);
      tell(
        "Still granted, since the account has it globally",
        requests.flatMap(({ kept = [] }) => kept),
      );
      tell(
        "Not granted again, since it holds already",
        requests.flatMap(({ held = [] }) => held),
      );
      return true;
    } catch (error) {
      void ui.showErrorMessage(`Cannot update ${scope}: ${errorText(error)}`);
      return false;
    } finally {
      await reload();
    }
  }
}

function dialogValues(
  roles: RoleAssignment,
  globalPrivileges: GlobalPrivileges,
  objects: ObjectRights,
  shown: RightsSection,
): DialogValues {
  const page = (id: RightsSection, caption: string, value: unknown, component: ReactNode) => {
    const editor = { type: "custom", value, horizontalSpan: 8, component };
    const section = {
      caption,
      groupName: "rightsAndPrivileges",
      expand: true,
      active: id === shown,
    };
    return [id, { ...section, values: { [id]: editor } } as DialogSection] as const;
  };
  return {
    id: "manageRolesAndPrivileges",
    sections: new Map([
      page("roles", "Roles", roles, <RoleAssignmentEditor />),
      page("globalPrivileges", "Global Privileges", globalPrivileges, <GlobalPrivilegeEditor />),
      page("objectPrivileges", "Object Privileges", objects, <ObjectPrivilegeEditor />),
    ]),
  };
}

function rightsIn({ sections }: DialogValues): AccountRights {
  const valueIn = (id: RightsSection) => sections.get(id)?.values[id].value;
  const { defaultRoles, selectedRoles } = valueIn("roles") as RoleAssignment;
  return {
    roles: selectedRoles,
    defaultRoles,
    globalPrivileges: (valueIn("globalPrivileges") as GlobalPrivileges).selectedPrivileges,
    objects: valueIn("objectPrivileges") as ObjectRights,
  };
}
