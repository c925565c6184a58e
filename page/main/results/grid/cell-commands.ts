import {
  defaultCellValue,
  saveArrayBufferAsFile,
  saveTextAsFile,
  selectFile,
  ui,
} from "../../../base";
import type { ColumnInfo } from "../../../controls";
import { kindOf, kindOfValue } from "../../../controls/column-kinds";
import { requisitions } from "../../../messaging";
import type { CopyFormat } from "./cell-texts";

/** The cell that the menu was opened on, and the rows that go with it. */
export interface MenuTarget {
  column: ColumnInfo;
  value: unknown;
  /** The row can be changed, but a computed column cannot. */
  isEditable: boolean;
  isReadOnly: boolean;
  isDeleted: boolean;
  selectedRowCount: number;
  /** The text of the cell as it is copied. */
  copied(isQuoted: boolean): string;
  /** Of the selected rows, or else of the row of the cell. */
  copiedRows(format: CopyFormat, ofAll?: boolean): string;
  set(value: unknown): void;
  /** Shows the whole value in a dialog, where it can be changed like the cell. */
  openEditor(): void;
  toggleDeleted(): void;
}

export interface CellCommand {
  id: string;
  title: string;
  isEnabled?(target: MenuTarget): boolean;
  run?(target: MenuTarget): unknown;
  /** Makes it a sub-menu. */
  commands?: readonly CellCommand[];
}

const separator: CellCommand = { id: "", title: "-" };

const isSingle = ({ selectedRowCount }: MenuTarget) => selectedRowCount <= 1;
const isBlob = ({ column }: MenuTarget) => kindOf(column) === "blob";
export const canChange = ({ isDeleted, isEditable, isReadOnly }: MenuTarget) =>
  isEditable && !isReadOnly && !isDeleted;

const copy = (text: string) => requisitions.writeToClipboard(text);
const copyRows = (id: string, title: string, format: CopyFormat, ofAll?: boolean): CellCommand => ({
  id,
  title,
  run: (target) => copy(target.copiedRows(format, ofAll)),
});

/** Bytes are texts, too, in a row: another case would make other bytes of them. */
const isText = (target: MenuTarget): target is MenuTarget & { value: string } =>
  typeof target.value === "string" &&
  ["text", "json"].includes(kindOfValue(target.column, target.value));

/** Changes a text; other values stay as they are. */
const changeText = (id: string, title: string, change: (text: string) => string): CellCommand => ({
  id,
  title,
  isEnabled: (target) => canChange(target) && isSingle(target),
  run: (target) => isText(target) && target.set(change(target.value)),
});

const comma = { separator: "," };
const tab = { separator: "\t" };
const names = { withNames: true };
const unquoted = { unquoted: true };

/** The menu of a cell. What is never enabled has its place until it can be done. */
export const cellCommands: readonly CellCommand[] = [
  {
    id: "openValueMenuItem",
    title: "Open Value in Editor",
    isEnabled: isSingle,
    run: ({ openEditor }) => openEditor(),
  },
  {
    id: "setNullMenuItem",
    title: "Set Field to Null",
    isEnabled: (target) => canChange(target) && target.column.nullable,
    run: ({ set }) => set(null),
  },
  {
    id: "setDefaultMenuItem",
    title: "Set Field to Default",
    isEnabled: canChange,
    run: ({ set }) => set(defaultCellValue),
  },
  separator,
  {
    id: "saveToFileMenuItem",
    title: "Save Value to File...",
    isEnabled: (target) => isBlob(target) && isSingle(target),
    run: ({ value }) => saveValue(value),
  },
  {
    id: "loadFromFileMenuItem",
    title: "Load Value from File...",
    isEnabled: (target) => isBlob(target) && isSingle(target) && canChange(target),
    run: async ({ set }) => {
      const [file] = (await selectFile([], false)) ?? [];
      if (file) set(await file.arrayBuffer());
    },
  },
  separator,
  {
    id: "copyRowSubmenu",
    title: "Copy Single Row",
    commands: [
      copyRows("copyRowMenuItem1", "Copy Row", {}),
      copyRows("copyRowMenuItem2", "Copy Row With Names", names),
      copyRows("copyRowMenuItem3", "Copy Row Unquoted", unquoted),
      copyRows("copyRowMenuItem4", "Copy Row With Names, Unquoted", { ...names, ...unquoted }),
      copyRows("copyRowMenuItem5", "Copy Row With Names, Tab Separated", { ...names, ...tab }),
      copyRows("copyRowMenuItem6", "Copy Row Tab Separated", tab),
    ].map((command) => ({ ...command, isEnabled: isSingle })),
  },
  {
    id: "copyRowsSubmenu",
    title: "Copy Multiple Rows",
    commands: [
      copyRows("copyRowsMenuItem1", "Copy All Rows", comma, true),
      copyRows("copyRowsMenuItem2", "Copy All Rows With Names", { ...comma, ...names }, true),
      copyRows("copyRowsMenuItem3", "Copy All Rows Unquoted", { ...comma, ...unquoted }, true),
      copyRows(
        "copyRowsMenuItem4",
        "Copy All Rows With Names, Unquoted",
        { ...comma, ...names, ...unquoted },
        true,
      ),
      copyRows(
        "copyRowsMenuItem5",
        "Copy All Rows With Names, Tab Separated",
        { ...tab, ...names },
        true,
      ),
      copyRows("copyRowsMenuItem6", "Copy All Rows Tab, Separated", tab, true),
      copyRows("copyRowsMenuItem7", "Copy Selected Rows", { ...tab, ...names }),
      copyRows("copyRowsMenuItem8", "Copy Selected Rows, Tab Separated", tab),
    ],
  },
  {
    id: "copyFieldMenuItem",
    title: "Copy Field",
    isEnabled: isSingle,
    run: ({ copied }) => copy(copied(true)),
  },
  {
    id: "copyFieldUnquotedMenuItem",
    title: "Copy Field Unquoted",
    isEnabled: isSingle,
    run: ({ copied }) => copy(copied(false)),
  },
  { id: "pasteRowMenuItem", title: "Paste Row", isEnabled: () => false },
  separator,
  {
    id: "deleteRowMenuItem",
    title: "Delete Row (Mark/Unmark)",
    isEnabled: ({ isEditable }) => isEditable,
    run: ({ toggleDeleted }) => toggleDeleted(),
  },
  separator,
  changeText("capitalizeMenuItem", "Capitalize Text", (text) => {
    const [first = ""] = text;
    return first.toUpperCase() + text.slice(first.length);
  }),
  changeText("lowerCaseMenuItem", "Convert Text to Lower Case", (text) => text.toLowerCase()),
  changeText("upperCaseMenuItem", "Convert Text to Upper Case", (text) => text.toUpperCase()),
];

async function saveValue(value: unknown): Promise<void> {
  if (value === null) return;
  const place = await (value instanceof ArrayBuffer
    ? saveArrayBufferAsFile(value, "data")
    : saveTextAsFile(String(value), "data"));
  if (place) ui.setStatusBarMessage(`Value saved to ${place}`, 5000);
}
