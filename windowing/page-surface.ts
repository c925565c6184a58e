import { FileChooser } from "./file-chooser";
import { Menu } from "./menu-model";
import type { FileDialogAnswer } from "./page/file-dialog";
import type { PopupRequest } from "./page/menus";
import type { Surface, SurfaceMessage } from "./page/surface";
import type { FileDialog, MenuItem, MessageBox } from "./shell";

/**
 * The menus and dialogs of one window. They are drawn inside its page; when the page is loaded anew,
 * everything that was open is drawn again, since the question behind it still stands.
 */
export class PageSurface {
  private connected = false;
  private lastId = 0;
  private title?: { text: string; lock: boolean };
  private popupMenu?: { id: number; menu: Menu; closed?: () => void };
  private readonly dialogs = new Map<number, OpenDialog>();

  constructor(
    /** What the menu bar shows by now, if there is one. */
    private readonly menuBar: (() => Menu) | undefined,
    /** Runs an expression in the shell's world of the page. */
    private readonly run: (expression: string) => void,
    private readonly choose: (item: MenuItem) => void,
  ) {}

  connect(): void {
    this.connected = true;
    if (this.menuBar) this.call("showBar");
    this.drawMenuBar();
    if (this.title) this.call("setTitle", this.title.text, this.title.lock);
    for (const dialog of this.dialogs.values()) dialog.draw();
  }

  /** The document is gone, and with it what was drawn there. */
  disconnect(): void {
    this.connected = false;
    this.endPopup();
  }

  /** The window is closed: every open question counts as cancelled. */
  end(): void {
    this.disconnect();
    for (const dialog of [...this.dialogs.values()]) dialog.cancel();
  }

  drawMenuBar(): void {
    if (this.menuBar) this.call("setMenu", this.menuBar().drawn);
  }

  setTitle(text: string, lock: boolean): void {
    this.title = { text, lock };
    this.call("setTitle", text, lock);
  }

  popup(
    items: MenuItem[],
    at: Pick<PopupRequest, "x" | "y" | "item">,
    closed?: () => void,
  ): { close(): void } {
    this.endPopup();
    const id = ++this.lastId;
    const menu = new Menu(items);
    this.popupMenu = { id, menu, closed };
    this.call("openPopup", { ...at, id, items: menu.drawn });
    // Without a page there is nowhere to draw it.
    if (!this.connected) queueMicrotask(() => this.endPopup(id));
    return { close: () => this.call("closePopup", id) };
  }

  /** A box that stands alone fills its window. */
  ask(box: MessageBox, alone = false): Promise<number> {
    const { buttons = ["OK"] } = box;
    return this.open<number>((id, finish) => ({
      draw: () => this.call("openBox", { ...box, buttons, id, alone }),
      cancel: () => finish(0),
      receive: (message) => message.type === "boxAnswered" && finish(message.button),
    }));
  }

  chooseFiles(dialog: FileDialog, saving: boolean): Promise<string[]> {
    return this.open<string[]>((id, finish) => {
      const chooser = new FileChooser(dialog, saving, finish);
      let latest: unknown;
      /** A folder can take its time. Who has gone on to another one is not taken back. */
      const tell = async (reading: Promise<FileDialogAnswer>) => {
        latest = reading;
        const answer = await reading;
        if (reading === latest || answer.done) this.call("answerFileDialog", id, answer);
      };
      return {
        draw: async () => {
          this.call("openFileDialog", await chooser.drawn(id));
          await tell(chooser.start());
        },
        cancel: () => finish([]),
        receive: async (message) => {
          if (message.type === "fileDialog") await tell(chooser.answer(message.request));
        },
      };
    });
  }

  receive(message: SurfaceMessage): void {
    switch (message.type) {
      case "chosen": {
        const item = this.menuOf(message.popup)?.find(message.item);
        if (item) this.choose(item);
        break;
      }
      case "popupClosed":
        this.endPopup(message.popup);
        break;
      case "editMenu": {
        const { x, y, editable } = message;
        const change: MenuItem[] = [
          { role: "undo" },
          { role: "redo" },
          { type: "separator" },
          { role: "cut" },
          { role: "copy" },
          { role: "paste" },
          { type: "separator" },
          { role: "selectAll" },
        ];
        this.popup(editable ? change : [{ role: "copy" }], { x, y });
        break;
      }
      case "boxAnswered":
      case "fileDialog":
        this.dialogs.get(message.dialog)?.receive(message);
        break;
    }
  }

  /** Where something was chosen: in the menu bar, or in a popup that is still the last one. */
  private menuOf(popup: number | undefined): Menu | undefined {
    if (popup === undefined) return this.menuBar?.();
    return popup === this.popupMenu?.id ? this.popupMenu.menu : undefined;
  }

  private open<Result>(
    make: (id: number, finish: (result: Result) => void) => OpenDialog,
  ): Promise<Result> {
    return new Promise((resolve) => {
      const id = ++this.lastId;
      const dialog = make(id, (result) => {
        this.dialogs.delete(id);
        resolve(result);
      });
      this.dialogs.set(id, dialog);
      if (this.connected) dialog.draw();
    });
  }

  private endPopup(id = this.popupMenu?.id): void {
    if (!this.popupMenu || this.popupMenu.id !== id) return;
    const { closed } = this.popupMenu;
    this.popupMenu = undefined;
    closed?.();
  }

  private call<Name extends keyof Surface>(name: Name, ...values: Parameters<Surface[Name]>): void {
    if (!this.connected) return;
    this.run(`shellSurface.${name}(${values.map((value) => JSON.stringify(value)).join(", ")})`);
  }
}

interface OpenDialog {
  draw(): void;
  cancel(): void;
  receive(message: SurfaceMessage): void;
}
