import { CdmEntityType } from "../../app";
import type { DataModelChange } from "../../app/entries/data-model";
import { compareVersions, errorText, ui } from "../../base";
import { RouterInterface } from "../../main/connections/storing/router-interface";
import type { CdmEntry, LoadProgress } from "../../main/connections/tree/cdm-entry";
import type { KaloRootEntry } from "../../main/connections/tree/rest-service";
import type { KaloRouter, KaloService } from "../../messaging/shell/kalo-records";
import {
  KaloAuthAppEntry,
  KaloContentFileEntry,
  KaloContentSetEntry,
  KaloDbObjectEntry,
  KaloGroupEntry,
  KaloRouterEntry,
  KaloRouterServiceEntry,
  KaloSchemaEntry,
  KaloServiceAuthAppEntry,
  KaloServiceEntry,
  KaloUserEntry,
} from "./entries";
import { routerServiceStatus } from "./status-texts";

type Changes = Array<DataModelChange<CdmEntry>>;

/** Seconds after which a router that hasn't been heard of counts as gone. */
const seenWithin = 10;

const localRouterPort = 8443;

/** Says what has failed, and answers false then. */
async function loaded(failure: string, load: () => Promise<unknown>): Promise<boolean> {
  try {
    await load();
    return true;
  } catch (error) {
    void ui.showErrorMessage(`${failure} ${errorText(error)}`);
    return false;
  }
}

/** What was listed before stays until the answer comes, and goes when that is a failure. */
async function list<Owner, Name extends keyof Owner, Listed>(
  owner: Owner,
  name: Name,
  request: Promise<Listed>,
  entriesOf: (listed: Listed) => Owner[Name] & CdmEntry[],
): Promise<void> {
  let entries = [] as CdmEntry[] as Owner[Name] & CdmEntry[];
  try {
    entries = entriesOf(await request);
  } finally {
    owner[name] = entries;
  }
}

/** What is still there keeps its entry, so that trees keep it open. */
function merge<Details extends { id?: unknown }, Entry extends CdmEntry & { details: Details }>(
  former: Entry[],
  records: Details[],
  changes: Changes,
  {
    create,
    update,
  }: { create(details: Details): Entry; update(entry: Entry, details: Details): void },
): Entry[] {
  for (const entry of former) {
    if (!records.some(({ id }) => id === entry.details.id))
      changes.push({ action: "remove", entry });
  }
  return records.map((details) => {
    const known = former.find((entry) => entry.details.id === details.id);
    if (known) update(known, details);
    const entry = known ?? create(details);
    changes.push({ action: known ? "update" : "add", entry });
    return entry;
  });
}

const serviceCaption = ({ urlContextRoot, urlHostName }: KaloService) =>
  urlHostName ? `${urlContextRoot} (${urlHostName})` : urlContextRoot;

/** Lists the services and routers of a connection. */
export function updateKaloRoot(root: KaloRootEntry, progress?: LoadProgress): Promise<boolean> {
  progress?.("Loading KALO services and routers ...");
  const { accessManager, backend } = root.connection;
  return loaded("An error occurred while retrieving KALO content:", async () => {
    root.routerGroup ??= new KaloGroupEntry(CdmEntityType.KaloRouterGroup, root, "Ostra Routers");
    root.authAppGroup ??= new KaloGroupEntry(
      CdmEntityType.KaloAuthAppGroup,
      root,
      "REST Authentication Apps",
      updateKaloAuthAppGroup,
    );
    const changes: Changes = [];
    const services = await backend.kalo.listServices();
    root.serviceEnabled = Boolean((await backend.kalo.status()).serviceEnabled);
    root.services = merge(root.services as KaloServiceEntry[], services, changes, {
      create: (details) =>
        new KaloServiceEntry(root, details, serviceCaption(details), updateKaloService),
      update: (entry, details) => entry.show(details, serviceCaption(details)),
    });
    const group = root.routerGroup as KaloGroupEntry;
    const routers = await backend.kalo.listRouters(seenWithin);
    group.entries = merge(group.entries as KaloRouterEntry[], routers, changes, {
      create: (details) => routerEntry(group, details),
      update: (entry, details) => entry.show(details),
    });
    group.state.initialized = true;
    accessManager.notifySubscribers(changes);
  });
}

function routerEntry(group: KaloGroupEntry, details: KaloRouter): KaloRouterEntry {
  const { requiredRouterVersion: required } = group.parent;
  const isOld = Boolean(required) && compareVersions(required, details.version) > 0;
  return new KaloRouterEntry(group, details, isOld, updateKaloRouter);
}

