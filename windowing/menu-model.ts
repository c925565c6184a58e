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

/** A menu as a page draws it, with what each of its items does. That stays with the host. */
export class Menu {
  readonly drawn: DrawnItem[];
  private readonly items = new Map<string, MenuItem>();

  constructor(items: MenuItem[] = []) {
    this.drawn = this.draw(items, "");
  }

  /** What was chosen in a page, unless it cannot be chosen by now. */
  find(id: string): MenuItem | undefined {
    const item = this.items.get(id);
    return item?.enabled === false ? undefined : item;
  }

  private draw(items: MenuItem[], above: string): DrawnItem[] {
    return items.map((item) => {
      const standard = item.role && standardItems[item.role];
      const { type = "normal", accelerator, enabled = true, checked = false, submenu } = item;
      const label = item.label ?? standard?.label ?? "";
      // The menu may change while a choice is on its way: what the user has read there must hold.
      const id = item.id ?? `${above}/${label}`;
      this.items.set(id, item);
      return {
        id,
        type,
        label,
        accelerator: accelerator ?? standard?.accelerator,
        enabled,
        checked,
        native: standard?.native,
        submenu: submenu && this.draw(submenu, id),
      };
    });
  }
}
