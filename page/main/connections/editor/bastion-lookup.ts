import type { CloudModel } from "../../../app";
import { type ConnectionDetails, DBType, sleep, ui } from "../../../base";
import {
  requisitions,
  ShellInterfaceShellSession,
  type VeskConfigProfile,
} from "../../../messaging";
import { cloudErrorText } from "../../../messaging/service-error";
import type { BastionActions, BastionFields } from "./bastion-section";

declare module "../../../messaging/hub-events" {
  interface HubEvents {
    /** For the host: something is new in the cloud. */
    refreshNimbraTree: undefined;
  }
}

type NameField = "bastionName" | "ostraDbSystemName";

const loading = "Loading...";

/** Where a connection through a bastion leads, as the user has described it last. */
interface CloudPlace {
  profile: string;
  bastionId: string;
  dbSystemId: string;
}

/**
 * Asks the cloud for what the connection editor shows of a bastion. What comes late, after another
 * connection or another id, is dropped: it would be stored with the wrong one.
 */
export class BastionLookup implements BastionActions {
  private readonly quor = new ShellInterfaceShellSession().quor;
  private place: CloudPlace = { profile: "", bastionId: "", dbSystemId: "" };
  /** Grows with each connection that is shown. */
  private shown = 0;
  private readonly asked: Record<NameField | "profiles", number> = {
    bastionName: 0,
    ostraDbSystemName: 0,
    profiles: 0,
  };

  constructor(
    private readonly fields: () => BastionFields | null,
    private readonly cloud: () => CloudModel | undefined,
  ) {}

  /** Begins with another connection. Answers whether this is still the one on the screen. */
  begin({ dbType, options }: ConnectionDetails): () => boolean {
    this.shown++;
    const ostra = dbType === DBType.Ostra ? options : undefined;
    this.place = {
      profile: ostra?.["profile-name"]?.trim() ?? "",
      bastionId: ostra?.["bastion-id"] ?? "",
      dbSystemId: ostra?.["ostra-db-system-id"] ?? "",
    };
    return this.whileShown();
  }

  /** Answers from then on whether the connection that is on the screen now is still there. */
  whileShown(): () => boolean {
    const { shown } = this;
    return () => shown === this.shown;
  }

  /** The dialog has closed: nothing that is still to come belongs anywhere. */
  end(): void {
    this.shown++;
  }

  /** A bastion that leads to the DB system, if there is one already. */
  async findBastion(compartmentId = ""): Promise<string | undefined> {
    const { dbSystemId, profile } = this.place;
    const all = await this.quor.getVeskBastions(profile, compartmentId, dbSystemId);
    if (!all) throw new Error("The request was cancelled.");
    const [first] = all;
    if (first) this.place.bastionId = first.id;
    return first?.id;
  }

  showNames(): void {
    void this.showBastionName(() => "<error loading bastion name data>");
    void this.showDbSystemName(() => "<error loading database Nimbra name data>");
  }

  /** Makes a bastion and shows it. Answers whether the connection can be stored with it. */
  async createBastion(isShown: () => boolean): Promise<boolean> {
    const { dbSystemId, profile } = this.place;
    const show = (id: string, name: string) => {
      if (!isShown()) return;
      this.asked.bastionName++;
      this.fields()?.updateInputValue(id, "bastionId");
      this.fields()?.updateInputValue(name, "bastionName");
    };
    this.fields()?.beginValueUpdating(loading, "bastionId");
    this.fields()?.beginValueUpdating(loading, "bastionName");
    void this.showDbSystemName(() => "<error loading database Nimbra name data>");
    const announce = () => {
      void this.cloud()?.updateBastions(dbSystemId);
      requisitions.executeRemote("refreshNimbraTree", undefined);
    };
    void sleep(8000).then(announce);
    try {
      const bastion = await this.quor.createBastion(profile, dbSystemId, true);
      if (!bastion) throw new Error("The request was cancelled.");
      if (isShown()) this.place.bastionId = bastion.id;
      show(bastion.id, bastion.name);
      return true;
    } catch (error) {
      void ui.showErrorMessage(`Create Bastion Error: "${cloudErrorText(error)}`);
      show("<failed to create default bastion>", "<error loading bastion name data>");
      return false;
    } finally {
      announce();
    }
  }

  async loadProfiles(failure: string): Promise<void> {
    const isLatest = this.ask("profiles");
    try {
      const profiles = await this.quor.getVeskConfigProfiles();
      if (profiles && isLatest()) this.fillProfileDropdown(profiles);
    } catch (error) {
      if (isLatest()) void ui.showErrorMessage(`${failure}: ${cloudErrorText(error)}`);
    }
  }

  private fillProfileDropdown(profiles: readonly VeskConfigProfile[]): void {
    const names = profiles.map(({ profile }) => profile);
    const { place } = this;
    place.profile ||= profiles.find(({ isCurrent }) => isCurrent)?.profile ?? "";
    const { profile } = place;
    // A stored profile may be gone by now.
    const choices = profile && !names.includes(profile) ? [profile, ...names] : names;
    this.fields()?.updateDropdownValue([" ", ...choices], profile, "profileName");
  }

  // What the user has changed.

  changeProfile = (name: string): void => {
    const profile = name.trim();
    if (profile === this.place.profile) return;
    this.place.profile = profile;
    void this.showBastionName(cloudErrorText);
    void this.showDbSystemName(this.reportDbSystem);
  };

  changeBastion = (id: string): void => {
    if (id === this.place.bastionId) return;
    this.place.bastionId = id;
    void this.showBastionName(cloudErrorText);
  };

  changeDbSystem = (id: string): void => {
    if (id === this.place.dbSystemId) return;
    this.place.dbSystemId = id;
    void this.showDbSystemName(this.reportDbSystem);
  };

  private reportDbSystem = (error: unknown): string => {
    void ui.showErrorMessage(`Get QUOR Database Error: ${cloudErrorText(error)}`);
    return "<error loading vesk database info>";
  };

  // Names.

  private showBastionName(failureText: (error: unknown) => string): Promise<void> {
    const { bastionId, profile } = this.place;
    return this.showName("bastionName", bastionId, failureText, async () => {
      return (await this.quor.getVeskBastion(profile, bastionId))?.name;
    });
  }

  private showDbSystemName(failureText: (error: unknown) => string): Promise<void> {
    const { dbSystemId, profile } = this.place;
    return this.showName("ostraDbSystemName", dbSystemId, failureText, async () => {
      return (await this.quor.getVeskOstraDbSystem(profile, dbSystemId))?.displayName;
    });
  }

  private async showName(
    field: NameField,
    id: string,
    failureText: (error: unknown) => string,
    read: () => Promise<string | undefined>,
  ): Promise<void> {
    const isLatest = this.ask(field);
    let name: string | undefined;
    if (id) {
      this.fields()?.beginValueUpdating(loading, field);
      try {
        name = await read();
      } catch (error) {
        if (isLatest()) name = failureText(error);
      }
    }
    if (isLatest()) this.fields()?.updateInputValue(name ?? "", field);
  }

  /** Of two answers for one field only that to the later question counts. */
  private ask(what: NameField | "profiles"): () => boolean {
    const { shown } = this;
    const number = ++this.asked[what];
    return () => shown === this.shown && number === this.asked[what];
  }
}
