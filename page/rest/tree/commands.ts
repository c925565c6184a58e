import { CdmEntityType, dbObjectKaloTypes } from "../../app";
import { restDocumentationUrl } from "../../app/about/release";
import type { TreeCommand } from "../../app/commands/commands";
import { errorText, ui } from "../../base";
import type { CdmEntry, ConnectionEntry } from "../../main/connections/tree/cdm-entry";
import type { KaloRootEntry } from "../../main/connections/tree/rest-service";
import type { SchemaObject } from "../../main/connections/tree/schema-objects";
import { writeToClipboard } from "../../messaging/clipboard";
import { withDialogs } from "../hub/kalo-dialogs";
import { serviceAddress } from "../service-address";
import type {
  KaloAuthAppEntry,
  KaloDbObjectEntry,
  KaloRouterEntry,
  KaloSchemaEntry,
  KaloServiceAuthAppEntry,
  KaloServiceEntry,
  KaloUserEntry,
} from "./entries";
import { checkKaloStatus, createNewDbObject } from "./new-db-object";
import {
  dumpServiceAsProject,
  dumpServiceScript,
  loadProject,
  type ProjectSource,
} from "./projects";
import { choose, isConfirmed } from "./questions";

type KaloCommand = TreeCommand<CdmEntry>;
type Reloaded = Promise<readonly CdmEntry[] | undefined>;

/** A command with its own kind of entry. */
function command<Entry extends CdmEntry & { readonly connection: ConnectionEntry }>(
  id: string,
  title: string,
  run: (entry: Entry) => Reloaded,
): KaloCommand {
  return { id: `vyr.kalo.${id}`, title, run: (entry) => run(entry as Entry) };
}

const above = ({ parent }: CdmEntry): CdmEntry[] => (parent ? [parent] : []);

/** Lists again what a dialog has changed. */
async function after(
  isDone: Promise<boolean | string | undefined>,
  ...changed: CdmEntry[]
): Reloaded {
  return (await isDone) ? changed : undefined;
}

function deletion<Entry extends CdmEntry & { readonly connection: ConnectionEntry }>(
  id: string,
  title: string,
  ask: (entry: Entry) => string,
  refuse: string,
  remove: (entry: Entry) => Promise<void>,
  done: (entry: Entry) => string,
  changed: (entry: Entry) => CdmEntry[] = above,
): KaloCommand {
  return command<Entry>(id, title, async (entry) => {
    if (!(await isConfirmed(`vyr.kalo.${id}`, ask(entry), "Delete", refuse))) return undefined;
    await remove(entry);
    void ui.showInformationMessage(done(entry));
    return changed(entry);
  });
}

function copying<Entry extends CdmEntry & { readonly connection: ConnectionEntry }>(
  id: string,
  textOf: (entry: Entry) => Promise<string>,
): KaloCommand {
  return command<Entry>(id, "Copy CREATE Statement", async (entry) => {
    await writeToClipboard(await textOf(entry));
    void ui.showInformationMessage("The CREATE statement was copied to the system clipboard");
    return undefined;
  });
}

const enabling = (id: string, title: string, isEnabled: boolean) =>
  command(id, title, async ({ connection }) => {
    const text = "$(loading~spin) Configuring the Ostra REST Service Metadata Schema ...";
    const status = ui.setStatusBarMessage(text);
    try {
      if (!connection.isOpen) await connection.resume();
      await connection.backend.kalo.configure(isEnabled);
      void ui.showInformationMessage("Ostra REST Service configured successfully.");
    } catch (error) {
      void ui.showErrorMessage(`Error while configuring KALO: ${errorText(error)}`);
    } finally {
      status.dispose();
    }
    return [connection];
  });

const privateItems = (id: string, title: string, isShown: boolean) =>
  command<KaloRootEntry>(id, title, async (root) => {
    root.showPrivateItems = isShown;
    return [root];
  });

const projectFrom = (id: string, source: ProjectSource) =>
  command(id, "Load REST Project", (entry) => loadProject(entry, source));

const documentation = (id: string, address: string): KaloCommand => ({
  id: `vyr.kalo.${id}`,
  title: "Browse the Documentation",
  run: async () => {
    window.open(address, "_blank", "noopener");
    return undefined;
  },
});

