import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import type { Editor } from "tabulator-tables";
import { errorText } from "../../../base";
import type { CellComponent } from "../../../controls";

/** With an example in the user's language, in which the parts stand. */
const unfinishedText =
  "Parts of the date or time are missing or wrong. " +
  `Type it as in ${new Date(2031, 11, 24).toLocaleDateString()} 15:30.`;

/** What the control in a cell is given. */
export interface EditorView {
  cell: CellComponent;
  text: string;
  /** Keeps what is chosen or typed; the edit goes on. */
  change(text: string, isTyped?: boolean): void;
  accept(text?: string): void;
  cancel(): void;
}

export interface EndedEdit {
  cell: CellComponent;
  /** The value before the edit. */
  previous: unknown;
  /** Missing when the edit was cancelled or left all as it was. */
  accepted?: { value: unknown };
}

/** What the owner of the cells knows of them. */
export interface EditedCells {
  render(view: EditorView): ReactNode;
  /** What the editor begins with. */
  textOf(cell: CellComponent): string;
  /** Fails when the text cannot be meant so. */
  read(text: string, cell: CellComponent): unknown;
  /** Whether the value says nothing new. Confirmed, it is meant as it stands. */
  isSame(value: unknown, cell: CellComponent, isConfirmed: boolean): boolean;
  canEdit(cell: CellComponent): boolean;
  /** Brings a cell into view and gives it the focus. */
  goTo(cell: CellComponent): void;
  /** Where there is no further cell: what is typed next is no longer meant for the cell. */
  leave(wayOut: string): void;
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
  /** By the keys. */
  isTyped: boolean;
  /** The user has gone to a place within the text. */
  isMoved: boolean;
  /** An input method writes into the cell itself, in place of a control. */
  isComposed: boolean;
  /** Ends the listening for keys and texts. */
  listening: AbortController;
  /** Why the text was not taken. */
  problem?: string;
  over: PromiseWithResolvers<void>;
  store(value: unknown): void;
  restore(): void;
}

/** Shows controls as the editors of cells. Each edit ends once, whatever ends it. */
export class CellEditor {
  private edit?: Edit;
  private isComposed = false;

  constructor(private readonly cells: EditedCells) {}

  /** The `editor` of a column. */
  readonly open: Editor = (cell, onRendered, store, restore) => {
    // Far beside the view it is not drawn, and scrolling there later would draw it anew without the focus.
    this.cells.goTo(cell);
    const host = document.createElement("div");
    host.className = "cellEditorHost";
    const previous = cell.getValue();
    const root = createRoot(host);
    const listening = new AbortController();
    const { signal } = listening;
    const element = cell.getElement();
    element.addEventListener("keydown", this.handleKeysFirst, { signal, capture: true });
    element.addEventListener("pointerdown", this.handlePress, { signal });
    // Behind React's own listener, so that the control has its say first.
    element.addEventListener("keydown", this.handleKeys, { signal });
    element.addEventListener("input", this.handleInput, { signal });
    element.addEventListener("focusout", this.handleFocusOut, { signal });
    const text = this.cells.textOf(cell);
    this.edit = {
      cell,
      host,
      root,
      previous,
      firstText: text,
      text,
      isTouched: false,
      isTyped: false,
      isMoved: false,
      isComposed: this.isComposed,
      listening,
      over: Promise.withResolvers(),
      store,
      restore: () => restore(previous),
    };
    this.draw();
    onRendered(() => {
      fitIntoView(host);
      if (this.edit?.isComposed) {
        getSelection()?.collapse(composedText(host));
        return;
      }
      this.focus();
      // Whoever types at once replaces the value.
      host.querySelector<HTMLInputElement>("textarea, input")?.select();
    });
    // Before the grid removes the cell: it fails when a field changes the row while it leaves.
    cell.getTable().element.addEventListener("scroll", this.handleScroll, { capture: true });
    this.cells.onStart();
    return host;
  };

