import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import type { Editor } from "tabulator-tables";
import { errorText } from "../../../base";
import type { CellComponent } from "../../../controls";
import { pastedText } from "./cell-texts";

/** What the control in a cell is given. */
export interface ControlView {
  cell: CellComponent;
  text: string;
  /** Keeps what is typed or chosen. The edit goes on unless that is final. */
  change(text: string, isFinal?: boolean): void;
}

export interface EndedEdit {
  cell: CellComponent;
  /** The value before the edit. */
  previous: unknown;
  /** Missing when the edit was cancelled or left all as it was. */
  accepted?: { value: unknown };
  /** False when a press elsewhere has ended it. */
  hasKeys: boolean;
}

/** What can be typed into the cells. */
export interface EditedCells {
  /** For a cell that is opened. Nothing for a text. */
  renderControl(view: ControlView): ReactNode;
  /** What the value is as a text. */
  textOf(cell: CellComponent): string;
  /** Fails when the text cannot be meant so. */
  read(text: string, cell: CellComponent): unknown;
  /** Whether the value says nothing new. Confirmed, it is meant as it stands. */
  isSame(value: unknown, cell: CellComponent, isConfirmed: boolean): boolean;
  hasField(cell: CellComponent): boolean;
  /** Asked for a text that begins there. If the cell does not take it, the user is told why. */
  canType(cell: CellComponent): boolean;
}

/** The grid with the cells. */
export interface EditOwner {
  /** Brings a cell into view and gives it the focus. */
  goTo(cell: CellComponent): void;
  /** Leads a row down, where what was typed cannot be typed over. */
  goBelow(cell: CellComponent): void;
  onStart(): void;
  onEnd(edit: EndedEdit): void;
}

interface Edit {
  cell: CellComponent;
  host: HTMLElement;
  root: Root;
  previous: unknown;
  firstText: string;
  text: string;
  isTouched: boolean;
  /** As a text in the cell itself, and not in a control. */
  isWritten: boolean;
  /** The user has gone into the text or the control, which has all keys then. */
  isEntered: boolean;
  /** Why the text was not taken. */
  problem?: string;
  over: PromiseWithResolvers<void>;
  store(value: unknown): void;
  restore(): void;
}

/**
 * All that is typed begins a text in place of the value, the same for all kinds, which the arrow keys take like
 * Enter and Tab. A cell that is opened shows the control for its kind, for those who begin with the keys of this
 * or with the pointer. Each edit ends once, whatever ends it.
 */
export class CellEditor {
  private edit?: Edit;
  /** With what a text begins that is about to be written. */
  private written?: Pick<Edit, "firstText" | "text">;

  constructor(
    private readonly cells: EditedCells,
    private readonly owner: EditOwner,
  ) {}

