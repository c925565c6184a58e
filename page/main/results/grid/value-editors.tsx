import type { ReactNode } from "react";
import { DateTimeInputType, isNumericValue, TextAlignment } from "../../../base";
import { Dropdown, DropdownItem, UpDown } from "../../../controls";
import type { ColumnKind } from "../../../controls/column-kinds";
import type { ControlView } from "./cell-editor";
import { DateTime } from "./date-time";
import { editedText } from "./typed-values";

const moments: Partial<Record<ColumnKind, DateTimeInputType>> = {
  date: DateTimeInputType.Date,
  dateTime: DateTimeInputType.DateTime,
  time: DateTimeInputType.Time,
};

/** The control for a value of that kind. Nothing for texts, and for what it cannot show. */
export function valueControl(kind: ColumnKind, { cell, change, text }: ControlView): ReactNode {
  const moment = moments[kind];
  const value = cell.getValue();
  const name = cell.getColumn().getDefinition().title;
  if (moment && DateTime.canShow(moment, String(value ?? "").replace(" ", "T"))) {
    return (
      <DateTime
        aria-label={name}
        type={moment}
        value={text.replace(" ", "T")}
        onChange={(_event, { value: typed = "" }) => change(typed)}
      />
    );
  }
  if (kind === "boolean") {
    return (
      <Dropdown
        aria-label={name}
        autoFocus
        selection={text || editedText(value, kind) || "true"}
        onSelect={(isFinal, [selected]) => change(selected, isFinal)}
      >
        <DropdownItem id="true" caption="true" />
        <DropdownItem id="false" caption="false" />
      </Dropdown>
    );
  }
  if ((kind === "integer" || kind === "year") && (value === null || isNumericValue(value))) {
    return (
      <UpDown
        aria-label={name}
        nullable
        textAlignment={TextAlignment.Start}
        value={text}
        onChange={(typed) => change(String(typed))}
      />
    );
  }
  return undefined;
}
