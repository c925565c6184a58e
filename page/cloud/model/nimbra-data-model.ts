import type { CloudModel } from "../../app";
import { DataModel, type DataModelChange } from "../../app/entries/data-model";
import { errorText, ui } from "../../base";
import {
  ShellInterfaceShellSession,
  type VeskBastion,
  type VeskCompartment,
  type VeskConfigProfile,
} from "../../messaging";
import { cloudErrorText } from "../../messaging/service-error";
import {
  NimbraCompartmentEntry,
  NimbraConfigProfileEntry,
  type NimbraDbSystemEntry,
  type NimbraTreeEntry,
} from "./entries";
import { type ResourceList, resourceLists } from "./resource-lists";

type Changes = DataModelChange<NimbraTreeEntry>[];

const add = (entry: NimbraTreeEntry) => ({ action: "add", entry }) as const;

const refusal = "NotAuthorizedOrNotFound";

/**
 * The user's cloud as far as somebody has looked into it. Entries that can be opened stay the same
 * when their records are read anew, so that what is open stays open.
 */
export class NimbraDataModel extends DataModel<NimbraTreeEntry> implements CloudModel {
  profiles: NimbraConfigProfileEntry[] = [];
  /** Why there are no profiles, after a failure. */
  failure?: string;
  private isInitialized = false;
  /** All compartments of a profile, which come in one list. */
  private readonly compartmentCache = new Map<string, VeskCompartment[]>();
  private readonly quor = new ShellInterfaceShellSession().quor;
  /** What the user knows to be refused. It is read again with each mark that moves. */
  private readonly refused = new Set<string>();
  /** Grows with each log-out: answers from before are for somebody else. */
  private period = 0;

  /** Loads the profiles, once. After a failure it can be asked again. */
  async initialize(): Promise<void> {
    if (this.isInitialized) return;
    this.isInitialized = true;
    try {
      await this.updateProfiles();
    } catch (error) {
      this.isInitialized = false;
      throw error;
    }
  }

  clear(): void {
    this.period++;
    this.isInitialized = false;
    this.failure = undefined;
    this.profiles.length = 0;
    this.compartmentCache.clear();
    this.notifySubscribers([{ action: "clear" }]);
  }

  async updateProfiles(): Promise<void> {
    const { period } = this;
    this.refused.clear();
    try {
      const records = await this.quor.getVeskConfigProfiles();
      if (period !== this.period || !records) return;
      this.failure = undefined;
      this.profiles = records.map((record) => {
        const known = this.profiles.find(
          ({ profileData }) => profileData.profile === record.profile,
        );
        if (!known) return new NimbraConfigProfileEntry(this, record);
        known.profileData = record;
        return known;
      });
    } catch (error) {
      if (period === this.period) this.failure = errorText(error);
      throw error;
    } finally {
      if (period === this.period) this.notifySubscribers([{ action: "update" }]);
    }
  }

  /** Reads a profile anew, with its top compartments: the tenancy's root and the current one. */
  async updateProfile(entry: NimbraConfigProfileEntry): Promise<boolean> {
    const { period } = this;
    const { state } = entry;
    const { profile } = entry.profileData;
    state.initialized = true;
    try {
      const changes: Changes = [];
      const records = (await this.quor.getVeskConfigProfiles()) ?? [];
      const record = records.find((each) => each.profile === profile);
      if (record) {
        entry.profileData = record;
        changes.push({ action: "update", entry });
      }
      const all = await this.quor.getVeskCompartments(profile);
      if (period !== this.period) return true;
      if (!all) throw new Error("The request was cancelled.");
      this.compartmentCache.set(profile, all);
      const { tenancy } = entry.profileData;
      const top = all.filter(({ id, isCurrent }) => isCurrent || id === tenancy);
      entry.compartments = this.compartmentsOf(entry, top, changes);
      state.failure = undefined;
      this.notifySubscribers(changes);
    } catch (error) {
      if (period !== this.period) return true;
      entry.compartments = [];
      state.failure = cloudErrorText(error);
      void ui.showErrorMessage(
        `Failed to list the compartments of this profile:\n${state.failure}`,
      );
    }
    return true;
  }

  /** Answers whether everything in the compartment could be listed. */
  async updateCompartment(entry: NimbraCompartmentEntry): Promise<boolean> {
    entry.state.initialized = true;
    const all = this.compartmentCache.get(entry.profileData.profile);
    if (!all) return false;
    entry.state.failure = undefined;
    const { id } = entry.compartmentDetails;
    const changes: Changes = [];
    const within = all.filter(({ compartmentId }) => compartmentId === id);
    entry.compartments = this.compartmentsOf(entry, within, changes);
    this.notifySubscribers(changes);
    const names = Object.keys(resourceLists) as ResourceList[];
    const results = await Promise.all(names.map((name) => this.updateList(name, entry)));
    return results.every(Boolean);
  }

