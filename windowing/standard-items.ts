import type { Browser, Session } from "./browser";
import type { Role } from "./menu-model";
import type { ShellWindow } from "./shell";

interface Owner {
  state(): ReturnType<ShellWindow["state"]>;
  setState(state: ReturnType<ShellWindow["state"]>): void;
  close(): void;
  quit(): void;
}

/** Does what the ready-made items of the menus say, to one window. */
export class StandardItems {
  /** The page of the developer tools. */
  private devTools?: string;

  constructor(
    private readonly browser: Browser,
    private readonly session: Session,
    private readonly owner: Owner,
  ) {}

  choose(role: Role): void {
    const { owner } = this;
    switch (role) {
      case "minimize":
        owner.setState("minimized");
        break;
      case "fullScreen":
        owner.setState(owner.state() === "fullscreen" ? "normal" : "fullscreen");
        break;
      case "close":
        owner.close();
        break;
      case "quit":
        owner.quit();
        break;
      case "devTools":
        this.toggleDevTools().catch(() => {});
        break;
      default:
        this.pressEditKey(role);
    }
  }

  private async toggleDevTools(): Promise<void> {
    const { browser, devTools } = this;
    this.devTools = undefined;
    // The user may have closed them already.
    const closed =
      devTools !== undefined &&
      (await browser.call("Target.closeTarget", { targetId: devTools }).catch(() => false));
    if (closed) return;
    const { targetId } = await browser.call("Target.openDevTools", {
      targetId: this.session.target,
    });
    this.devTools = targetId;
  }

  /**
   * Edits as if the user had pressed the keys for it: an editor that has its own undo or paste gets
   * the keys first, and a plain text field follows the command.
   */
  private pressEditKey(role: EditRole): void {
    const { key, code, keyCode, shift = false } = editKeys[role];
    const command = process.platform === "darwin" ? 4 : 2;
    const modifiers = role === "delete" ? 0 : command + (shift ? 8 : 0);
    const press = { key, code, modifiers, windowsVirtualKeyCode: keyCode };
    this.session
      .call("Input.dispatchKeyEvent", { type: "rawKeyDown", ...press, commands: [role] })
      .catch(() => {});
    this.session.call("Input.dispatchKeyEvent", { type: "keyUp", ...press }).catch(() => {});
  }
}

type EditRole = Extract<Role, "undo" | "redo" | "cut" | "copy" | "paste" | "delete" | "selectAll">;

const editKeys: Record<EditRole, { key: string; code: string; keyCode: number; shift?: boolean }> =
  {
    undo: { key: "z", code: "KeyZ", keyCode: 90 },
    redo: { key: "Z", code: "KeyZ", keyCode: 90, shift: true },
    cut: { key: "x", code: "KeyX", keyCode: 88 },
    copy: { key: "c", code: "KeyC", keyCode: 67 },
    paste: { key: "v", code: "KeyV", keyCode: 86 },
    delete: { key: "Delete", code: "Delete", keyCode: 46 },
    selectAll: { key: "a", code: "KeyA", keyCode: 65 },
  };
