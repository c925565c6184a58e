import type { KeyboardEvent, ReactNode } from "react";
import { KeyboardKeys } from "../../base";
import { LongList } from "../../controls";

interface FilterTableProperties {
  className: string;
  /** The cells above the rows. */
  header: ReactNode;
  count: number;
  renderRow(index: number): ReactNode;
}

const rowHeight = 28;

/** A table of thousands of rows, of which only those in view are drawn. Arrow keys lead through it. */
export function FilterTable({
  className,
  count,
  header,
  renderRow,
}: FilterTableProperties): ReactNode {
  return (
    <div className={`filter-table ${className}`} role="table" onKeyDown={moveFocus}>
      <div className="filter-row header" role="row">
        {header}
      </div>
      <div className="filter-rows" role="rowgroup">
        <LongList
          count={count}
          entryHeight={rowHeight}
          renderEntry={(index) => (
            <div key={index} className="filter-row" role="row">
              {renderRow(index)}
            </div>
          )}
        />
      </div>
    </div>
  );
}

const steps: Record<string, [rows: number, cells: number]> = {
  [KeyboardKeys.ArrowUp]: [-1, 0],
  [KeyboardKeys.ArrowDown]: [1, 0],
  [KeyboardKeys.ArrowLeft]: [0, -1],
  [KeyboardKeys.ArrowRight]: [0, 1],
};

/** The Tab key stops at each row only once: whoever wants its other cells gets there by arrows. */
function moveFocus(event: KeyboardEvent): void {
  const cell = (event.target as Element).closest(".filter-row > *");
  const row = cell?.parentElement;
  if (!row || !(event.key in steps)) return;

  event.preventDefault();
  const [rows, cells] = steps[event.key];
  const place = Array.from(row.children).indexOf(cell) + cells;
  const target = rows > 0 ? row.nextElementSibling : rows < 0 ? row.previousElementSibling : row;
  const control = target?.children[place]?.querySelector<HTMLElement>("[tabindex]");
  control?.focus();
  control?.scrollIntoView({ block: "nearest" });
}
