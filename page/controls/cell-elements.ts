import { CheckState, classNames, convertPixelValue, KeyboardKeys } from "../base";
import { glyphClassNames, type IconOverlay, imageReference, shapeMask } from "./icon";
import type { IconGlyph } from "./icon-glyph";
import type { TreeGrid } from "./tree-grid/tree-grid";
import "./cell-elements.css";

/**
 * Grid cells are plain elements: a grid draws thousands of them, which is too much for a component
 * root each. Texts become text nodes, since most of them come out of a database.
 */
export function cellElement(
  className: string,
  ...content: ReadonlyArray<Node | string | number | undefined | null | false>
): HTMLElement {
  const element = document.createElement("div");
  element.className = classNames("vyr", className);
  for (const part of content) {
    if (part !== undefined && part !== null && part !== false) {
      element.append(part instanceof Node ? part : String(part));
    }
  }
  return element;
}

export interface CellIconOptions {
  overlays?: IconOverlay[];
  /** Pixels; an icon is 16 by 16 without them. */
  width?: number;
  height?: number;
}

/** The plain twin of the `Icon` control. */
export function cellIcon(
  src: string | IconGlyph,
  { height, overlays = [], width }: CellIconOptions = {},
): HTMLElement {
  const icon = cellElement(
    typeof src === "number"
      ? `icon ${glyphClassNames(src)}`
      : classNames("icon", overlays.length > 0 && "withOverlay"),
  );
  icon.ariaHidden = "true";
  if (typeof src === "number") return icon;
  Object.assign(icon.style, shapeMask(src, overlays), {
    width: convertPixelValue(width) ?? "",
    height: convertPixelValue(height) ?? "",
  });
  if (overlays.length === 0) return icon;

  const host = document.createElement("div");
  host.className = "iconHost";
  host.append(icon);
  for (const overlay of overlays) {
    const element = document.createElement("div");
    element.className = "overlay";
    element.style.backgroundImage = imageReference(overlay.icon);
    host.append(element);
  }

  return host;
}

/** What the controls in cells have in common. */
interface CellControlOptions {
  /** Names the control for screen readers, and within its row. */
  label: string;
  tooltip?: string;
  disabled?: boolean;
}

export interface CellCheckboxOptions extends CellControlOptions {
  state: CheckState;
  onToggle(): void;
}

/** The plain twin of the `Checkbox` control. Its owner draws the new state. */
export function cellCheckbox({ onToggle, state, ...options }: CellCheckboxOptions): HTMLElement {
  const mark = document.createElement("span");
  mark.className = "checkMark";
  const box = cellElement(classNames("checkbox", checkClasses[state]), mark);
  box.role = "checkbox";
  box.ariaChecked = state === CheckState.Indeterminate ? "mixed" : String(Boolean(state));
  return pressable(box, options, onToggle);
}

const checkClasses = {
  [CheckState.Unchecked]: "unchecked",
  [CheckState.Checked]: "checked",
  [CheckState.Indeterminate]: "indeterminate",
};

export interface CellButtonOptions extends CellControlOptions {
  icon?: string | IconGlyph;
  text?: string;
  /** For what can be on or off; absent on a button that just does something. */
  isOn?: boolean;
  onPress(): void;
}

/** A small button, or a flag that can be on or off. */
export function cellButton({
  icon,
  isOn,
  onPress,
  text,
  ...options
}: CellButtonOptions): HTMLElement {
  const button = cellElement(
    classNames("cellButton", text !== undefined && "withText", isOn && "on"),
    icon !== undefined && cellIcon(icon),
    text,
  );
  button.role = "button";
  if (isOn !== undefined) button.ariaPressed = String(isOn);
  return pressable(button, options, onPress);
}

export interface CellChoiceOptions extends CellControlOptions {
  choices: readonly string[];
  /** Shown as it is, even if it is none of the choices. */
  chosen?: string;
  placeholder?: string;
  /** Adds an entry that clears the choice. */
  optional?: boolean;
  isInvalid?: boolean;
  /** Gets the empty text for none. */
  onChoose(choice: string): void;
}

