import { Lifetime } from "../../base";
import { requisitions, webSession } from "../../messaging";
import { ProfileSection } from "./profile-section";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    profileStateChanged: undefined;
  }
}

/**
 * What pages remember of their use, by dot path: a greeting that was closed, a question not to be
 * asked again. Every reader brings its own default, and whoever writes also saves.
 */
// biome-ignore lint/complexity/noStaticOnlyClass: one store for the whole page, named like its file.
export class ProfileState {
  private static readonly section = new ProfileSection("state");
  private static readonly lifetime = new Lifetime();

  static get<T>(path: string, defaultValue: T): T {
    return (ProfileState.section.get(path) as T | undefined | null) ?? defaultValue;
  }

  static set(path: string, value: unknown): void {
    ProfileState.section.set(path, value);
    void requisitions.execute("settingsChanged", { key: path, value });
  }

  /** Resolves once the backend has answered to every save up to now. */
  static async saveState(force = false): Promise<void> {
    await ProfileState.section.save(force);
  }

  /** Forgets everything, in the backend too. */
  static async reset(): Promise<void> {
    ProfileState.section.reset();
    await ProfileState.saveState();
    await requisitions.execute("profileStateChanged");
  }

  /** Takes part in the life of the page: loads with the profile and saves before the end. */
  static connect(): void {
    ProfileState.lifetime.own(
      requisitions.registerAll({
        profileLoaded: ProfileState.profileLoaded,
        userLoggedOut: ProfileState.userLoggedOut,
        applicationWillFinish: ProfileState.applicationWillFinish,
      }),
    );
  }

  private static readonly profileLoaded = async (): Promise<boolean> => {
    ProfileState.section.clear();
    ProfileState.section.values = structuredClone(webSession.profile.state);
    return true;
  };

  private static readonly userLoggedOut = async (): Promise<boolean> => {
    ProfileState.section.clear();
    return true;
  };

  private static readonly applicationWillFinish = async (): Promise<boolean> => {
    ProfileState.lifetime.end();
    ProfileState.section.saveAtOnce();
    return true;
  };
}