function updateKaloAuthAppGroup(group: KaloGroupEntry, progress?: LoadProgress): Promise<boolean> {
  progress?.("Loading KALO auth apps ...");
  return loaded("An error occurred while retrieving KALO content:", async () => {
    const { accessManager, backend } = group.connection;
    group.state.initialized = true;
    const changes: Changes = [];
    await list(group, "entries", backend.kalo.listAuthApps(), (apps) =>
      merge(group.entries as KaloAuthAppEntry[], apps, changes, {
        create: (app) => new KaloAuthAppEntry(group, app, updateKaloAuthApp),
        update: (entry, app) => entry.show(app),
      }),
    );
    accessManager.notifySubscribers(changes);
  });
}

function updateKaloService(service: KaloServiceEntry): Promise<boolean> {
  return loaded("An error occurred while retrieving KALO service details:", async () => {
    const { accessManager, backend } = service.connection;
    service.state.initialized = true;
    const { id, urlContextRoot, urlHostName } = service.details;
    const details = await backend.kalo.getService(id, urlContextRoot, urlHostName);
    service.show(details, details.urlContextRoot);
    const changes: Changes = [];
    await list(service, "schemas", backend.kalo.listSchemas(id), (schemas) =>
      merge(service.schemas, schemas, changes, {
        create: (schema) => new KaloSchemaEntry(service, schema, updateKaloSchema),
        update: (entry, schema) => entry.show(schema),
      }),
    );
    await list(service, "contentSets", backend.kalo.listContentSets(id), (sets) =>
      merge(service.contentSets, sets, changes, {
        create: (set) => new KaloContentSetEntry(service, set, updateKaloContentSet),
        update: (entry, set) => entry.show(set),
      }),
    );
    await list(service, "authApps", backend.kalo.listAuthApps(id), (apps) =>
      apps.map((app) => new KaloServiceAuthAppEntry(service, app)),
    );
    const added = service.authApps.map((entry) => ({ action: "add", entry }) as const);
    accessManager.notifySubscribers([...changes, ...added]);
  });
}

function updateKaloAuthApp(app: KaloAuthAppEntry): Promise<boolean> {
  return loaded("An error occurred while retrieving KALO auth app details:", async () => {
    const { kalo } = app.connection.backend;
    const { id = "", serviceId } = app.details;
    app.show(app.details);
    app.services = [];
    app.services = await kalo.listAppServices(id);
    await list(app, "users", kalo.listUsers(serviceId, id), (users) =>
      users.map((user) => new KaloUserEntry(app, user)),
    );
  });
}

function updateKaloContentSet(set: KaloContentSetEntry): Promise<boolean> {
  return loaded("An error occurred while retrieving KALO content files:", async () => {
    const { kalo } = set.connection.backend;
    await list(set, "files", kalo.listContentFiles(set.details.id), (files) =>
      files.map((file) => new KaloContentFileEntry(set, file)),
    );
    set.state.initialized = true;
  });
}

async function updateKaloSchema(schema: KaloSchemaEntry): Promise<boolean> {
  let hasMoved = false;
  const isLoaded = await loaded("An error occurred while retrieving KALO DB objects:", async () => {
    const { kalo } = schema.connection.backend;
    const { id, serviceId } = schema.details;
    const details = await kalo.getSchema(id, serviceId);
    const place = details.hostCtx.slice(Math.max(details.hostCtx.indexOf("/"), 0));
    // The service's caption can name its host, too.
    hasMoved = place !== schema.parent.details.urlContextRoot;
    if (hasMoved) return;
    schema.show(details);
    await list(schema, "dbObjects", kalo.listDbObjects(id), (objects) =>
      objects.map((object) => new KaloDbObjectEntry(schema, object)),
    );
    schema.state.initialized = true;
  });
  // Another service has it now.
  return hasMoved ? updateKaloRoot(schema.parent.parent) : isLoaded;
}

function updateKaloRouter(router: KaloRouterEntry): Promise<boolean> {
  return loaded("An error occurred while retrieving KALO router services.", async () => {
    const { kalo } = router.connection.backend;
    const services = await kalo.getRouterServices(router.details.id);
    const control = new RouterInterface(localRouterPort);
    const isDebugged = (root: string) =>
      control.getDebug(root).then(
        (state) => Boolean((state as { enabled?: boolean }).enabled),
        () => false,
      );
    router.services = await Promise.all(
      services.map(async (details) => {
        const status = routerServiceStatus(
          details,
          await isDebugged(details.serviceUrlContextRoot),
        );
        return new KaloRouterServiceEntry(router, details, status);
      }),
    );
    router.state.initialized = true;
  });
}
