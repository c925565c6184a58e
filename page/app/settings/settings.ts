import { Lifetime, registerSettingsSource } from "../../base";
import { requisitions, webSession } from "../../messaging";
import { type NestedValues, objectForKey, ProfileSection } from "../profile/profile-section";
import { resolveSettingCategory } from "./settings-registry";

/** How long after a save the next look for changed values follows. */
const autoSaveDelay = 3000;

/** The user's settings by dot path. They live in the profile that the backend keeps. */
// biome-ignore lint/complexity/noStaticOnlyClass: one store for the whole page, named like its file.
export class Settings {
  private static readonly section = new ProfileSection("options", () => ({
    theming: { themes: [], currentTheme: "Auto" },
  }));
  private static readonly lifetime = new Lifetime();
  private static saveTimer?: ReturnType<typeof setTimeout>;

  /** The stored value, or the caller's default; the registry's default is for the settings page. */
  static get<T>(path: string, defaultValue: T): T;
  static get<T>(path: string): T | undefined;
  static get(path: string, defaultValue?: unknown): unknown {
    Settings.validatePath(path);
    return Settings.section.get(path) ?? defaultValue;
  }

  static set(path: string, value: unknown): void {
    Settings.validatePath(path);
    Settings.section.set(path, value);
    const change = { key: path, value };
    void requisitions.execute("settingsChanged", change);
    requisitions.executeRemote("settingsChanged", change);
  }

  /**
   * Stores what has changed, or the whole profile when `force` asks. Resolves once the backend has
   * answered to every save up to now.
   */
  static async saveSettings(force = false): Promise<void> {
    const isDue = Settings.section.isDirty || force;
    const saving = Settings.section.save(force);
    if (isDue) Settings.restartAutoSaveTimeout();
    // Asking a backend that is gone every few seconds would tell the user again and again.
    if (!(await saving)) clearTimeout(Settings.saveTimer);
  }

  static validatePath(path: string): void {
    const [key, category] = resolveSettingCategory(path);
    if (!category.values.some((value) => value.key === key)) {
      throw new Error(`The settings path ${path} addresses an unregistered setting.`);
    }
  }

  static objectForKey(path: string, create: boolean): { target: NestedValues; key: string } {
    return objectForKey(Settings.section.values, path, create);
  }

  static restartAutoSaveTimeout(): void {
    clearTimeout(Settings.saveTimer);
    Settings.saveTimer = setTimeout(() => void Settings.saveSettings(), autoSaveDelay);
  }

  /** Takes part in the life of the page: loads with the profile and saves before the end. */
  static connect(): void {
    registerSettingsSource(Settings);
    Settings.lifetime.own(
      requisitions.registerAll({
        profileLoaded: Settings.mergeProfileValues,
        userLoggedOut: Settings.userLoggedOut,
        applicationWillFinish: Settings.applicationWillFinish,
      }),
    );
  }

  private static readonly mergeProfileValues = async (): Promise<boolean> => {
    Settings.section.load(webSession.profile.options);
    return requisitions.execute("settingsChanged");
  };

  private static readonly userLoggedOut = async (): Promise<boolean> => {
    Settings.section.clear();
    return requisitions.execute("settingsChanged");
  };

  private static readonly applicationWillFinish = async (): Promise<boolean> => {
    Settings.lifetime.end();
    clearTimeout(Settings.saveTimer);
    Settings.section.saveAtOnce();
    return true;
  };
}