/** A list to choose one text from. */
export function cellChoice({
  choices,
  chosen = "",
  isInvalid,
  onChoose,
  optional,
  placeholder = "",
  ...options
}: CellChoiceOptions): HTMLElement {
  const select = document.createElement("select");
  select.className = classNames("vyr cellChoice", isInvalid && "invalid", !chosen && "empty");
  describe(select, options);
  select.disabled = options.disabled ?? false;
  const add = (value: string, text: string) => {
    const option = new Option(text, value);
    select.add(option);
    return option;
  };
  if (optional) add("", "empty");
  if (!choices.includes(chosen)) add(chosen, chosen || placeholder).hidden = true;
  for (const choice of choices) add(choice, choice);
  select.selectedIndex = [...select.options].findIndex(
    ({ hidden, value }) => value === chosen && (hidden || chosen !== ""),
  );
  for (const type of ["click", "dblclick"]) select.addEventListener(type, keepToSelf);
  select.addEventListener("keydown", (event) => {
    if (event.key !== KeyboardKeys.Escape) keepToSelf(event);
  });
  select.addEventListener("change", () => onChoose(select.value));
  return select;
}

/**
 * Gives the focus back to a control whenever the grid has drawn its rows anew: for a change, or in another
 * size. Rows are known by `data-row`, controls by their labels.
 */
export async function keepCellFocus(grid: TreeGrid): Promise<void> {
  const table = await grid.table;
  if (!table) return;
  let wanted: { row: string; label: string | null } | undefined;
  const { element } = table;
  element.addEventListener("focusin", ({ target }) => {
    const control = target as HTMLElement;
    const row = control.closest<HTMLElement>("[data-row]")?.dataset.row;
    // The field in which a cell is edited goes, and its row gets the focus.
    wanted = row === undefined ? undefined : { row, label: control.ariaLabel };
  });
  element.addEventListener("focusout", ({ relatedTarget }) => {
    if (relatedTarget && !element.contains(relatedTarget as Node)) wanted = undefined;
  });
  const restore = () => {
    if (!wanted) return;
    const { label, row } = wanted;
    const controls = [
      ...element.querySelectorAll<HTMLElement>(`[data-row="${CSS.escape(row)}"] ${cellControls}`),
    ];
    // It may have gone: the row's first control is the nearest.
    const control = controls.find(({ ariaLabel }) => ariaLabel === label) ?? controls[0];
    if (control && document.activeElement?.contains(control))
      control.focus({ preventScroll: true });
  };
  table.on("renderComplete", restore);
  table.on("cellEditCancelled", () => setTimeout(restore));
}

/** Goes from a control to its like in the row above or below. False when the key means something else. */
export function moveCellFocus({ key, target }: KeyboardEvent): boolean {
  const step = key === KeyboardKeys.ArrowDown ? 1 : key === KeyboardKeys.ArrowUp ? -1 : 0;
  const control = target as HTMLElement;
  const row = control.closest<HTMLElement>("[data-row]");
  if (step === 0 || !row) return false;
  const rows = [...row.parentElement!.querySelectorAll<HTMLElement>(":scope > [data-row]")];
  const place = [...row.querySelectorAll(cellControls)].indexOf(control);
  for (let at = rows.indexOf(row) + step; rows[at]; at += step) {
    const controls = rows[at].querySelectorAll<HTMLElement>(cellControls);
    if (controls.length === 0) continue;
    controls[Math.min(place, controls.length - 1)].focus();
    break;
  }
  return true;
}

export const cellControls = ":is(select, [role=checkbox], [role=button])";

/** What the control takes is no click on the row, and starts no edit of the cell. */
const keepToSelf = (event: Event) => event.stopPropagation();

function describe(control: HTMLElement, { label, tooltip }: CellControlOptions): void {
  control.ariaLabel = label;
  if (!tooltip) return;
  control.dataset.tooltip = tooltip;
  // The pointer rests on an icon, not on what is around it.
  for (const part of control.querySelectorAll<HTMLElement>("*")) part.dataset.tooltip = "inherit";
}

function pressable(
  control: HTMLElement,
  options: CellControlOptions,
  onPress: () => void,
): HTMLElement {
  describe(control, options);
  control.tabIndex = 0;
  // Still found by pointer and keys, so that the tooltip can say why.
  control.classList.toggle("disabled", Boolean(options.disabled));
  if (options.disabled) control.ariaDisabled = "true";
  const press = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    if (!options.disabled) onPress();
  };
  control.addEventListener("click", press);
  control.addEventListener("dblclick", keepToSelf);
  control.addEventListener("keydown", (event) => {
    if (event.key !== KeyboardKeys.Space && event.key !== KeyboardKeys.Enter) return;
    if (event.repeat) event.preventDefault();
    else press(event);
  });
  return control;
}
