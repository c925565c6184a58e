import { followTyping } from "./dialogs/typing";
import { Dropdown } from "./dropdown";
import { followLostFocus } from "./lost-focus";
import { pasteOnlyIntoTexts } from "./middle-button";
import { Menu } from "./popups/menu";
import { Portal } from "./popups/portal";
import { followPress } from "./pressed";

let isInstalled = false;

/**
 * Lets the controls hear what happens anywhere on the page: a press outside of a menu, Escape for
 * whatever floats on top. Every page calls it once, before it draws.
 */
export function installControls(): void {
  if (isInstalled) return;

  isInstalled = true;
  // Escape is for what floats on top, before a menu sees it.
  document.body.addEventListener("keydown", Portal.handleKeyDown);
  Menu.initialize();
  Dropdown.initialize();
  followLostFocus();
  followTyping();
  followPress();
  pasteOnlyIntoTexts();
}
