import type { ClipboardEvent, KeyboardEvent, ReactNode, SyntheticEvent } from "react";
import { DateTimeInputType, isNumericValue, TextAlignment } from "../../../base";
import { Dropdown, DropdownItem, Input, UpDown } from "../../../controls";
import type { ColumnKind } from "../../../controls/column-kinds";
import type { EditorView } from "./cell-editor";
import { DateTime } from "./date-time";

const moments: Partial<Record<ColumnKind, DateTimeInputType>> = {
  date: DateTimeInputType.Date,
  dateTime: DateTimeInputType.DateTime,
  time: DateTimeInputType.Time,
};

/** The control for a value of that kind. What a special control cannot show gets a text field. */
export function valueEditor(kind: ColumnKind, view: EditorView): ReactNode {
  const { accept, cancel, change, text } = view;
  const moment = moments[kind];
  const value = view.cell.getValue();
  const name = view.cell.getColumn().getDefinition().title;
  if (moment && DateTime.canShow(moment, String(value ?? "").replace(" ", "T"))) {
    return (
      <DateTime
        aria-label={name}
        type={moment}
        value={text.replace(" ", "T")}
        // In its parts the arrow keys lead to another day.
        onChange={({ currentTarget }, { value: typed = "" }) =>
          change(typed, currentTarget.getAttribute("type") === "text")
        }
        onConfirm={() => accept()}
        onCancel={cancel}
      />
    );
  }
  if (kind === "boolean") {
    const take = (event: SyntheticEvent, typed: string) => {
      const word = typed.trim().toLowerCase();
      const names = ["false", "true"];
      const selected = names.find((name, index) => [name, name[0], `${index}`].includes(word));
      if (!selected) return;
      // The cell has the focus again by then, and would take the letter as text.
      event.preventDefault();
      accept(selected);
      passRest(selected.slice(1));
    };
    return (
      <Dropdown
        aria-label={name}
        autoFocus
        selection={text || "true"}
        onSelect={(isFinal, [selected]) => (isFinal ? accept(selected) : change(selected))}
        // The key that has opened the cell went down elsewhere.
        onKeyPress={(event: KeyboardEvent) => take(event, event.key)}
        onPaste={(event: ClipboardEvent) => take(event, event.clipboardData.getData("text"))}
        onCancel={cancel}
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
        onConfirm={() => accept()}
        onCancel={cancel}
      />
    );
  }
  const isText = kind === "text" || kind === "json";
  return (
    <Input
      aria-label={name}
      multiLine={isText}
      multiLineSwitchEnterKeyBehavior
      spellCheck={false}
      value={text}
      onChange={(_event, { value: typed = "" }) => change(typed)}
      onPaste={pasteWhole}
      onConfirm={() => accept()}
      onCancel={cancel}
    />
  );
}

/**
 * The first letter has chosen the value and closed its field. The others of the word, and Enter behind it as
 * in other cells, would open it again, and the next arrow key would choose the opposite.
 */
function passRest(word: string): void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let rest = word;
  const pass = (event: globalThis.KeyboardEvent) => {
    const isLetter = event.key.toLowerCase() === rest[0];
    if (isLetter) rest = rest.slice(1);
    else listening.abort();
    if (!isLetter && (event.key !== "Enter" || event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener("keydown", pass, options);
  window.addEventListener("pointerdown", () => listening.abort(), options);
}

function pasteWhole(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const { selectionEnd, selectionStart, value } = event.currentTarget;
  const text = copiedCell(event.clipboardData.getData("text"));
  if (!text || selectionEnd - selectionStart < value.length) return;
  event.preventDefault();
  document.execCommand("insertText", false, text);
}

/**
 * The text of a single cell that a spreadsheet has copied. It puts a line break behind it, which nobody
 * would see in this one, and quotes around several lines.
 */
function copiedCell(copied: string): string | undefined {
  const text = copied.replace(/\r?\n$/, "");
  if (text === copied) return undefined;
  const inner = text.slice(1, -1);
  const isQuoted = text === `"${inner}"` && !inner.replaceAll('""', "").includes('"');
  if (isQuoted && /[\t\n]/.test(inner)) return inner.replaceAll('""', '"');
  return text.includes("\n") ? undefined : text;
}
