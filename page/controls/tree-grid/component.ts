import type { TabulatorFull } from "tabulator-tables";
import { fitToLongest } from "./widths";

let loading: Promise<typeof TabulatorFull> | undefined;

/** The data-grid component. It comes with the first grid, and loads in a browser only. */
export function loadGridComponent(): Promise<typeof TabulatorFull> {
  loading ??= import("tabulator-tables").then(({ TabulatorFull: component }) => {
    // The name must not begin with "fitData": drawing only the columns in view would measure again.
    component.extendModule("layout", "modes", { measured: fitToLongest } as never);
    return component;
  });
  return loading;
}
