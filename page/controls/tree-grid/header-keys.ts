import type { Tabulator } from "tabulator-tables";
import { KeyboardKeys } from "../../base";
import { announce } from "../announce";
import { nextEntry } from "../current-entry";
import { isCommandKey } from "./cells";

/**
 * The keys' way through the headers that rows can be sorted by. Enter does what a click does, and Down
 * leads back to the rows.
 */
export class HeaderKeys {
  constructor(
    private readonly grid: Tabulator,
    private readonly goBack: (header: HTMLElement) => void,
  ) {
    grid.element.addEventListener("keydown", this.handleKey);
    grid.on("dataSorted", ([sorter]) => {
      const isByKey = this.headers.includes(document.activeElement as HTMLElement);
      if (isByKey) announce(sorter ? sortings[sorter.dir] : "not sorted");
    });
  }

  /** Goes to the header of a column, or else to the first one. False where there is none. */
  enter(column?: Element): boolean {
    const { headers } = this;
    return focus(headers.find((header) => header === column) ?? headers[0]);
  }

  private get headers(): HTMLElement[] {
    const headers = [...this.grid.element.querySelectorAll<HTMLElement>(".tabulator-sortable")];
    return headers.filter((header) => header.checkVisibility());
  }

  private readonly handleKey = (event: KeyboardEvent): void => {
    const { headers } = this;
    const at = headers.indexOf(event.target as HTMLElement);
    if (at < 0 || isCommandKey(event)) return;

    const next = nextEntry(event.key, at, { count: headers.length, isHorizontal: true });
    if (next !== undefined) focus(headers[next]);
    else if (event.key === KeyboardKeys.Enter || event.key === KeyboardKeys.Space) {
      if (!event.repeat) headers[at].click();
    } else if (event.key === KeyboardKeys.ArrowDown || event.key === KeyboardKeys.Escape) {
      this.goBack(headers[at]);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };
}

const sortings = { asc: "ascending", desc: "descending" };

function focus(header?: HTMLElement): boolean {
  if (!header) return false;
  header.tabIndex = -1;
  // A press on it leaves the focus where it is, as it does on all others.
  header.addEventListener("blur", () => header.removeAttribute("tabindex"), { once: true });
  header.focus();
  return true;
}