  /**
   * For a cell that has got the focus. The browser asks input methods only where texts can be typed, and
   * the focus must not move while they compose: so the cell takes their text itself, and becomes the field.
   */
  takeTexts(cell: CellComponent): void {
    const element = cell.getElement();
    // It had the focus when the user went to another window.
    if (element.contentEditable === "plaintext-only") return;
    const listening = new AbortController();
    const { signal } = listening;
    element.contentEditable = "plaintext-only";
    element.spellcheck = false;
    // By keys the focus comes without a caret, and then input methods are not asked either.
    getSelection()?.collapse(element);
    const compose = () => {
      if (this.edit) return;
      this.isComposed = true;
      cell.edit();
      this.isComposed = false;
      // Nothing can be changed any more.
      if (!this.edit) element.removeAttribute("contenteditable");
    };
    const write = (event: InputEvent) => {
      const { data, inputType } = event;
      if (this.edit || inputType === "insertCompositionText") return;
      // What the cell shows is no text to be changed.
      event.preventDefault();
      if (inputType !== "insertText" || !data) return;
      cell.edit();
      document.execCommand("insertText", false, data);
    };
    const leave = ({ target }: FocusEvent) => {
      if (target !== element || !document.hasFocus()) return;
      element.removeAttribute("contenteditable");
      listening.abort();
    };
    element.addEventListener("compositionstart", compose, { signal });
    element.addEventListener("beforeinput", write, { signal });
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
    const { badInput, customError, rangeUnderflow } = host.querySelector("input")?.validity ?? {};
    const isUnfinished = badInput || customError || (isTouched && rangeUnderflow);
    // Between its texts an input method leaves nothing, as it does when it is given up.
    if (edit.isComposed && !text && !isConfirmed) isAccepted = false;
    let accepted: { value: unknown } | undefined;
    // Who types what stood there means it, in place of a default for example. An empty text has to be
    // confirmed, in place of NULL.
    const isMeant = text !== firstText || (isTouched && (isConfirmed || text !== ""));
    if (isAccepted && (isUnfinished || isMeant)) {
      try {
        if (isUnfinished) throw new Error(unfinishedText);
        const value = this.cells.read(text, cell);
        if (!this.cells.isSame(value, cell, isConfirmed)) accepted = { value };
      } catch (error) {
        edit.problem = errorText(error);
        this.draw();
        this.focus();
        // It hangs below the cell, which can be in the last row, as in each new one.
        for (const element of [host.querySelector(".cellProblem"), host])
          element?.scrollIntoView({ block: "nearest", inline: "nearest" });
        return false;
      }
    }

    this.edit = undefined;
    const hadFocus = cell.getElement().contains(document.activeElement);
    edit.listening.abort();
    cell.getTable().element.removeEventListener("scroll", this.handleScroll, { capture: true });
    // Storing an equal value would end the edit without any word from the grid.
    if (accepted && accepted.value !== previous) edit.store(accepted.value);
    else edit.restore();
    // The control may be in the middle of an event of its own.
    setTimeout(() => edit.root.unmount());
    this.cells.onEnd({ cell, previous, accepted });
    edit.over.resolve();
    // The focus went with the editor. At once: the next key may be waiting already.
    if (hadFocus) cell.getElement().focus({ preventScroll: true });
    return true;
  }

  get isOpen(): boolean {
    return this.edit !== undefined;
  }

  /** Resolves when nothing is being typed. */
  async rest(): Promise<void> {
    while (this.edit) await this.edit.over.promise;
  }

  private draw(): void {
    const { edit } = this;
    if (!edit) return;
    const change = (text: string, isTyped = edit.isTyped) => {
      if (this.edit !== edit) return;
      Object.assign(edit, { text, isTouched: true, isTyped, problem: undefined });
      this.draw();
    };
    const view: EditorView = {
      cell: edit.cell,
      text: edit.text,
      change,
      accept: (text) => {
        if (this.edit !== edit) return;
        if (text !== undefined && text !== edit.text) change(text);
        this.end(true, true);
      },
      cancel: () => this.edit === edit && this.end(false),
    };
    const content = (
      <>
        {edit.isComposed ? <div className="composedText" /> : this.cells.render(view)}
        {edit.problem && (
          <div role="alert" className="cellProblem" contentEditable={false}>
            {edit.problem}
          </div>
        )}
      </>
    );
    flushSync(() => edit.root.render(content));
  }

  private readonly focus = (): void => {
    const { cell, host, isComposed } = this.edit ?? {};
    host?.querySelector<HTMLElement>("textarea, input, [tabindex]")?.focus();
    if (!cell || !isComposed || document.activeElement === cell.getElement()) return;
    cell.getElement().focus();
    getSelection()?.selectAllChildren(composedText(host!));
  };

  private readonly handleFocusOut = ({ relatedTarget }: FocusEvent): void => {
    const { edit } = this;
    // The control moves the focus inside, or to a list that it opened; another window takes it.
    const next = relatedTarget as Element | null;
    const isInside = next && (edit?.host.contains(next) || next.closest(".portal"));
    if (isInside || !document.hasFocus()) return;
    // A press on a list of the control takes the focus from it for a moment.
    if (!next && pressed?.closest(".portal")) return;
    this.end(true);
  };

