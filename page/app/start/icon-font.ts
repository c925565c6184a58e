// The font itself. The editor is not loaded for it.
import "monaco-editor/features/codicon/register";
import { getIconsStyleSheet } from "monaco-editor/platform/theme/browser/iconsStyleSheet";

/** Gives the page the code editor's icons. Returns what takes them away again. */
export function installCodiconStyles(): () => void {
  const style = document.createElement("style");
  style.id = "codicon-styles";
  const icons = getIconsStyleSheet(undefined);
  const write = () => {
    style.textContent = icons.getCSS();
  };
  // The editor adds icons when it comes.
  icons.onDidChange(write);
  write();
  document.head.append(style);
  return () => {
    icons.dispose();
    style.remove();
  };
}