  async updateBastions(dbSystemId: string): Promise<void> {
    const withAllBelow = (entry: NimbraCompartmentEntry): NimbraCompartmentEntry[] => [
      entry,
      ...entry.compartments.flatMap(withAllBelow),
    ];
    const all = this.profiles.flatMap(({ compartments }) => compartments.flatMap(withAllBelow));
    const holders = all.filter(({ dbSystems }) =>
      dbSystems.some(({ details }) => details.id === dbSystemId),
    );
    await Promise.all(holders.map((entry) => this.updateList("bastions", entry)));
  }

  private compartmentsOf(
    parent: NimbraConfigProfileEntry | NimbraCompartmentEntry,
    records: readonly VeskCompartment[],
    changes: Changes,
  ): NimbraCompartmentEntry[] {
    return records.map((record) => {
      const known = parent.compartments.find((each) => each.compartmentDetails.id === record.id);
      const entry = known ?? new NimbraCompartmentEntry(this, parent, record);
      entry.compartmentDetails = record;
      changes.push(known ? { action: "update", entry } : add(entry));
      return entry;
    });
  }

  private async updateList(name: ResourceList, entry: NimbraCompartmentEntry): Promise<boolean> {
    const { period } = this;
    const { read, what } = resourceLists[name];
    const place = `${entry.id} ${name}`;
    const put = (list: NimbraTreeEntry[]) => {
      // A list that is read twice at a time must not show everything twice.
      Object.assign(entry, { [name]: list });
      this.notifySubscribers([{ action: "clear", entry }, ...list.map(add)]);
    };
    try {
      const list = await read(this.quor, entry, this);
      if (period !== this.period) return false;
      if (!list) throw new Error("The request was cancelled.");
      if (name === "dbSystems") keepOpen(entry.dbSystems, list as NimbraDbSystemEntry[]);
      put(list);
      this.refused.delete(place);
      return true;
    } catch (error) {
      if (period !== this.period) return false;
      const text = errorText(error);
      if (text.includes(refusal)) {
        if (!this.refused.has(place)) tellRefusal(name, what);
        this.refused.add(place);
      } else {
        // The next opening asks again.
        entry.state.failure = `The ${what} could not be listed: ${cloudErrorText(error)}`;
      }
      put([]);
      return false;
    }
  }

  setDefaultProfile({ profile }: VeskConfigProfile): Promise<boolean> {
    return succeeds("setting default config profile", async () => {
      await this.quor.setDefaultConfigProfile(profile);
      void ui.showInformationMessage(`Default config profile set to ${profile}.`);
    });
  }

  setDefaultCompartment({ profile }: VeskConfigProfile, { id, name }: VeskCompartment) {
    return succeeds("setting a default compartment", async () => {
      await this.quor.setCurrentCompartment({ compartmentId: id, ...choosing(profile) });
      void ui.showInformationMessage(`${name} in ${profile} is now the current compartment.`);
    });
  }

  setDefaultBastion({ profile }: VeskConfigProfile, { id, name }: VeskBastion): Promise<boolean> {
    void ui.showInformationMessage(`Setting current bastion to ${name} ...`);
    return succeeds("setting a current bastion", async () => {
      await this.quor.setCurrentBastion({ bastionId: id, ...choosing(profile) });
      void ui.showInformationMessage(`Current bastion set to ${name}.`);
    });
  }
}

function tellRefusal(name: ResourceList, what: string): void {
  const message = `Not authorized to list the ${what} in this compartment.`;
  void (name === "dbSystems" ? ui.showWarningMessage(message) : ui.showErrorMessage(message));
}

/** The choice is made already, so the cloud's tool has nothing to ask. */
const choosing = (configProfile: string) => ({
  configProfile,
  interactive: false,
  raiseExceptions: true,
});

async function succeeds(what: string, work: () => Promise<void>): Promise<boolean> {
  try {
    await work();
    return true;
  } catch (error) {
    void ui.showErrorMessage(`Error while ${what}: ${errorText(error)}`);
    return false;
  }
}

function keepOpen(former: readonly NimbraDbSystemEntry[], list: readonly NimbraDbSystemEntry[]) {
  for (const { id, state } of list) {
    const { expanded = false, expandedOnce = false } =
      former.find((each) => each.id === id)?.state ?? {};
    if (!state.isLeaf) Object.assign(state, { expanded, expandedOnce });
  }
}
