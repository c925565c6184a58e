/**
 * The door to the user's settings for code below the settings store. The store registers itself
 * when the page starts; until then every caller gets its own default.
 */
export interface SettingsSource {
  get<T>(path: string, defaultValue: T): T;
}

let source: SettingsSource | undefined;

export function registerSettingsSource(settings: SettingsSource): void {
  source = settings;
}

/** The stored value of a setting, or the default when the user has not changed it. */
export function readSetting<T>(path: string, defaultValue: T): T {
  return source ? source.get(path, defaultValue) : defaultValue;
}
