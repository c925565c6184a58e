import type { SettingCategory, SettingValue } from "./settings-registry";

interface SettingsFilter {
  showAdvanced: boolean;
  searchText: string;
}

/** The categories that still have something to show, and how many settings they hold in all. */
export function filterSettingsTree(
  tree: readonly SettingCategory[],
  filter: SettingsFilter,
): { count: number; categories: SettingCategory[] } {
  const { searchText, showAdvanced } = filter;
  const words = searchText.toLowerCase();
  const isShown = ({ advanced, description, title }: SettingValue) =>
    (showAdvanced || !advanced) &&
    [title, description].some((text) => text.toLowerCase().includes(words));

  let count = 0;
  const categories = tree.flatMap((category): SettingCategory[] => {
    const inner = filterSettingsTree(category.children ?? [], filter);
    const values = category.values.filter(isShown);
    count += inner.count + values.length;
    if (values.length === 0 && inner.categories.length === 0) return [];
    return [
      { ...category, values, children: inner.categories.length ? inner.categories : undefined },
    ];
  });
  return { count, categories };
}

/** A row of the settings page: the title of a category, or a setting. */
export type SettingsRow = { category: SettingCategory; value?: SettingValue };

/** The tree as one list: a category, its settings, then the categories in it. */
export function collectSettingsValues(tree: readonly SettingCategory[]): SettingsRow[] {
  return tree.flatMap((category) => [
    { category },
    ...category.values
      .filter(({ description }) => description !== "")
      .map((value) => ({ category, value })),
    ...collectSettingsValues(category.children ?? []),
  ]);
}
