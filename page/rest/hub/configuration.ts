import { writeJson } from "../../../protocol/exact-json";
import { KaloDialogType } from "../../base";
import type { ConnectionEntry } from "../../main/connections/tree/cdm-entry";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import {
  type KaloConfigurationDialogResult,
  untouchedConfiguration,
} from "../dialogs/configuration-dialog";
import { kaloVendorId } from "../dialogs/user-dialog";
import { askAndStore, changesOf, report, type ShowDialog, succeeds, withStatus } from "./asking";

/** The role that may use everything. */
const fullAccessRole = "MQAAAAAAAAAAAAAAAAAAAA==";

/** Prepares a server for REST services, or changes what holds for all of them. */
export function configure(show: ShowDialog, connection: ConnectionEntry): Promise<boolean> {
  const { backend, details } = connection;
  const { kalo } = backend;
  const isCloudInstance = Boolean(details.isCloudInstance);
  const failure = "KALO Configuration Failed: ";
  return succeeds(failure, async () => {
    const { options, status, versionsAvailable } = await withStatus(
      "Fetching KALO status ...",
      async () => ({
        versionsAvailable: await kalo.getAvailableMetadataVersions(),
        status: await kalo.status(),
        options: await kalo.getConfigurationOptions(),
      }),
    );
    const isConfigured = status.serviceConfigured;
    const request = {
      id: "kaloConfigurationDialog",
      type: KaloDialogType.KaloConfiguration,
      title: isConfigured
        ? "Ostra REST Service Configuration"
        : "Configure Instance for Ostra REST Service Support",
      parameters: { init: !isConfigured, versionsAvailable, status, isCloudInstance },
      values: {
        version: status.currentMetadataVersion ?? versionsAvailable[0],
        enabled: isConfigured ? status.serviceEnabled : true,
        options,
      },
    };
    const untouched = untouchedConfiguration(request);
    const store = async (result: KaloConfigurationDialogResult) => {
      const { enabled, kaloAdminUser, kaloAdminUserPassword, performUpdate = false } = result;
      await withStatus("Configuring KALO ...", async () => {
        if (!isConfigured) return kalo.configure(enabled, true, undefined, result.version);
        // Whatever else is configured may have been changed elsewhere since.
        const removed = Object.keys(untouched.options).map((name) => [name, undefined]);
        const entered = { ...Object.fromEntries(removed), ...result.options };
        const all = {
          ...(await kalo.getConfigurationOptions()),
          ...changesOf(entered, untouched.options),
        };
        const isEnabled =
          enabled === untouched.enabled ? (await kalo.status()).serviceEnabled : enabled;
        await kalo.configure(
          isEnabled,
          performUpdate,
          writeJson(all),
          result.version,
          isCloudInstance ? "Vantor" : undefined,
        );
      });
      if (kaloAdminUser && kaloAdminUserPassword) {
        await addAdministrator(backend, kaloAdminUser, kaloAdminUserPassword);
      }
      report("Ostra REST Service configured successfully.");
    };
    await askAndStore<KaloConfigurationDialogResult>(show, request, (result) =>
      succeeds(failure, () => store(result)),
    );
  });
}

async function addAdministrator(
  backend: ShellInterfaceSqlEditor,
  name: string,
  password: string,
): Promise<void> {
  const { kalo } = backend;
  // Without a list of roles, the user gets the one of the app.
  const user = [name, "", "", true, "", undefined, undefined, password] as const;
  await kalo.addUser(await addApp(backend), ...user);
}

/** Under the first free name. */
async function addApp({ kalo }: ShellInterfaceSqlEditor): Promise<string> {
  for (let attempt = 1; attempt <= 9; attempt++) {
    const app = {
      name: attempt === 1 ? "KALO" : `KALO${attempt}`,
      authVendorId: kaloVendorId,
      description: "KALO Auth App",
      url: "",
      urlDirectAuth: "",
      accessToken: "",
      appId: "",
      limitToRegisteredUsers: true,
      defaultRoleId: fullAccessRole,
    };
    const added = await kalo.addAuthApp(app).catch(() => undefined);
    if (added) return added.authAppId;
  }
  throw new Error("The authentication app could not be created.");
}
