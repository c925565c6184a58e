import { Lifetime } from "../../base";
import { requisitions, webSession } from "../../messaging";
import { type NestedValues, objectForKey } from "../settings/value-paths";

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
  private static values: NestedValues = {};
  private static dirty = false;
  private static readonly lifetime = new Lifetime();
  /** The last save, which may still wait for the backend. */
  private static saving = Promise.resolve();

  static get<T>(path: string, defaultValue: T): T {
    const { target, key } = objectForKey(ProfileState.values, path, false);
    return (target[key] as T | undefined | null) ?? defaultValue;
  }

  static set(path: string, value: unknown): void {
    const { target, key } = objectForKey(ProfileState.values, path, true);
    target[key] = value;
    ProfileState.dirty = true;
    void requisitions.execute("settingsChanged", { key: path, value });
  }

  /** Resolves once the backend has answered to every save up to now. */
  static saveState(force = false): Promise<void> {
    if (ProfileState.dirty || force) {
      ProfileState.dirty = false;
      webSession.profile.state = ProfileState.values;
      const saved = webSession.saveProfile().then((stored) => {
        // What could not be stored goes with the next save.
        if (!stored) ProfileState.dirty = true;
      });
      ProfileState.saving = Promise.all([ProfileState.saving, saved]).then(() => {});
    }
    return ProfileState.saving;
  }

  /** Forgets everything, in the backend too. */
  static async reset(): Promise<void> {
    ProfileState.values = {};
    await ProfileState.saveState(true);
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
    ProfileState.values = { ...webSession.profile.state };
    ProfileState.dirty = false;
    return true;
  };

  private static readonly userLoggedOut = async (): Promise<boolean> => {
    ProfileState.values = {};
    ProfileState.dirty = false;
    return true;
  };

  private static readonly applicationWillFinish = async (): Promise<boolean> => {
    ProfileState.lifetime.end();
    await ProfileState.saveState();
    return true;
  };
}
