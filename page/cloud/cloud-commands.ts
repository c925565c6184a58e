import type { MenuEntry } from "../app/commands/command-menu";
import type { TreeCommand } from "../app/commands/commands";
import { requisitions } from "../messaging";
import {
  NimbraBastionEntry,
  NimbraCompartmentEntry,
  NimbraComputeInstanceEntry,
  NimbraConfigProfileEntry,
  NimbraDbSystemEntry,
  type NimbraTreeEntry,
  NimbraVantorClusterEntry,
} from "./model/entries";

type Entry = NimbraTreeEntry;
type Menu = readonly MenuEntry<Entry>[];

const command = (
  id: string,
  title: string,
  run: TreeCommand<Entry>["run"],
): TreeCommand<Entry> => ({
  id: `vyr.vesk.${id}`,
  title,
  failure: `Error while running command: vyr.vesk.${id}.`,
  run,
});

/** What this client cannot do yet. It shows that the cloud can. */
const missing = (id: string, title: string): TreeCommand<Entry> => ({
  ...command(id, title, async () => undefined),
  isEnabled: () => false,
});

/** Shows what the cloud has told of an entry, as a document. */
const information = (id: string, title: string, record: object, name: string) =>
  command(id, title, async () => {
    const text = JSON.stringify(record, undefined, 4);
    await requisitions.execute("showText", {
      caption: `${name} Info.json`,
      language: "json",
      text,
    });
    return undefined;
  });

/** The marks of other entries change as well, wherever in the profile they are. */
function profileOf(entry: Entry): Entry {
  return entry.parent ? profileOf(entry.parent) : entry;
}

const choice = (id: string, title: string, choose: () => Promise<boolean>) =>
  command(id, title, async (entry) => ((await choose()) ? [profileOf(entry)] : undefined));

/** The context menu of an entry of the cloud tree; empty when it has none. */
export function cloudMenu(entry: Entry, reloadProfiles: () => Promise<void>): Menu {
  if (entry instanceof NimbraConfigProfileEntry) {
    const { profileData } = entry;
    return [
      information(
        "getProfileInfo",
        "View Config Profile Information",
        profileData,
        profileData.profile,
      ),
      "-",
      command("setDefaultProfile", "Set as New Default Config Profile", async () => {
        if (await entry.makeDefault()) await reloadProfiles();
        return undefined;
      }),
    ];
  }
  if (entry instanceof NimbraCompartmentEntry) {
    const { compartmentDetails: details } = entry;
    return [
      information("getCompartmentInfo", "View Compartment Information", details, details.name),
      "-",
      choice("setCurrentCompartment", "Set as Current Compartment", entry.makeCurrent),
    ];
  }
  if (entry instanceof NimbraDbSystemEntry) return dbSystemMenu(entry);
  if (entry instanceof NimbraComputeInstanceEntry) {
    const { caption, instance } = entry;
    return [
      information("getComputeInstance", "View Compute Instance Information", instance, caption),
      "-",
      missing("openBastionSshSession", "Open SSH Bastion Session"),
      "-",
      missing("deleteComputeInstance", "Delete Compute Instance"),
    ];
  }
  if (entry instanceof NimbraVantorClusterEntry) {
    return [
      missing("startVtxCluster", "Start the Vantor Cluster"),
      missing("stopVtxCluster", "Stop the Vantor Cluster"),
      missing("restartVtxCluster", "Restart the Vantor Cluster"),
      "-",
      missing("rescaleVtxCluster", "Rescale the Vantor Cluster"),
      "-",
      missing("deleteVtxCluster", "Delete the Vantor Cluster"),
    ];
  }
  if (entry instanceof NimbraBastionEntry) {
    const { summary } = entry;
    return [
      information("getBastion", "Get Bastion Information", summary, summary.name),
      "-",
      choice("setCurrentBastion", "Set as Current Bastion", entry.makeCurrent),
      "-",
      missing("deleteBastion", "Delete Bastion"),
      missing("refreshOnBastionActiveState", "Refresh When Bastion Reaches Active State"),
    ];
  }
  return [];
}

function dbSystemMenu({ details, parent }: NimbraDbSystemEntry): Menu {
  return [
    information("getDbSystemInfo", "View DB System Information", details, details.displayName),
    "-",
    command(
      "createConnectionViaBastionService",
      "Create Connection with Bastion Service",
      async () => {
        const { profile: profileName } = parent.profileData;
        const { adminUsername: user = "admin" } = details;
        const request = { veskData: details, profileName, user };
        if (await requisitions.execute("showPage")) {
          await requisitions.execute("addNewConnection", request);
        }
        return undefined;
      },
    ),
    "-",
    missing("startDbSystem", "Start the DB System"),
    missing("restartDbSystem", "Restart the DB System"),
    missing("stopDbSystem", "Stop the DB System"),
    "-",
    missing("deleteDbSystem", "Delete the DB System"),
    "-",
    missing("createRouterEndpoint", "Create Ostra Router Endpoint on new Compute Instance"),
  ];
}
