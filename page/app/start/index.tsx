import { createRoot } from "react-dom/client";
import { ApplicationDB } from "../results/application-db";
import { Settings } from "../settings/settings";
import { ProfileState } from "../state/profile-state";
import { ThemeManager } from "../theme/theme-manager";
import { App } from "./app";

/** Brings up the page of a window. The order counts: each step relies on those before it. */
export function startPage(root: HTMLElement): void {
  // Profiles bring values for these three.
  Settings.connect();
  void ThemeManager.get;
  ProfileState.connect();
  ApplicationDB.loaded.catch((error) => console.error(error));
  createRoot(root).render(<App />);
}
