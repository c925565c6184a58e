import { CdmEntityType, createTreeEntryState } from "../../../app";
import { errorText, ui, uuid } from "../../../base";
import { type CdmEntry, type ConnectionEntry, type LoadProgress, removeFrom } from "./cdm-entry";

/** The schema that makes a server one with REST services. */
export const restMetadataSchema = "ostra_rest_service_metadata";

/** The node above the REST services of a connection. Its model's `loaders` fill it. */
export class KaloRootEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.KaloRoot;
  readonly state = createTreeEntryState(false, true);
  readonly caption = "Ostra REST Service";
  services: CdmEntry[] = [];
  routerGroup?: CdmEntry;
  authAppGroup?: CdmEntry;
  showPrivateItems?: boolean;

  constructor(
    readonly parent: ConnectionEntry,
    readonly requiredRouterVersion: string,
    public serviceEnabled: boolean,
    readonly showUpdateAvailable: boolean,
  ) {}

  get connection(): ConnectionEntry {
    return this.parent;
  }

  getChildren(): CdmEntry[] {
    const { authAppGroup, routerGroup, services } = this;
    return [...services, routerGroup, authAppGroup].filter((entry) => entry !== undefined);
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.services, child);
  }

  refresh(progress?: LoadProgress): Promise<boolean> {
    return this.connection.accessManager.updateEntry(this, progress);
  }
}

/**
 * Decides whether the connection's REST services can be shown. Answers "updating" while the server
 * changes their metadata, and nothing when they cannot be used.
 */
export async function findRestService(
  connection: ConnectionEntry,
): Promise<KaloRootEntry | "updating" | undefined> {
  try {
    const status = await connection.backend.kalo.status();
    if (status.serviceBeingUpgraded) {
      void ui.showInformationMessage(beingUpdated);
      return "updating";
    }
    let canUpdate = false;
    if (status.majorUpgradeRequired) {
      if (!(await recreateMetadata(connection, status))) return undefined;
    } else {
      canUpdate =
        Boolean(status.serviceUpgradeable) &&
        !status.serviceUpgradeIgnored &&
        !connection.details.isCloudInstance;
    }
    const { requiredRouterVersion = "", serviceEnabled } = status;
    return new KaloRootEntry(connection, requiredRouterVersion, Boolean(serviceEnabled), canUpdate);
  } catch (error) {
    void ui.showErrorMessage(
      `Failed to check and upgrade the Ostra REST Service Schema. Error: ${errorText(error)}`,
    );
    return undefined;
  }
}

const beingUpdated =
  "The Ostra REST Service is currently being updated. Please refresh the list of DB Connections " +
  "after the update has been completed for check the error log at " +
  "~/.ostrash-gui/plugin_data/kalo_plugin/kalo_metadata_schema_update_log.txt";

const dataLoss = "WARNING: All existing KALO data will be lost.";

/** Asks twice before it deletes anything. True when the metadata are new. */
async function recreateMetadata(
  { backend }: ConnectionEntry,
  status: { availableMetadataVersion?: string; currentMetadataVersion?: string },
): Promise<boolean> {
  const recreate = "Drop and Recreate";
  const question =
    "This Ostra Shell version requires a new major version of the KALO metadata schema. The latest " +
    `available version is ${status.availableMetadataVersion}. The currently deployed schema ` +
    `version is ${status.currentMetadataVersion}. You need to downgrade the Ostra Shell version or ` +
    "drop and recreate the KALO metadata schema. Do you want to drop and recreate the KALO " +
    `metadata schema? ${dataLoss}`;
  if ((await ui.confirm(question, recreate, "Disable KALO features")) !== recreate) return false;
  const doubleCheck = `Are you really sure you want to drop and recreate the KALO metadata schema? ${dataLoss}`;
  if ((await ui.confirm(doubleCheck, "Yes", "No")) !== "Yes") return false;

  const item = ui.createStatusBarItem();
  item.text = "$(loading~spin) Updating the Ostra REST Service Metadata Schema ...";
  try {
    await backend.kalo.configure(true, true);
  } finally {
    item.dispose();
  }
  void ui.showInformationMessage("The Ostra REST Service Metadata Schema has been updated.");
  return true;
}
