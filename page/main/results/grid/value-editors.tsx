import type { ClipboardEvent, KeyboardEvent, ReactNode } from "react";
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

const names = ["false", "true"];

/** Whether a key begins a text. */
export function isTyped({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): boolean {
  return key.length === 1 && key !== " " && !altKey && !ctrlKey && !metaKey;
}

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
        onChange={(_event, { value: typed = "" }, isByKeys) => change(typed, isByKeys)}
        onConfirm={() => accept()}
        onCancel={cancel}
      />
    );
  }
  if (kind === "boolean") {
    const wordFor = (typed: string) => {
      const word = typed.trim().toLowerCase();
      return names.find((name, index) => word && (name.startsWith(word) || word === `${index}`));
    };
    // The column can hold other numbers, too.
    const written = ["", ...names].includes(text) ? "" : text;
    const takeKey = (event: KeyboardEvent) => {
      const isBack = event.key === "Backspace" && written !== "";
      if (!isBack && !isTyped(event)) return;
      // Its own search would choose at once, and the other letters of the word would open the cell again.
      event.preventDefault();
      event.stopPropagation();
      change(isBack ? written.slice(0, -1) : written + event.key, true);
    };
    const paste = (event: ClipboardEvent) => {
      const selected = wordFor(event.clipboardData.getData("text"));
      if (!selected) return;
      event.preventDefault();
      accept(selected);
    };
    return (
      <Dropdown
        aria-label={name}
        autoFocus
        selection={wordFor(text || "true")}
        placeholder={written}
        onSelect={(isFinal, [selected]) => (isFinal ? accept(selected) : change(selected))}
        onKeyDownCapture={takeKey}
        // The key that has opened the cell went down elsewhere.
        onKeyPress={takeKey}
        onPaste={paste}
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
