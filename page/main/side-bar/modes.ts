import type { SideBarMode } from "../feature";

/** By the kind of workspace that is shown. */
export function sideBarMode(
  kind: "home" | "general" | "debugger" | "connection",
  isDesktop: boolean,
): SideBarMode {
  if (!isDesktop) return "classic";
  if (kind === "home") return "desktopHome";
  return kind === "connection" ? "desktopConnection" : "desktopGeneral";
}

/** How the user has left a section. */
export interface SideBarSectionState {
  expanded?: boolean;
  size?: number;
}

/** By mode and section, so that each mode has sizes of its own. */
export type SideBarState = Readonly<Record<string, SideBarSectionState>>;

export function sectionState(state: SideBarState, mode: SideBarMode, id: string) {
  return state[`${mode}.${id}`] ?? {};
}

export function withSectionStates(
  state: SideBarState,
  mode: SideBarMode,
  changes: Readonly<Record<string, SideBarSectionState>>,
): SideBarState {
  const changed = Object.entries(changes).map(([id, change]) => [
    `${mode}.${id}`,
    { ...sectionState(state, mode, id), ...change },
  ]);
  return { ...state, ...Object.fromEntries(changed) };
}
