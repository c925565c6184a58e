import {
  type End,
  errorText,
  minimumShellVersion,
  RunMode,
  type ShellReply,
  sleep,
  ui,
} from "../../base";
import {
  MessageScheduler,
  requisitions,
  ShellInterface,
  type ShellProfile,
  webSession,
} from "../../messaging";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    userLoggedOut: undefined;
  }
}

/** The user whom the backend signs in by itself where it serves one person alone. */
export const desktopLocalUserName = "LocalAdministrator";

/** Why the page cannot go on, and what the user can do about it. */
export interface StartProblem {
  message: string;
  retry(): void;
}

interface SessionStartEvents {
  onProfileLoaded(): void;
  onLoggedOut(): void;
  /** The backend wants a name and a password. */
  onLoginNeeded(): void;
  /** Without a problem the start is under way again. */
  onProblem(problem?: StartProblem): void;
}

interface Announcement extends ShellReply {
  sessionUuid: string;
  localUserMode: boolean;
  activeProfile?: ShellProfile | null;
}

/** Leads from the backend's announcement of a session to the user's loaded profile. */
export class SessionStart {
  /** The profile loaded last. */
  defaultProfile?: ShellProfile;
  /** The session whose user is being brought in. */
  private startingSession?: string;
  /** The backend has ended under a user, who is to come back to the open page. */
  private isReturning = false;

  readonly dispose: End;

  constructor(private readonly events: SessionStartEvents) {
    this.dispose = requisitions.registerAll({
      webSessionStarted: this.webSessionStarted,
      userAuthenticated: this.completeAuthenticatedProfile,
      userLoggedOut: this.userLoggedOut,
      socketStateChanged: this.connectionChanged,
    });
  }

  /** The backend announces its session once the page is connected. */
  connect = async (): Promise<void> => {
    this.events.onProblem();
    try {
      await MessageScheduler.get.connect();
    } catch (error) {
      this.events.onProblem({
        message: `The backend cannot be reached: ${errorText(error)}`,
        retry: this.connect,
      });
    }
  };

  webSessionStarted = async (reply: ShellReply): Promise<boolean> => {
    const { activeProfile, localUserMode, requestState, sessionUuid } = reply as Announcement;
    // The host can hand an announcement over twice: as it comes, and as the last one it knows.
    if (sessionUuid === this.startingSession) return true;
    this.startingSession = sessionUuid;
    webSession.sessionId = sessionUuid;
    webSession.runMode = localUserMode ? RunMode.LocalUser : RunMode.Normal;

    const isResumed = webSession.userName !== "" || requestState.msg === "Session recovered";
    if (isResumed && activeProfile) {
      this.loadAuthenticatedProfile(activeProfile);
    } else if (!localUserMode) {
      // The announcement comes again when another window has signed in.
      this.startingSession = undefined;
      if (this.isReturning) void this.signInAgain();
      else this.events.onLoginNeeded();
    } else if (isValid(activeProfile)) {
      return this.completeDesktopBootstrap(activeProfile);
    } else {
      void this.signInLocalUser();
    }
    return true;
  };

  /** The backend has signed the local user in already. */
  async completeDesktopBootstrap(profile: ShellProfile): Promise<boolean> {
    if (!(await this.validateShellVersion())) return false;
    webSession.userName = desktopLocalUserName;
    webSession.userId = profile.userId;
    this.loadAuthenticatedProfile(profile);
    return true;
  }

  completeAuthenticatedProfile = async (profile: ShellProfile): Promise<boolean> => {
    if (!(await this.validateShellVersion())) return false;
    this.loadAuthenticatedProfile(profile);
    return true;
  };

  loadAuthenticatedProfile(profile: ShellProfile): void {
    this.defaultProfile = profile;
    this.startingSession = undefined;
    this.isReturning = false;
    webSession.loadProfile(profile);
    this.events.onProfileLoaded();
  }