  /** Number fields tell of numbers alone, and would turn "12a" into 12. */
  private readonly handleInput = ({ target }: Event): void => {
    const { edit } = this;
    if (!edit) return;
    const { type, value } = target as HTMLInputElement;
    // Behind the last line the browser keeps one more.
    if (edit.isComposed) edit.text = composedText(edit.host).textContent.replace(/\n$/, "");
    else if (type === "text" || type === "textarea") edit.text = value;
    else return;
    Object.assign(edit, { isTouched: true, isTyped: true });
  };

  private readonly handleScroll = ({ target }: Event): void => {
    // The headers scroll along, and inside the field its own text does.
    if (!this.edit || !(target as Node).contains(this.edit.host)) return;
    const { host } = this.edit;
    // The field can be larger than its cell, and scroll the rows to show what is typed at its end.
    const field = (host.querySelector("textarea") ?? host).getBoundingClientRect();
    const view = (target as Element).getBoundingClientRect();
    const isSeen =
      field.right > view.left &&
      field.left < view.right &&
      field.bottom > view.top &&
      field.top < view.bottom;
    // What cannot be taken comes back into view.
    if (!isSeen) this.end(true);
  };

  /** They take what is typed, as in a spreadsheet, where the control would step on to another value. */
  private readonly handleKeysFirst = (event: KeyboardEvent): void => {
    const { edit } = this;
    const { ariaExpanded, offsetHeight, selectionEnd, textLength } =
      event.target as HTMLTextAreaElement;
    const isWithOther = event.altKey || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!edit || isForInputMethod(event)) return;
    const isBeside = event.key === "ArrowRight" && edit.isTyped && !edit.isMoved;
    edit.isMoved ||= !isBeside && /^(Arrow(Left|Right)|Home|End)$/.test(event.key);
    if (isWithOther) return;
    const step = { ArrowUp: -1, ArrowDown: 1, Enter: 0 }[event.key] ?? (isBeside ? 1 : undefined);
    // They go through the entries of an open list, and first to the end of a text that has several lines.
    const hasLines = offsetHeight > 1.5 * edit.cell.getElement().offsetHeight;
    const isAtEnd = selectionEnd === (step === 1 ? textLength : 0);
    if (ariaExpanded === "true" || (hasLines && !isAtEnd)) return;
    if (step === undefined || !edit.isTyped) return;
    event.preventDefault();
    event.stopPropagation();
    const { cell } = edit;
    if (!this.end(true, step === 0) || step === 0) return;
    const [column, row] = [cell.getColumn(), cell.getRow()];
    const nextColumn = isBeside ? column.getNextColumn() : column;
    const nextRow = isBeside ? row : step < 0 ? row.getPrevRow() : row.getNextRow();
    if (nextRow && nextColumn) this.cells.goTo(nextRow.getCell(nextColumn));
    else this.cells.leave(event.key);
  };

  private readonly handlePress = (): void => {
    if (this.edit) this.edit.isMoved = true;
  };

  private readonly handleKeys = (event: KeyboardEvent): void => {
    if (isForInputMethod(event)) return;
    if (event.key === "Escape" && !event.defaultPrevented) {
      event.preventDefault();
      event.stopPropagation();
      this.end(false);
    }
    if (event.key !== "Tab" || !this.edit) return;
    event.stopPropagation();
    const { cell } = this.edit;
    // Behind the last cell it leads out of the grid.
    if (!this.end(true) || this.editNext(cell, event.shiftKey)) event.preventDefault();
  };

  /** In the same row, or else in the one beside it. False when there is none. */
  private editNext(cell: CellComponent, isBackwards: boolean): boolean {
    const row = cell.getRow();
    const cells = row.getCells();
    const index = cells.indexOf(cell);
    const neighbour = isBackwards ? row.getPrevRow() : row.getNextRow();
    const further = neighbour ? neighbour.getCells() : [];
    const next = isBackwards
      ? [...cells.slice(0, index).reverse(), ...further.reverse()]
      : [...cells.slice(index + 1), ...further];
    const found = next.find((other) => this.cells.canEdit(other));
    if (found) found.edit();
    else this.cells.leave(isBackwards ? "ArrowUp" : "ArrowDown");
    return found !== undefined;
  }
}

/** Other keys end what was composed, as Tab behind an accent that has found no letter. */
const isForInputMethod = ({ keyCode }: KeyboardEvent) => keyCode === 229;

const composedText = (host: HTMLElement) => host.querySelector<HTMLElement>(".composedText")!;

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

let pressed: Element | null = null;
document.addEventListener(
  "pointerdown",
  ({ target }) => {
    pressed = target as Element;
  },
  true,
);
