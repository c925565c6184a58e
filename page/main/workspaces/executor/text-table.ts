import { DataType } from "../../../base/data-types";
import { base64ToHex } from "../../../base/ids-and-bytes";
import type { ColumnInfo, RowRecord } from "../../../controls";
import { kindOf } from "../../../controls/column-kinds";

interface TableColumn {
  title: string;
  field: string;
  width: number;
  isBinary: boolean;
  isNumber: boolean;
}

/** Prints a result set as a table of characters, packet by packet. Later packets can widen columns. */
export class TextTable {
  private readonly columns: TableColumn[];

  constructor(columns: readonly ColumnInfo[]) {
    this.columns = columns.map(({ dataType: { type = DataType.Unknown }, field, title }) => {
      const name = title.replaceAll("\r", "\\r").replaceAll("\n", "\\n");
      const isNumber = numbers.has(type);
      return {
        title: name,
        field,
        width: name.length,
        isBinary: kindOf({ dataType: { type } }) === "binary",
        isNumber,
      };
    });
  }

  /** The lines of some rows, with the head above the first ones and the closing rule below the last. */
  print(rows: readonly RowRecord[], { isFirst = false, isLast = false } = {}): string {
    const { columns } = this;
    if (columns.length === 0) return "";
    const cells = rows.map((row) =>
      columns.map((column) => textOf(row[column.field], column).split(/\r\n|\r|\n/)),
    );
    for (const [index, column] of columns.entries()) {
      for (const row of cells) {
        for (const line of row[index]) column.width = Math.max(column.width, line.length);
      }
    }
    const rule = `+${columns.map(({ width }) => `${"-".repeat(width + 2)}+`).join("")}\n`;
    const titles = columns.map(({ title, width }) => ` ${title.padEnd(width)} |`);
    const head = isFirst ? `${rule}|${titles.join("")}\n${rule}` : "";
    return head + cells.map((row) => this.printRow(row)).join("") + (isLast ? rule : "");
  }

  /** The next columns stand on the last line of a value that has several. */
  private printRow(row: readonly string[][]): string {
    const { columns } = this;
    const empty = columns.map(({ width }) => `${" ".repeat(width + 1)} |`);
    let text = "|";
    for (const [index, lines] of row.entries()) {
      const { isNumber, width } = columns[index];
      const before = `|${empty.slice(0, index).join("")}`;
      const behind = `${empty.slice(index + 1).join("")}\n`;
      text += lines
        .map((line) => ` ${isNumber ? line.padStart(width) : line.padEnd(width)} |`)
        .join(behind + before);
    }
    return `${text}\n`;
  }
}

const numbers = new Set([
  DataType.TinyInt,
  DataType.SmallInt,
  DataType.MediumInt,
  DataType.Int,
  DataType.Bigint,
  DataType.UInteger,
  DataType.Float,
  DataType.Real,
  DataType.Double,
  DataType.Decimal,
]);

function textOf(value: unknown, { isBinary }: TableColumn): string {
  if (value === null || value === undefined) return "null";
  return isBinary || value instanceof ArrayBuffer ? base64ToHex(value, 64) : String(value);
}
