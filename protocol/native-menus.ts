/**
 * The event by which a window hears what the user has chosen in the menu bar or by one of its keys. The
 * `detail` is the item's id. A page that does it by itself prevents the default, and the host hears nothing.
 */
export const menuChoice = "menuchoice";

/** A page's wish to open a native popup menu. Item ids are paths of positions: "root.2.0". */
export interface NativeMenuRequest {
  id: string;
  x?: number;
  y?: number;
  items: NativeMenuItem[];
  /** The item that shall lie under the point. */
  positioningItem?: number;
}

export type NativeMenuItem =
  | { id: string; type: "separator" }
  | { id: string; label: string; enabled: boolean; submenu: NativeMenuItem[] }
  | {
      id: string;
      type: "normal";
      label: string;
      enabled: boolean;
      checked: boolean;
      accelerator?: string;
    };

export type NativeMenuEvent =
  | { type: "select"; requestId: string; itemId: string }
  | { type: "close"; requestId: string; cancelled: boolean };
