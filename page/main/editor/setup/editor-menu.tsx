import { StandaloneServices } from "monaco-editor/editor/standalone/browser/standaloneServices";
import { createRoot, type Root } from "react-dom/client";
import { CommandMenu, type MenuEntry } from "../../../app/commands/command-menu";

/** Has the menus of the editor component shown as all others are. It listens to the first call only. */
export function shareMenus(): void {
  let root: Root | undefined;
  let count = 0;
  const showContextMenu = (request: MenuRequest) => {
    root ??= createRoot(document.body.appendChild(document.createElement("div")));
    const anchor = request.getAnchor();
    const open = (menu: CommandMenu<MenuRequest> | null) => {
      if (anchor instanceof Element) menu?.open(request, anchor.getBoundingClientRect());
      else if ("posx" in anchor) menu?.open(request, new DOMRect(anchor.posx, anchor.posy, 2, 2));
      else menu?.open(request, new DOMRect(anchor.x, anchor.y), true);
    };
    root.render(<CommandMenu key={++count} ref={open} entriesOf={entriesOf} />);
    // The component would only close it together with the editor.
    request.onHide?.(false);
  };
  const never = () => ({ dispose() {} });
  const contextMenuService = {
    showContextMenu,
    onDidShowContextMenu: never,
    onDidHideContextMenu: never,
  };
  StandaloneServices.initialize({ contextMenuService });
}

/** An entry as the component has it. */
interface Action {
  id: string;
  label: string;
  enabled: boolean;
  checked?: boolean;
  /** Those of a menu below. */
  actions?: readonly Action[];
  run(): unknown;
}

interface MenuRequest {
  getActions(): readonly Action[];
  /** A button, the pointer or, for a key, the caret. */
  getAnchor(): Element | { posx: number; posy: number } | { x: number; y: number };
  getKeyBinding?(action: Action): { getLabel(): string | null } | undefined;
  onHide?(cancelled: boolean): void;
}

function entriesOf(
  request: MenuRequest,
  actions = request.getActions(),
): readonly MenuEntry<MenuRequest>[] {
  return actions.map((action) => {
    const { checked, enabled, id, label } = action;
    if (id === separator) return "-";
    if (action.actions) return { title: label, entries: entriesOf(request, action.actions) };
    return {
      id,
      title: label,
      accelerator: request.getKeyBinding?.(action)?.getLabel() ?? browserKeys[id],
      isEnabled: () => enabled,
      isChecked: checked ? () => true : undefined,
      run: () => action.run(),
    };
  });
}

const separator = "vs.actions.separator";

/** The component leaves these keys to the browser, and so tells none. */
const browserKeys: Partial<Record<string, string>> = {
  "editor.action.clipboardCutAction": "CmdOrCtrl+X",
  "editor.action.clipboardCopyAction": "CmdOrCtrl+C",
  "editor.action.clipboardPasteAction": "CmdOrCtrl+V",
};
