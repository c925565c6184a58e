import { element, icon } from "./draw";
import type { Stage } from "./stage";

export interface DrawnBox {
  id: number;
  kind: "error" | "warning";
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** It fills a window of its own. */
  alone: boolean;
}

/** Questions over the whole page; the page behind them neither gets keys nor clicks. */
export class Dialogs {
  constructor(private readonly stage: Stage) {}

  /** Opens a dialog around its content. The function it returns closes it. */
  open(name: string, content: Node[], onCancel: () => void): () => void {
    const { root } = this.stage;
    const dialog = element("dialog", { className: name }, ...content);
    // The page's own dialogs may stand open: one on top of them is the only one that can be used.
    dialog.addEventListener("cancel", (event) => {
      event.preventDefault();
      onCancel();
    });
    dialog.addEventListener("keydown", (event) => {
      if (event.key === "Escape" && !event.isComposing) {
        event.preventDefault();
        onCancel();
      }
      // Nothing of the browser's own: no printing, no search, no other page.
      const typing = /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Insert)$/i;
      if ((event.ctrlKey || event.metaKey) && !typing.test(event.key)) event.preventDefault();
    });
    const before = (root.activeElement ?? document.activeElement) as HTMLElement | null;
    root.append(dialog);
    dialog.ariaLabelledByElements = [...dialog.querySelectorAll("h1")];
    // Of a question, the focus alone would tell no more than a button.
    dialog.ariaDescribedByElements = [...dialog.querySelectorAll(".text > p")];
    dialog.showModal();
    return () => {
      // The host may end what the user has closed: the focus is somewhere else by then.
      if (!dialog.isConnected) return;
      // Closed first, the browser would give back the focus without the selection, and an editor that
      // draws its own text would neither copy nor paste.
      dialog.remove();
      before?.focus({ preventScroll: true });
    };
  }

  openBox(box: DrawnBox, answer: (button: number) => void): void {
    const finish = (pressed: number): void => {
      close();
      answer(pressed);
    };
    // What leaves things as they are comes first, on the screen and for Enter, as in the page's questions.
    const buttons = box.buttons.map((text, index) =>
      button(text, () => finish(index), index === 0),
    );
    const row = element("footer", {}, ...buttons);
    const text = element(
      "div",
      { className: "text" },
      element("h1", {}, box.title),
      element("p", {}, box.message),
    );
    if (box.detail) text.append(element("p", { className: "detail" }, box.detail));
    const close = this.open(
      box.alone ? "box alone" : "box",
      [element("section", {}, icon(box.kind), text), row],
      () => finish(0),
    );
    // Also after a click on the text, which takes the keys from the buttons.
    row.parentElement?.addEventListener("keydown", ({ key }) => {
      const by = { ArrowLeft: -1, ArrowRight: 1 }[key];
      const at = [...row.children].indexOf(this.stage.root.activeElement as Element);
      if (by) (row.children[at + by] as HTMLElement | undefined)?.focus();
      else if (key === "Enter" && at < 0) finish(0);
    });
    buttons[0].focus();
  }
}

export function button(text: string, onClick: () => void, main = false): HTMLButtonElement {
  const made = element("button", { type: "button", className: main ? "main" : "" }, text);
  made.addEventListener("click", onClick);
  return made;
}
