import { KaloDialogType } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type {
  KaloAuthApp,
  KaloRole,
  KaloUser,
  KaloUserRole,
} from "../../messaging/shell/kalo-records";
import { readJson } from "../dialogs/checks";
import { type KaloUserDialogResult, unknownRole } from "../dialogs/user-dialog";
import { askAndStore, changesOf, renew, report, type ShowDialog, succeeds } from "./asking";

export async function editUser(
  show: ShowDialog,
  { kalo }: ShellInterfaceSqlEditor,
  authApp: KaloAuthApp,
  user?: KaloUser,
): Promise<boolean> {
  const failure = `Error while ${user ? "updating" : "adding"} Ostra REST User: `;
  await succeeds(failure, async () => {
    await renew(user, () => kalo.listUsers(undefined, authApp.id));
    const availableRoles = await kalo.listRoles(authApp.serviceId);
    const usual = authApp.defaultRoleId ? [{ roleId: authApp.defaultRoleId }] : [];
    const userRoles: KaloUserRole[] = user?.id ? await kalo.listUserRoles(user.id) : usual;
    const request = {
      id: "kaloUserDialog",
      type: KaloDialogType.KaloUser,
      title: user ? "Adjust the REST User" : "Enter new Ostra REST User Values",
      parameters: { authApp, availableRoles, userRoles },
      values: { ...user, loginPermitted: user?.loginPermitted ?? true },
    };
    const store = async (result: KaloUserDialogResult) => {
      if (user ? !user.id : !authApp.id) return;
      const chosen = chosenRoles(result.userRoles, availableRoles, userRoles);
      const roles = chosen.map((roleId) => ({
        ...userRoles.find((one) => one.roleId === roleId),
        userId: user?.id,
        roleId,
      }));
      const { authString, email, loginPermitted, mappedUserId, name, vendorUserId } = result;
      const [options, appOptions] = [readJson(result.options), readJson(result.appOptions)];
      if (user?.id) {
        const record = {
          name,
          email: email || null,
          vendorUserId: vendorUserId || null,
          loginPermitted,
          mappedUserId: mappedUserId || null,
          options,
          appOptions,
          authString: authString || null,
        };
        const isSame =
          roles.length === userRoles.length &&
          userRoles.every(({ roleId }) => chosen.includes(roleId));
        await kalo.updateUser(user.id, changesOf(record, user), isSame ? undefined : roles);
        Object.assign(user, { name, email, vendorUserId, loginPermitted, mappedUserId });
        Object.assign(user, { options: options ?? undefined, appOptions: appOptions ?? undefined });
      } else {
        await kalo.addUser(
          ...([authApp.id ?? "", name, email, vendorUserId, loginPermitted, mappedUserId] as const),
          ...([options, appOptions, authString, roles] as const),
        );
      }
      report(`The KALO User "${name || email}" has been ${user ? "updated" : "added"}.`);
    };
    await askAndStore<KaloUserDialogResult>(show, request, (result) =>
      succeeds(failure, () => store(result)),
    );
  });
  return true;
}

/** The ids of roles by their captions. Those that this service doesn't offer have none, and stay who they are. */
function chosenRoles(
  captions: readonly string[],
  offered: readonly KaloRole[],
  former: readonly KaloUserRole[],
): string[] {
  const unknown = former.filter(({ roleId }) => !offered.some(({ id }) => id === roleId));
  return captions.flatMap((caption) => {
    if (caption === unknownRole) return unknown.splice(0, 1).map(({ roleId }) => roleId);
    return offered.filter((role) => role.caption === caption).map(({ id }) => id);
  });
}