async function configure(entry: CdmEntry & { readonly connection: ConnectionEntry }): Reloaded {
  const { connection } = entry;
  if (!connection.isOpen) {
    const item = ui.createStatusBarItem();
    item.text = "$(loading~spin) Opening Database Connection ...";
    const isOpen = await connection.resume().catch(() => false);
    item.dispose();
    if (!isOpen) return undefined;
  }
  return after(
    withDialogs((dialogs) => dialogs.showKaloConfigurationDialog(connection)),
    connection,
  );
}

async function publish(entry: SchemaObject): Reloaded {
  const { backend } = entry.connection;
  if (!dbObjectKaloTypes.has(entry.type) || entry.type === CdmEntityType.Library) {
    const message = `The database object type '${entry.caption}' is not supported at this time`;
    void ui.showErrorMessage(message);
    return undefined;
  }
  if (!(await checkKaloStatus(backend, true))) return undefined;
  try {
    const dbObject = await createNewDbObject(entry);
    await withDialogs((dialogs) =>
      dialogs.showKaloDbObjectDialog(backend, { dbObject, createObject: true }),
    );
    return restRootOf(entry.connection);
  } catch (error) {
    void ui.showErrorMessage(`Error while adding the object: ${errorText(error)}`);
    return undefined;
  }
}

function restRootOf(connection: ConnectionEntry): CdmEntry[] {
  const root = connection.getChildren?.().find(({ type }) => type === CdmEntityType.KaloRoot);
  return root ? [root] : [];
}