  /** The `editor` of a column. */
  readonly open: Editor = (cell, onRendered, store, restore) => {
    // Far beside the view it is not drawn, and scrolling there later would draw it anew without the focus.
    this.owner.goTo(cell);
    this.takeTexts(cell);
    const ownText = this.cells.textOf(cell);
    const { firstText, text } = this.written ?? { firstText: ownText, text: ownText };
    const isWritten = this.written !== undefined;
    const isTouched = text !== firstText;
    const host = document.createElement("div");
    host.className = "cellEditorHost";
    const previous = cell.getValue();
    const edit: Edit = {
      cell,
      host,
      root: createRoot(host),
      previous,
      firstText,
      text,
      isTouched,
      isWritten,
      isEntered: false,
      over: Promise.withResolvers(),
      store,
      restore: () => restore(previous),
    };
    this.edit = edit;
    this.draw();
    const field = writtenIn(host);
    if (field) Object.assign(edit, { isWritten: true, isEntered: !isWritten });
    else host.contentEditable = "false";
    onRendered(() => {
      if (field) {
        cell.getElement().ariaLabel = cell.getColumn().getDefinition().title;
        field.textContent = text.replace(/\n$/, "\n\n");
        getSelection()?.selectAllChildren(field);
        if (isTouched) getSelection()?.collapseToEnd();
      } else {
        this.focus();
        host.querySelector("input")?.select();
        const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true });
        host.querySelector("[role=combobox]")?.dispatchEvent(enter);
      }
      fitIntoView(host);
    });
    // Before the grid removes the cell: it fails when a field changes the row while it leaves.
    cell.getTable().element.addEventListener("scroll", this.handleScroll, { capture: true });
    this.owner.onStart();
    return host;
  };

  /**
   * For a cell that has the focus. It is a field for texts from then on: the browser asks input methods only where
   * texts can be typed, and the focus must not move while they compose.
   */
  takeTexts(cell: CellComponent): void {
    const element = cell.getElement();
    if (element.contentEditable === "plaintext-only") return;
    element.contentEditable = "plaintext-only";
    element.spellcheck = false;
    // By keys the focus comes without a caret, and then input methods are not asked either.
    getSelection()?.collapse(element);

    const listening = new AbortController();
    const { signal } = listening;
    const stop = () => {
      element.removeAttribute("contenteditable");
      listening.abort();
    };
    const compose = () => {
      if (!this.edit) this.write(cell, "");
      // The text would stand in a cell that cannot be changed.
      if (!this.edit) stop();
    };
    // The next keys go on behind what is there. A field for dates would take a whole one part by part.
    const goOn = ({ key }: KeyboardEvent) => {
      if (key !== "F2") return;
      if (!this.edit) this.writeOn(cell);
      enterText();
      getSelection()?.modify("move", "forward", "documentboundary");
    };
    const enterText = () => {
      if (this.edit) this.edit.isEntered = true;
    };
    const leave = ({ relatedTarget }: FocusEvent) => {
      // A control moves the focus inside, and another window takes it for a while.
      const isInside = element.contains(relatedTarget as Element | null);
      if (!isInside && document.hasFocus() && this.end(true)) stop();
    };
    element.addEventListener("beforeinput", (event) => this.handleText(event, cell), { signal });
    element.addEventListener("compositionstart", compose, { signal });
    element.addEventListener("paste", (event) => this.handlePaste(event, cell), { signal });
    element.addEventListener("input", this.handleInput, { signal });
    element.addEventListener("pointerdown", enterText, { signal });
    element.addEventListener("keydown", goOn, { signal });
    element.addEventListener("keydown", this.handleFirstKey, { capture: true, signal });
    // Behind React's own listener, so that the control has its say first.
    element.addEventListener("keydown", this.handleKeys, { signal });
    element.addEventListener("focusout", leave, { signal });
  }

  /** The `cellEditCancelled` of a column: the grid ended the edit by itself. */
  readonly handleCancelled = (): void => void this.end(false);

  /**
   * Everything that ends an edit comes here; who comes second finds none. False when the text cannot
   * be taken: the editor stays and says why.
   */
  end(isAccepted: boolean, isConfirmed = false): boolean {
    const { edit } = this;
    if (!edit) return true;
    const { cell, firstText, host, isTouched, previous, text } = edit;
    // A date of which only some parts are typed is no text yet: its field tells of no change.
    const { badInput, rangeUnderflow } = host.querySelector("input")?.validity ?? {};
    // An empty text in place of nothing has to be confirmed.
    const isMeant = badInput || (isTouched && (isConfirmed || text + firstText !== ""));
    let accepted: { value: unknown } | undefined;
    try {
      if (isAccepted && isMeant) {
        if (badInput || rangeUnderflow)
          throw new Error("Parts of the date or time are missing or wrong.");
        const value = this.cells.read(text, cell);
        if (!this.cells.isSame(value, cell, isConfirmed)) accepted = { value };
      }
    } catch (error) {
      edit.problem = errorText(error);
      this.draw();
      this.focus();
      // It hangs below the cell, which can be in the last row, as in each new one.
      for (const element of [host.querySelector(".cellProblem"), host])
        element?.scrollIntoView({ block: "nearest", inline: "nearest" });
      return false;
    }

    this.edit = undefined;
    const hasKeys = cell.getElement().contains(document.activeElement);
    cell.getTable().element.removeEventListener("scroll", this.handleScroll, { capture: true });
    // Storing an equal value would end the edit without any word from the grid.
    if (accepted && accepted.value !== previous) edit.store(accepted.value);
    else edit.restore();
    // The control may be in the middle of an event of its own.
    setTimeout(() => edit.root.unmount());
    this.owner.onEnd({ cell, previous, accepted, hasKeys });
    edit.over.resolve();
    // The focus went with the control. At once: the next key may be waiting already.
    if (hasKeys) cell.getElement().focus({ preventScroll: true });
    return true;
  }

  get isOpen(): boolean {
    return this.edit !== undefined;
  }

  /** Whether a text was refused that stands in another cell than what is pressed. */
  isRefusedBeside(pressed: Node): boolean {
    const { cell, problem } = this.edit ?? {};
    return problem !== undefined && !cell!.getElement().contains(pressed);
  }

  /** Resolves when nothing is being typed. */
  async rest(): Promise<void> {
    while (this.edit) await this.edit.over.promise;
  }

  /** Begins a text in place of the value, unless that cannot be changed. */
  write(cell: CellComponent, text: string, firstText = ""): void {
    // Asked again, a cell that is open could have left the edit mode that it was opened in.
    if (!this.edit && !this.cells.canType(cell)) return;
    this.end(false);
    this.written = { firstText, text };
    cell.edit(true);
    this.written = undefined;
  }

  private draw(): void {
    const edit = this.edit!;
    const { cell, isWritten, problem, text } = edit;
    const change = (changed: string, isFinal?: boolean) => {
      if (this.edit === edit) this.change(changed, isFinal);
    };
    const control = !isWritten && this.cells.renderControl({ cell, text, change });
    const content = (
      <>
        {control || <div className="writtenText" />}
        {problem && (
          <div role="alert" className="cellProblem" contentEditable={false}>
            {problem} Escape leaves the cell as it was.
          </div>
        )}
      </>
    );
    flushSync(() => edit.root.render(content));
  }

  private focus(): void {
    const { cell, host } = this.edit!;
    const control = host.querySelector<HTMLElement>("input, [tabindex]");
    const element = control ?? cell.getElement();
    if (document.activeElement === element) return;
    element.focus();
    if (control) return;
    getSelection()?.selectAllChildren(writtenIn(host)!);
    getSelection()?.collapseToEnd();
  }

  private change(text: string, isFinal = false): void {
    Object.assign(this.edit!, { text, isTouched: true, problem: undefined });
    this.draw();
    if (isFinal) this.end(true, true);
  }

  private readonly handleInput = ({ target }: Event): void => {
    const { edit } = this;
    if (!edit) return;
    // Behind the last line the browser keeps one more.
    const written = writtenIn(edit.host)?.textContent.replace(/\n$/, "");
    // Number fields tell of numbers alone, and would turn 12a into 12.
    this.change(written ?? (target as HTMLInputElement).value);
  };

  private handleText(event: InputEvent, cell: CellComponent): void {
    const { data, inputType } = event;
    const { edit } = this;
    // What a cell shows is no text, and with no letter left the browser would delete the field itself.
    const isEmpty = edit?.isWritten && edit.text === "";
    if (!edit || (isEmpty && inputType.startsWith("delete"))) event.preventDefault();
    this.noteWriting();
    if (!edit && inputType === "insertText" && data) this.write(cell, data);
  }

  /** Who writes over all of a text begins anew. */
  private noteWriting(): void {
    const { edit } = this;
    if (edit?.isWritten && String(getSelection()) === edit.text) edit.isEntered = false;
  }

  /** In a text it is inserted; elsewhere it begins one, as a letter does. */
  private handlePaste(event: ClipboardEvent, cell: CellComponent): void {
    // The browser would insert the line break that spreadsheets add, and delete what is selected for a picture.
    event.preventDefault();
    const text = pastedText(event.clipboardData?.getData("text") ?? "");
    if (!text) return;
    const isInText = typeof (event.target as HTMLInputElement).selectionStart === "number";
    if (this.edit?.isWritten || isInText) {
      this.noteWriting();
      // Ctrl+Z takes it back. Inserted as a text, each line would become an element of its own.
      const markup = text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
      document.execCommand("insertHTML", false, markup);
      return;
    }
    this.write(cell, text);
  }

  private readonly handleScroll = ({ target }: Event): void => {
    // The headers scroll along, and inside the field its own text does.
    if (!this.edit || !(target as Node).contains(this.edit.host)) return;
    // The field can be larger than its cell, and scroll the rows to show what is typed at its end.
    const field = this.edit.host.firstElementChild!.getBoundingClientRect();
    const view = (target as Element).getBoundingClientRect();
    const isSeen =
      field.right > view.left &&
      field.left < view.right &&
      field.bottom > view.top &&
      field.top < view.bottom;
    // What cannot be taken comes back into view.
    if (!isSeen) this.end(true);
  };

  /** Before the control: a letter begins a text as if nothing had been opened. */
  private readonly handleFirstKey = (event: KeyboardEvent): void => {
    const { edit } = this;
    const { altKey, ctrlKey, key, keyCode, metaKey } = event;
    if (!edit || edit.isWritten || edit.isTouched || edit.isEntered || keyCode === 229) return;
    if (/^\S$/.test(key) && !altKey && !ctrlKey && !metaKey) {
      event.preventDefault();
      event.stopPropagation();
      this.write(edit.cell, key);
    } else edit.isEntered = /^(Arrow|Backspace|Delete|End|Home|Page)/.test(key);
  };

  private readonly handleKeys = (event: KeyboardEvent): void => {
    const { edit } = this;
    // Input methods have their own keys. Others end what was composed, as Tab behind an accent without a letter.
    if (!edit || event.keyCode === 229) return;
    const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
    // A notebook around the results would undo and select in itself.
    if (edit.isWritten && (ctrlKey || metaKey) && /^[ayz]$/i.test(key)) event.stopPropagation();
    edit.isEntered ||= /^(Home|End)$/.test(key);
    const isForText = edit.isWritten && !edit.isEntered && key.startsWith("Arrow");
    const isDown = isForText && key === "ArrowDown" && !ctrlKey && !metaKey;
    if (key === "Escape") this.end(false);
    // As in spreadsheets. The browser does it for Shift+Enter.
    else if (key === "Enter" && altKey) document.execCommand("insertLineBreak");
    else if ((key === "Enter" || isDown) && !shiftKey) {
      if (this.end(true, key === "Enter")) this.owner.goBelow(edit.cell);
    } else if (key !== "Tab" && !isForText) return;
    // Once the text is taken, the key leads on from the cell as from any other, and perhaps out of the grid.
    else if (this.end(true) && (isForText || !this.writeNext(edit.cell, shiftKey))) return;
    event.preventDefault();
    event.stopPropagation();
  };

  /** In the same row, or else in the one beside it. False when there is none. */
  private writeNext(cell: CellComponent, isBackwards: boolean): boolean {
    const row = cell.getRow();
    const cells = row.getCells();
    const index = cells.indexOf(cell);
    const neighbour = isBackwards ? row.getPrevRow() : row.getNextRow();
    const further = neighbour ? neighbour.getCells() : [];
    const next = isBackwards
      ? [...cells.slice(0, index).reverse(), ...further.reverse()]
      : [...cells.slice(index + 1), ...further];
    const found = next.find((other) => this.cells.hasField(other));
    if (!found) return false;
    this.writeOn(found);
    return true;
  }

  private writeOn(cell: CellComponent): void {
    const text = this.cells.textOf(cell);
    this.write(cell, text, text);
  }
}

const writtenIn = (host: HTMLElement) => host.querySelector<HTMLElement>(".writtenText");

/** A field beyond what is in view would scroll its own row away while a long text is typed. */
function fitIntoView(host: HTMLElement): void {
  host.scrollIntoView({ block: "nearest", inline: "nearest" });
  const area = host.closest(".tabulator-tableholder")!;
  const { left: start, top } = area.getBoundingClientRect();
  const { left, right } = host.getBoundingClientRect();
  const rooms = { left: right - start, right: start + area.clientWidth - left };
  const growsLeft = rooms.right < widestText && rooms.left > rooms.right;
  host.classList.toggle("growsLeft", growsLeft);
  const room = growsLeft ? rooms.left : rooms.right;
  host.style.setProperty("--widest-text", `${Math.min(widestText, room)}px`);
  host.style.setProperty("--highest-text", `${Math.min(highestText, area.clientHeight)}px`);
  // In one of the last rows, only the first lines would be seen.
  const { bottom } = host.firstElementChild!.getBoundingClientRect();
  area.scrollTop += Math.max(0, bottom - top - area.clientHeight);
}

/** In pixels. */
const widestText = 480;
const highestText = 200;
