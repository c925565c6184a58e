import type { Tabulator } from "tabulator-tables";
import { internalsOf } from "./internals";
import type { TreeGridOptions } from "./options";

/** Rows that come again stay where the owner has seen them, however they come or are sorted. Others follow. */
export function keepPlaces(grid: Tabulator, options: () => TreeGridOptions): void {
  const behindSorting = 30;
  internalsOf(grid).rowManager.registerDataPipelineHandler((rows) => {
    const { places, rowKey } = options();
    const known = rows.length > 0 && places?.();
    if (!known) return rows;
    const placeOf = new Map(
      rows.map((row) => [row, known.get(rowKey?.(row.getData())) ?? Number.MAX_SAFE_INTEGER]),
    );
    return rows.sort((a, b) => placeOf.get(a)! - placeOf.get(b)!);
  }, behindSorting);
}
