import type { Tabulator } from "tabulator-tables";
import { internalsOf } from "./internals";
import type { TreeGridOptions } from "./options";

/**
 * Rows that come again stay where the owner has seen them, however they come or are sorted. One that is not known
 * takes the place of one that is gone: its key can have come back in another form. Others follow.
 */
export function keepPlaces(grid: Tabulator, options: () => TreeGridOptions): void {
  const behindSorting = 30;
  internalsOf(grid).rowManager.registerDataPipelineHandler((rows) => {
    const { places, rowKey } = options();
    const known = rows.length > 0 && places?.();
    if (!known) return rows;
    const keys = rows.map((row) => rowKey?.(row.getData()));
    const gone = new Map(known);
    for (const key of keys) gone.delete(key);
    const free = gone.values();
    const placeOf = new Map(
      rows.map((row, index) => {
        const place = known.get(keys[index]) ?? free.next().value;
        return [row, place ?? Number.MAX_SAFE_INTEGER];
      }),
    );
    return rows.sort((a, b) => placeOf.get(a)! - placeOf.get(b)!);
  }, behindSorting);
}
