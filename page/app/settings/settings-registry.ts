import { settingCategories, settingRows } from "./settings-table";

export type SettingValueType = "number" | "boolean" | "string" | "choice" | "list" | "object";

export interface SettingParameters {
  /** The lowest and the highest number. */
  range?: [minimum: number, maximum: number];
  choices?: [caption: string, value: string, description: string][];
}

export interface SettingValue {
  /** The last segment of the path. */
  key: string;
  /** The whole dot path. */
  id: string;
  title: string;
  description: string;
  valueType: SettingValueType;
  defaultValue: unknown;
  /** Listed only on request. */
  advanced: boolean;
  parameters: SettingParameters;
}

export interface SettingCategory {
  key: string;
  id: string;
  title: string;
  description: string;
  values: SettingValue[];
  children?: SettingCategory[];
}

/** Everything a user can set, as the settings page shows it. Other paths cannot be read or written. */
export const settingsRegistry: SettingCategory = {
  key: "<root>",
  id: "",
  title: "<root>",
  description: "<root>",
  values: [],
};

/** The last segment of a path, and the category that holds it. */
export function resolveSettingCategory(path: string): [key: string, category: SettingCategory] {
  const segments = path.split(".");
  const key = segments.pop();
  let category: SettingCategory | undefined = settingsRegistry;
  for (const segment of segments) {
    if (!segment) break;
    category = category?.children?.find((child) => child.key === segment);
  }
  if (!key || !category) throw new Error(`The setting category path "${path}" is invalid.`);
  return [key, category];
}

export function registerSettingCategory(path: string, title: string, description: string): void {
  const [key, parent] = resolveSettingCategory(path);
  parent.children ??= [];
  if (parent.children.some((child) => child.key === key)) {
    throw new Error(`Attempt to register an existing setting category (${path}).`);
  }
  parent.children.push({ key, id: path, title, description, values: [] });
}

export function registerSetting(
  path: string,
  title: string,
  description: string,
  valueType: SettingValueType,
  defaultValue: unknown,
  advanced: boolean,
  parameters: SettingParameters = {},
): void {
  const [key, category] = resolveSettingCategory(path);
  if (category.values.some((value) => value.key === key)) {
    throw new Error(`Attempt to register an existing setting value (${path}).`);
  }
  category.values.push({
    key,
    id: path,
    title,
    description,
    valueType,
    defaultValue,
    advanced,
    parameters,
  });
}

for (const category of settingCategories) registerSettingCategory(...category);
for (const {
  path,
  title,
  description,
  type,
  advanced = false,
  parameters,
  ...row
} of settingRows) {
  registerSetting(path, title, description, type, row.default, advanced, parameters);
}
