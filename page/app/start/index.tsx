import { createRoot } from "react-dom/client";
import { installControls, registerTokenColorSource } from "../../controls";
import { ProfileState } from "../profile/profile-state";
import { ApplicationDB } from "../results/application-db";
import { Settings } from "../settings/settings";
import { ThemeManager } from "../theme/theme-manager";
import { App } from "./app";
import { type PageModules, routeModule } from "./lazy-app-router";

/** Brings up the page of a window. The order counts: each step relies on those before it. */
export function startPage(root: HTMLElement, modules: PageModules): void {
  // Profiles bring values for these three.
  Settings.connect();
  const themes = ThemeManager.get;
  registerTokenColorSource((scope) => themes.getTokenForegroundColor(scope));
  ProfileState.connect();
  installControls();
  ApplicationDB.loaded.catch((error) => console.error(error));
  // The Back button shall not lead out of the application: who comes back is taken forward again.
  window.addEventListener("load", () => setTimeout(() => history.forward(), 100));
  // A page that the browser had put aside has given up its backend.
  window.addEventListener("pageshow", ({ persisted }) => persisted && location.reload());
  createRoot(root).render(<App Module={routeModule(modules)} />);
}
