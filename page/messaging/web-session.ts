import { Turns } from "../../protocol/turns";
import { errorText, RunMode, ui } from "../base";
import { GuiCommand } from "./command-names";
import { Cookies } from "./cookies";
import { CredentialCache, type Credentials } from "./credential-cache";
import { MessageScheduler, profileSections } from "./message-scheduler";
import { requisitions } from "./requisition-hub";

/** The user's stored profile. */
export interface ShellProfile {
  id: number;
  userId: number;
  name: string;
  description: string;
  /** The settings. */
  options: Record<string, unknown>;
  /** What the pages remember. */
  state: Record<string, unknown>;
}

const emptyProfile = (): ShellProfile => ({
  id: -1,
  userId: -1,
  name: "",
  description: "",
  options: {},
  state: {},
});

const emptySession = () => ({
  sessionId: "",
  userName: "",
  profileId: -1,
  userId: -1,
  moduleSessionId: new Map<string, string>(),
});

/** What the page knows of its session with the backend: who, which profile, which module sessions. */
export class WebSession {
  runMode = RunMode.Normal;

  private data = emptySession();
  private activeProfile = emptyProfile();
  private readonly changes = new Turns();
  private readonly cookies = new Cookies();
  private readonly credentials = new CredentialCache();
  private otherWindows?: BroadcastChannel;

  /** Makes a new session; the page's own is `webSession`. */
  static get instance(): WebSession {
    return new WebSession();
  }

  constructor() {
    if (typeof sessionStorage === "undefined") return;
    this.credentials.createKey().catch((error) => console.error(error));
    // A window that ends has no time to ask what others have stored.
    this.otherWindows = new BroadcastChannel("storedProfile");
    this.otherWindows.onmessage = ({ data }: MessageEvent<ShellProfile>) => {
      if (data.id === this.activeProfile.id) this.takeOver(data);
    };
  }

  get sessionId(): string {
    return this.data.sessionId;
  }

  set sessionId(id: string | undefined) {
    this.cookies.clear();
    this.data.sessionId = id ?? "";
    if (id) this.cookies.set("SessionId", id, "; SameSite=None; Secure");
  }

  get userId(): number {
    return this.data.userId;
  }

  set userId(id: number) {
    this.data.userId = id;
  }

  get userName(): string {
    return this.data.userName;
  }

  set userName(name: string) {
    this.data.userName = name;
  }

  get profile(): ShellProfile {
    return this.activeProfile;
  }

  /** Makes the profile active and stores it in the backend. */
  set profile(profile: ShellProfile) {
    this.loadProfile(profile);
    void this.saveProfile();
  }

  get currentProfileId(): number {
    return this.activeProfile.id;
  }

  /** Forgets everything but the run mode. */
  clearSessionData(): void {
    this.data = emptySession();
    this.activeProfile = emptyProfile();
  }

  moduleSessionId(key: string): string | undefined {
    return this.data.moduleSessionId.get(key);
  }

  setModuleSessionId(key: string, id?: string): void {
    if (id) this.data.moduleSessionId.set(key, id);
    else this.data.moduleSessionId.delete(key);
  }

  loadProfile(profile: ShellProfile): void {
    this.activeProfile = profile;
    this.data.profileId = profile.id;
    this.data.userId = profile.userId;
    void requisitions.execute("profileLoaded");
  }

  /**
   * Stores the profile. A change is made to the profile as it is stored by then: another window may
   * have changed it, too. Without one, the request is on its way when this returns. Tells the user how it
   * went; false when the profile could not be stored.
   */
  async saveProfile(change?: (profile: ShellProfile) => void): Promise<boolean> {
    try {
      if (change) await this.changes.take(() => this.changeProfile(change));
      else await this.sendProfile(this.activeProfile);
      void ui.showInformationMessage("Profile updated successfully.");
      return true;
    } catch (error) {
      void ui.showErrorMessage(`Profile Update Error: ${errorText(error)}`);
      return false;
    }
  }

  private async changeProfile(change: (profile: ShellProfile) => void): Promise<void> {
    const { activeProfile } = this;
    const stored = await this.requestProfile(activeProfile.id);
    change(stored);
    await this.sendProfile(stored);
    if (activeProfile === this.activeProfile) this.takeOver(stored);
  }

  private takeOver({ options, state }: ShellProfile): void {
    Object.assign(this.activeProfile, { options, state });
  }

  private async requestProfile(profileId: number): Promise<ShellProfile> {
    const outcome = await MessageScheduler.get.sendRequest({
      requestType: GuiCommand.GuiUsersGetProfile,
      parameters: { args: { profileId } },
      caseConversionIgnores: profileSections,
    });
    return (outcome as { result: ShellProfile }).result;
  }

  private async sendProfile(profile: ShellProfile): Promise<void> {
    await MessageScheduler.get.sendRequest({
      requestType: GuiCommand.GuiUsersUpdateProfile,
      parameters: { args: { profile } },
      caseConversionIgnores: profileSections,
    });
    this.otherWindows?.postMessage(profile);
  }

  encryptCredentials(credentials: Credentials): Promise<void> {
    return this.credentials.encrypt(credentials);
  }

  decryptCredentials(): Promise<Credentials | undefined> {
    return this.credentials.decrypt();
  }

  clearCredentials(): void {
    this.credentials.clear();
    this.sessionId = undefined;
  }

  get authKey(): Promise<CryptoKey | undefined> {
    return this.credentials.key;
  }
}

/** The page's one web session. */
export const webSession = WebSession.instance;

MessageScheduler.get.onDidClose(() => webSession.clearSessionData());
