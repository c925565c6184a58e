import { isDesktopHost, ui } from "../../base";

/** The desktop window has no status bar: there it is a message of its own. */
export function tellStatus(text: string, hasFailed = false): void {
  if (!isDesktopHost()) ui.setStatusBarMessage(text);
  else if (hasFailed) void ui.showErrorMessage(text);
  else void ui.showInformationMessage(text);
}
