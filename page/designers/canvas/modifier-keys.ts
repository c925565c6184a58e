export enum ModifierKey {
  Shift = 1,
  Ctrl = 2,
  Alt = 3,
  Meta = 4,
}

export type ModifierKeys = ReadonlySet<ModifierKey>;

type KeyPress = Pick<MouseEvent, "altKey" | "ctrlKey" | "metaKey" | "shiftKey">;

export function getModifierKeys({ altKey, ctrlKey, metaKey, shiftKey }: KeyPress): ModifierKeys {
  const keys = new Set<ModifierKey>();
  if (shiftKey) keys.add(ModifierKey.Shift);
  if (ctrlKey) keys.add(ModifierKey.Ctrl);
  if (altKey) keys.add(ModifierKey.Alt);
  if (metaKey) keys.add(ModifierKey.Meta);
  return keys;
}

/** With one of these a press changes the selection instead of beginning a new one. */
export function togglesSelection(keys: ModifierKeys): boolean {
  return [ModifierKey.Ctrl, ModifierKey.Meta, ModifierKey.Shift].some((key) => keys.has(key));
}
