import { KaloDialogType } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloAuthApp, KaloService } from "../../messaging/shell/kalo-records";
import type { KaloAuthAppDialogResult } from "../dialogs/auth-app-dialog";
import { jsonLines, readJson } from "../dialogs/checks";
import { askAndStore, changesOf, renew, report, type ShowDialog, succeeds } from "./asking";

export async function editAuthApp(
  show: ShowDialog,
  { kalo }: ShellInterfaceSqlEditor,
  app?: KaloAuthApp,
  service?: KaloService,
): Promise<boolean> {
  const failure = `Error while ${app ? "updating" : "adding"} Ostra REST Authentication App: `;
  await succeeds(failure, async () => {
    await renew(app, () => kalo.listAuthApps());
    const authVendors = await kalo.getAuthVendors();
    const roles = await kalo.listRoles();
    const role = app ? roles.find(({ id }) => id === app.defaultRoleId) : roles[0];
    const request = {
      id: "kaloAuthenticationAppDialog",
      type: KaloDialogType.KaloAuthenticationApp,
      title: app
        ? "Adjust the KALO Authentication App Configuration"
        : "Enter Configuration Values for the New KALO Authentication App",
      parameters: { protocols: ["HTTPS"], authVendors, roles },
      values: {
        ...app,
        id: "",
        authVendorName: authVendors.find(({ id }) => id === app?.authVendorId)?.name ?? "",
        enabled: app?.enabled ?? true,
        limitToRegisteredUsers: app?.limitToRegisteredUsers ?? true,
        defaultRoleId: role?.caption ?? "",
        options: jsonLines(app?.options),
      },
    };
    const store = async (result: KaloAuthAppDialogResult) => {
      const { authVendorName, defaultRoleName, ...fields } = result;
      const record = {
        ...fields,
        authVendorId: authVendors.find(({ name }) => name === authVendorName)?.id ?? "",
        defaultRoleId: roles.find(({ caption }) => caption === defaultRoleName)?.id ?? null,
        options: readJson(result.options),
      };
      if (app) {
        await kalo.updateAuthApp(app.id ?? "", changesOf(record, app));
        Object.assign(app, record, { authVendor: authVendorName });
      } else {
        const { authAppId } = await kalo.addAuthApp(record, undefined, service?.id);
        // New apps are enabled, whatever their record says.
        if (!record.enabled) await kalo.updateAuthApp(authAppId, record);
      }
      report(`The KALO Authentication App has been ${app ? "updated" : "added"}.`);
    };
    await askAndStore<KaloAuthAppDialogResult>(show, request, (result) =>
      succeeds(failure, () => store(result)),
    );
  });
  return true;
}