/** Nothing, after a message, when no address can be made of the object's paths. */
function requestPathOf({ connection, details }: KaloDbObjectEntry): string | undefined {
  const { hostCtx = "", requestPath, schemaRequestPath = "" } = details;
  try {
    // These would end the path; all others are encoded by themselves.
    const path = `${hostCtx}${schemaRequestPath}${requestPath}`.replace(
      /[%?#]/g,
      encodeURIComponent,
    );
    return new URL(serviceAddress(path, connection.details.id)).href;
  } catch (error) {
    const message = `An error occurred when trying to build the DB Object Path. ${errorText(error)}`;
    void ui.showErrorMessage(message);
    return undefined;
  }
}

const serviceChoice = {
  title: "Select REST Service",
  prompt: "Select a REST service to link this authentication app to.",
};

const appChoice = {
  title: "Select REST Authentication App",
  prompt: "Select a REST Authentication app to link it to this service.",
};

async function link(
  { backend }: ConnectionEntry,
  appId: string | undefined,
  service: { id: string; name: string } | undefined,
): Promise<boolean> {
  if (!appId || !service) return false;
  await backend.kalo.linkAuthAppToService(appId, service.id);
  const message = `The KALO Authentication App has been linked to service ${service.name}`;
  void ui.showInformationMessage(message);
  return true;
}

/** What can be done with REST services and the things around them. */
export const kaloCommands: readonly KaloCommand[] = [
  command("configureOstraRestService", "Configure Ostra REST Service", configure),
  enabling("enableOstraRestService", "Enable Ostra REST Service", true),
  enabling("disableOstraRestService", "Disable Ostra REST Service", false),
  privateItems("showPrivateItems", "Show Private Items", true),
  privateItems("hidePrivateItems", "Hide Private Items", false),

  command("addService", "Add REST Service", async (root) => {
    const { backend } = root.connection;
    if (!(await checkKaloStatus(backend, false))) return undefined;
    return after(
      withDialogs((dialogs) => dialogs.showKaloServiceDialog(backend)),
      root,
    );
  }),
  command<KaloServiceEntry>("editService", "Edit REST Service", ({ connection, details, parent }) =>
    after(
      withDialogs((dialogs) => dialogs.showKaloServiceDialog(connection.backend, details)),
      parent,
    ),
  ),
  command<KaloServiceEntry>(
    "setCurrentService",
    "Set as Current REST Service",
    async ({ connection, details, parent }) => {
      await connection.backend.kalo.setCurrentService(details.id);
      const message = "The KALO service has been set as the new default service.";
      void ui.showInformationMessage(message);
      return [parent];
    },
  ),
  deletion<KaloServiceEntry>(
    "deleteService",
    "Delete REST Service",
    ({ details }) => `Are you sure the KALO service ${details.urlContextRoot} should be deleted?`,
    "No",
    ({ connection, details }) => connection.backend.kalo.deleteService(details.id),
    () => "The KALO service has been deleted successfully.",
  ),

  command("addAuthApp", "Add REST Authentication App", (entry) => {
    const { backend } = entry.connection;
    const service =
      entry.type === CdmEntityType.KaloService ? (entry as unknown as KaloServiceEntry) : undefined;
    return after(
      withDialogs((dialogs) => dialogs.showKaloAuthAppDialog(backend, undefined, service?.details)),
      ...restRootOf(entry.connection),
    );
  }),
  command<KaloAuthAppEntry>("editAuthApp", "Edit REST Authentication App", (entry) =>
    after(
      withDialogs((dialogs) =>
        dialogs.showKaloAuthAppDialog(entry.connection.backend, entry.details),
      ),
      // Services show it, too.
      ...restRootOf(entry.connection),
    ),
  ),
  deletion<KaloAuthAppEntry>(
    "deleteAuthApp",
    "Delete REST Authentication App",
    ({ details }) =>
      `Are you sure the KALO authentication app "${details.name}" should be deleted?`,
    "No",
    ({ connection, details }) => connection.backend.kalo.deleteAuthApp(details.id ?? ""),
    ({ details }) => `The KALO Authentication App "${details.name}" has been deleted.`,
    ({ connection }) => restRootOf(connection),
  ),
  command<KaloServiceEntry>("linkAuthApp", "Link REST Authentication App", async (entry) => {
    const apps = await entry.connection.backend.kalo.listAuthApps();
    const app = await choose(appChoice, apps, ({ name = "" }) => name);
    return (await link(entry.connection, app?.id, entry.details)) ? [entry] : undefined;
  }),
  command<KaloAuthAppEntry>("linkToService", "Link to REST Service", async (entry) => {
    const services = await entry.connection.backend.kalo.listServices();
    const service = await choose(serviceChoice, services, ({ urlContextRoot }) => urlContextRoot);
    const isLinked = await link(entry.connection, entry.details.id, service);
    return isLinked ? restRootOf(entry.connection) : undefined;
  }),
  command<KaloServiceAuthAppEntry>(
    "unlinkAuthApp",
    "Unlink REST Authentication App",
    async ({ connection, details, parent }) => {
      const { id = "", name } = details;
      const prompt = `Are you sure the KALO authentication app "${name}" should be unlinked from the service "${parent.caption}"?`;
      if (!(await isConfirmed("vyr.kalo.unlinkAuthApp", prompt, "Unlink"))) return undefined;
      const service = parent as unknown as KaloServiceEntry;
      await connection.backend.kalo.unlinkAuthAppFromService(id, service.details.id);
      void ui.showInformationMessage(`The KALO Authentication App "${name}" has been unlinked.`);
      return [parent];
    },
  ),

  command<KaloAuthAppEntry>("addUser", "Add REST User", (entry) =>
    after(
      withDialogs((dialogs) => dialogs.showKaloUserDialog(entry.connection.backend, entry.details)),
      entry,
    ),
  ),
  command<KaloUserEntry>("editUser", "Edit REST User", ({ connection, details, parent }) =>
    after(
      withDialogs((dialogs) =>
        dialogs.showKaloUserDialog(connection.backend, parent.details, details),
      ),
      parent,
    ),
  ),
  deletion<KaloUserEntry>(
    "deleteUser",
    "Delete REST User",
    ({ caption }) => `Are you sure you want to delete the KALO user "${caption}"?`,
    "Cancel",
    async ({ connection, details }) => {
      try {
        await connection.backend.kalo.deleteUser(details.id ?? "");
      } catch (error) {
        throw new Error("Error removing an KALO user:", { cause: error });
      }
    },
    ({ caption }) => `The KALO user ${caption} has been deleted successfully.`,
  ),
  deletion<KaloRouterEntry>(
    "deleteRouter",
    "Delete Router",
    ({ caption }) => `Are you sure you want to delete the router "${caption}"?`,
    "Cancel",
    ({ connection, details }) => connection.backend.kalo.deleteRouter(details.id),
    ({ caption }) => `The router ${caption} has been deleted successfully.`,
  ),

  command("addSchema", "Add Schema to REST Service", async ({ caption, connection }) => {
    if (!(await checkKaloStatus(connection.backend, true))) return undefined;
    const stored = withDialogs((dialogs) =>
      dialogs.showKaloSchemaDialog(connection.backend, caption),
    );
    return after(stored, ...restRootOf(connection));
  }),
  command<KaloSchemaEntry>("editSchema", "Edit REST Schema", ({ connection, details, parent }) =>
    after(
      withDialogs((dialogs) =>
        dialogs.showKaloSchemaDialog(connection.backend, details.name, details),
      ),
      parent,
    ),
  ),
  deletion<KaloSchemaEntry>(
    "deleteSchema",
    "Delete REST Schema",
    ({ caption }) => `Are you sure the KALO schema ${caption} should be deleted?`,
    "Cancel",
    ({ connection, details }) =>
      connection.backend.kalo.deleteSchema(details.id, details.serviceId),
    () => "The KALO schema has been deleted successfully.",
  ),

  command<SchemaObject>("addDbObject", "Add Database Object to REST Service", publish),
  command<KaloDbObjectEntry>("editDbObject", "Edit REST Object", async (entry) => {
    const { backend } = entry.connection;
    const data = { dbObject: entry.details, createObject: false };
    return after(
      withDialogs((dialogs) => dialogs.showKaloDbObjectDialog(backend, data)),
      ...above(entry),
    );
  }),
  deletion<KaloDbObjectEntry>(
    "deleteDbObject",
    "Delete REST Object",
    ({ caption }) => `Are you sure you want to delete the REST DB Object ${caption}?`,
    "Cancel",
    ({ connection, details }) => connection.backend.kalo.deleteDbObject(details.id),
    () => "The KALO DB object has been deleted successfully.",
  ),
  command<KaloDbObjectEntry>(
    "copyDbObjectRequestPath",
    "Copy REST Object Request Path",
    async (entry) => {
      const address = requestPathOf(entry);
      if (!address) return undefined;
      await writeToClipboard(address);
      void ui.showInformationMessage("The DB Object Path was copied to the system clipboard");
      return undefined;
    },
  ),
  command<KaloDbObjectEntry>(
    "openDbObjectRequestPath",
    "Open REST Object Request Path in Web Browser",
    async (entry) => {
      const address = requestPathOf(entry);
      if (address) window.open(address, "_blank", "noopener");
      return undefined;
    },
  ),

  // Without the objects in it, a service or schema could not be made again: both entries copy them.
  ...["", "IncludeDatabaseEndpoints"].flatMap((ending) => [
    copying<KaloServiceEntry>(`copyCreateServiceSql${ending}`, ({ connection, details }) =>
      connection.backend.kalo.getServiceCreateStatement(details.id, true),
    ),
    copying<KaloSchemaEntry>(`copyCreateSchemaSql${ending}`, ({ connection, details }) =>
      connection.backend.kalo.getSchemaCreateStatement(details.id, true),
    ),
  ]),
  copying<KaloDbObjectEntry>("copyCreateDbObjectSql", ({ connection, details }) =>
    connection.backend.kalo.getDbObjectCreateStatement(details.id),
  ),

  projectFrom("loadProjectFromDisk", {
    description: "Load a REST Project from a ZIP file or folder",
    prompt: "Enter the path for the KALO Project ZIP file or folder.",
    value: "",
  }),
  projectFrom("loadProjectFromUrl", {
    description: "Load a REST Project ZIP from a URL",
    prompt: "Enter the URL for the KALO Project ZIP file.",
    value: "https://",
  }),
  projectFrom("loadProjectFromGithubShortcut", {
    description: "Load a REST Project from Github",
    prompt: "Enter the Github shortcut for the REST Project",
    value: "github/<user>/<repository>[|branch]",
  }),
  command<KaloServiceEntry>(
    "dumpCreateServiceSql",
    "Dump REST Service SQL Script",
    async (entry) => {
      await dumpServiceScript(entry);
      return undefined;
    },
  ),
  command<KaloServiceEntry>(
    "dumpServiceAsProject",
    "Dump REST Service as REST Project",
    async (entry) => {
      await dumpServiceAsProject(entry);
      return undefined;
    },
  ),
  documentation("docs", restDocumentationUrl),
  documentation("docs.service", `${restDocumentationUrl}#service-properties`),
];
