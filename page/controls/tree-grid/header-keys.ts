import type { Tabulator } from "tabulator-tables";
import { KeyboardKeys } from "../../base";

/** Up from the first row lead the keys into the headers; there Enter does what a click does: it sorts. */
export function connectHeaderKeys(
  grid: Tabulator,
  area: HTMLElement,
  isAtTop: () => boolean,
): void {
  const headers = () =>
    [...grid.element.querySelectorAll<HTMLElement>(".tabulator-header .tabulator-sortable")].filter(
      (header) => header.checkVisibility(),
    );
  const focus = (header?: HTMLElement) => {
    if (!header) return;
    header.tabIndex = -1;
    header.focus();
  };
  grid.element.addEventListener(
    "keydown",
    (event) => {
      const all = headers();
      const target = event.target as HTMLElement;
      const at = all.indexOf(target);
      if (at < 0) {
        if (event.key !== KeyboardKeys.ArrowUp || event.ctrlKey || !all.length || !isAtTop())
          return;
        const field = target.getAttribute("tabulator-field");
        focus(all.find((header) => header.getAttribute("tabulator-field") === field) ?? all[0]);
      } else if (event.key === KeyboardKeys.Enter || event.key === KeyboardKeys.Space) {
        target.click();
        setTimeout(() => focus(headers()[at]));
      } else if (event.key === KeyboardKeys.ArrowDown) area.focus();
      else if (event.key === KeyboardKeys.ArrowLeft) focus(all[at - 1]);
      else if (event.key === KeyboardKeys.ArrowRight) focus(all[at + 1]);
      else return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
}
