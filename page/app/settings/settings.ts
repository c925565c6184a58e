import { Lifetime, registerSettingsSource } from "../../base";
import { requisitions, webSession } from "../../messaging";
import { resolveSettingCategory } from "./settings-registry";
import { type NestedValues, objectForKey } from "./value-paths";

const initialValues = (): NestedValues => ({ theming: { themes: [], currentTheme: "Auto" } });

/** How long after a save the next look for changed values follows. */
const autoSaveDelay = 3000;

/** The user's settings by dot path. They live in the profile that the backend keeps. */
// biome-ignore lint/complexity/noStaticOnlyClass: one store for the whole page, named like its file.
export class Settings {
  private static values = initialValues();
  private static dirty = false;
  private static readonly lifetime = new Lifetime();
  private static saveTimer?: ReturnType<typeof setTimeout>;
  /** The last save, which may still wait for the backend. */
  private static saving = Promise.resolve();

  /** The stored value, or the caller's default; the registry's default is for the settings page. */
  static get<T>(path: string, defaultValue: T): T;
  static get<T>(path: string): T | undefined;
  static get(path: string, defaultValue?: unknown): unknown {
    Settings.validatePath(path);
    const { target, key } = Settings.objectForKey(path, false);
    return target[key] ?? defaultValue;
  }

  static set(path: string, value: unknown): void {
    Settings.validatePath(path);
    const { target, key } = Settings.objectForKey(path, true);
    target[key] = value;
    Settings.dirty = true;
    const change = { key: path, value };
    void requisitions.execute("settingsChanged", change);
    requisitions.executeRemote("settingsChanged", change);
  }

  /**
   * Writes the values into the profile and stores it, when something changed or `force` asks.
   * Resolves once the backend has answered to every save up to now.
   */
  static saveSettings(force = false): Promise<void> {
    if (Settings.dirty || force) {
      Settings.dirty = false;
      webSession.profile.options = Settings.values;
      Settings.saving = Promise.all([Settings.saving, Settings.storeProfile()]).then(() => {});
    }
    return Settings.saving;
  }

  static validatePath(path: string): void {
    const [key, category] = resolveSettingCategory(path);
    if (!category.values.some((value) => value.key === key)) {
      throw new Error(`The settings path ${path} addresses an unregistered setting.`);
    }
  }

  static objectForKey(path: string, create: boolean): { target: NestedValues; key: string } {
    return objectForKey(Settings.values, path, create);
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

  private static async storeProfile(): Promise<void> {
    Settings.restartAutoSaveTimeout();
    if (await webSession.saveProfile()) return;
    // The user has been told. The next save takes the changes along; asking a backend that is gone
    // every few seconds would only tell it again and again.
    Settings.dirty = true;
    clearTimeout(Settings.saveTimer);
  }

  private static readonly mergeProfileValues = async (): Promise<boolean> => {
    Object.assign(Settings.values, webSession.profile.options);
    return requisitions.execute("settingsChanged");
  };

  private static readonly userLoggedOut = async (): Promise<boolean> => {
    Settings.values = initialValues();
    Settings.dirty = false;
    return requisitions.execute("settingsChanged");
  };

  private static readonly applicationWillFinish = async (): Promise<boolean> => {
    Settings.lifetime.end();
    const saved = Settings.saveSettings();
    clearTimeout(Settings.saveTimer);
    await saved;
    return true;
  };
}