  /** Tells the user when the shell is too old for this page. */
  async validateShellVersion(): Promise<boolean> {
    let version: number[];
    try {
      const { major, minor, patch } = await ShellInterface.core.backendInformation;
      version = [major, minor, patch];
    } catch (error) {
      this.events.onProblem({
        message: `The version of the shell cannot be read: ${errorText(error)}`,
        retry: this.reconnect,
      });
      return false;
    }
    if (version.every(Number.isNaN)) version = [0, 0, 0];
    if (isSupportedVersion(version)) return true;

    void ui.showErrorMessage(
      `The connected shell has an unsupported version: ${version.join(".")}`,
    );
    this.events.onProblem({
      message: `Ostra Shell ${minimumShellVersion.join(".")} or newer is needed. Update the shell, then try again.`,
      retry: this.reconnect,
    });
    return false;
  }

  private signInLocalUser = async (): Promise<void> => {
    this.events.onProblem();
    try {
      // This loads the profile once already; the page shows its module only after the second time,
      // when the version has been checked.
      const profile = await ShellInterface.users.authenticate(desktopLocalUserName, "");
      await requisitions.execute("userAuthenticated", profile);
    } catch (error) {
      this.events.onProblem({
        message: `You could not be signed in: ${errorText(error)}`,
        retry: this.signInLocalUser,
      });
    }
  };

  /** Nobody is asked for what the window still knows. Without it, the next one may be somebody else. */
  private async signInAgain(): Promise<void> {
    const credentials = await webSession.decryptCredentials();
    try {
      if (credentials) {
        const { password, userName } = credentials;
        const profile = await ShellInterface.users.authenticate(userName, password);
        await requisitions.execute("userAuthenticated", profile);
        return;
      }
    } catch (error) {
      console.error(error);
    }
    // Another window may have been faster.
    if (!this.isReturning) return;
    webSession.clearCredentials();
    await requisitions.execute("userLoggedOut");
  }

  /** Starts over with a new backend. */
  private reconnect = (): void => {
    this.startingSession = undefined;
    MessageScheduler.get.disconnect();
    webSession.clearSessionData();
    void this.connect();
  };

  /** A backend that ends while the page is in use is started again. What was open in it has gone. */
  private connectionChanged = async (isOpen: boolean): Promise<boolean> => {
    if (isOpen) return true;
    if (!this.defaultProfile) {
      this.events.onProblem({
        message: "The backend has ended before it was ready.",
        retry: this.reconnect,
      });
      return true;
    }
    this.defaultProfile = undefined;
    this.isReturning = true;
    if (MessageScheduler.get.isResting) return true;
    void ui.showWarningMessage("The backend has ended unexpectedly and is started again.");
    // Whoever else hears of the end does so before there is a new backend.
    await sleep(0);
    const retry = "Try Again";
    for (let answer: string | undefined = retry; answer === retry; ) {
      try {
        await MessageScheduler.get.connect();
        return true;
      } catch (error) {
        const question = `The backend cannot be reached: ${errorText(error)}`;
        answer = await ui.confirm(question, retry, "Cancel");
      }
    }
    return true;
  };

  private userLoggedOut = async (): Promise<boolean> => {
    // A new backend knows nobody yet, or whom another window has signed in.
    if (!this.isReturning) ShellInterface.users.logout().catch((error) => console.error(error));
    this.defaultProfile = undefined;
    this.isReturning = false;
    webSession.clearSessionData();
    this.events.onLoggedOut();
    return true;
  };
}

function isValid(profile?: ShellProfile | null): profile is ShellProfile {
  return profile != null && profile.id >= 0 && profile.userId >= 0;
}

/** The first part that differs decides; the patch level takes no part. */
export function isSupportedVersion(version: readonly number[]): boolean {
  for (const [index, minimum] of minimumShellVersion.entries()) {
    if (version[index] < minimum) return false;
    if (version[index] > minimum) return true;
  }
  return true;
}
