import type { DrawnItem } from "./page/menus";
import type { MenuItem } from "./shell";

export type Role = NonNullable<MenuItem["role"]>;

/** The ready-made items: what they are called, their keys, and whether the text field knows these. */
const standardItems: Record<Role, { label: string; accelerator?: string; native?: boolean }> = {
  undo: { label: "Undo", accelerator: "CmdOrCtrl+Z", native: true },
  redo: { label: "Redo", accelerator: "Shift+CmdOrCtrl+Z", native: true },
  cut: { label: "Cut", accelerator: "CmdOrCtrl+X", native: true },
  copy: { label: "Copy", accelerator: "CmdOrCtrl+C", native: true },
  paste: { label: "Paste", accelerator: "CmdOrCtrl+V", native: true },
  delete: { label: "Delete" },
  selectAll: { label: "Select All", accelerator: "CmdOrCtrl+A", native: true },
  minimize: { label: "Minimize", accelerator: "CmdOrCtrl+M" },
  close: { label: "Close", accelerator: "CmdOrCtrl+W" },
  fullScreen: { label: "Toggle Full Screen", accelerator: "F11" },
  devTools: { label: "Toggle Developer Tools", accelerator: "Shift+CmdOrCtrl+I" },
  quit: { label: "Quit", accelerator: "CmdOrCtrl+Q" },
};

/** The items as a page draws them. What happens on a choice stays with the host. */
export function drawnItems(items: MenuItem[]): DrawnItem[] {
  return items.map((item) => {
    const standard = item.role && standardItems[item.role];
    const { type = "normal", label, accelerator, enabled = true, checked = false, submenu } = item;
    return {
      type,
      label: label ?? standard?.label ?? "",
      accelerator: accelerator ?? standard?.accelerator,
      enabled,
      checked,
      native: standard?.native,
      submenu: submenu && drawnItems(submenu),
    };
  });
}

export function itemAt(items: MenuItem[], path: number[]): MenuItem | undefined {
  const [first, ...rest] = path;
  const item = items[first];
  return rest.length ? itemAt(item?.submenu ?? [], rest) : item;
}

/** More changes than happen while a choice is on its way. */
const mostEarlier = 100;

/**
 * The menu bar of all windows. The host sets it anew after each report of its page; only a change that
 * can be seen gets a new number and is drawn again.
 */
export class MenuBar {
  revision = 0;
  drawn: DrawnItem[] = [];
  private items: MenuItem[] = [];
  private text = "[]";
  /** By revision. The menu may change several times while a choice is on its way. */
  private readonly earlier = new Map<number, MenuItem[]>();

  /** True when the windows must draw it again. */
  set(items: MenuItem[]): boolean {
    const drawn = drawnItems(items);
    const text = JSON.stringify(drawn);
    if (text === this.text) {
      this.items = items;
      return false;
    }
    this.earlier.set(this.revision++, this.items);
    this.earlier.delete(this.revision - mostEarlier);
    this.items = items;
    this.drawn = drawn;
    this.text = text;
    return true;
  }

  /** What was chosen there in a window, unless it cannot be chosen by now. */
  find(revision: number, path: number[]): MenuItem | undefined {
    const items = revision === this.revision ? this.items : this.earlier.get(revision);
    const chosen = itemAt(items ?? [], path);
    const item = chosen?.id === undefined ? chosen : withId(this.items, chosen.id);
    return item?.enabled === false ? undefined : item;
  }
}

function withId(items: readonly MenuItem[], id: string): MenuItem | undefined {
  for (const item of items) {
    const found = item.id === id ? item : withId(item.submenu ?? [], id);
    if (found) return found;
  }
  return undefined;
}
