import type { ReactNode } from "react";
import { HexGrouping } from "../../../base";
import "./hex-editor.css";

export interface HexEditorProperties {
  value: ArrayBuffer;
  grouping: HexGrouping;
  startOffset?: number;
}

const lineWidth = 16;
const lineCount = 20;

const groupSizes: Record<HexGrouping, number> = {
  [HexGrouping.None]: 1,
  [HexGrouping.Byte]: 1,
  [HexGrouping.Word]: 2,
  [HexGrouping.DoubleWord]: 4,
  [HexGrouping.QuadWord]: 8,
};

export interface HexLine {
  offset: number;
  /** Each group as one number, in capitals. The last one may be shorter. */
  cells: string[];
  text: string;
}

/** The first lines from an offset on. */
export function hexLines(value: ArrayBuffer, grouping: HexGrouping, startOffset = 0): HexLine[] {
  const start = Math.min(Math.max(Math.trunc(startOffset) || 0, 0), value.byteLength);
  const bytes = new Uint8Array(value, start).subarray(0, lineWidth * lineCount);
  const lines: HexLine[] = [];
  for (let first = 0; first < bytes.length; first += lineWidth) {
    const line = Array.from(bytes.subarray(first, first + lineWidth));
    const cells: string[] = [];
    for (let group = 0; group < line.length; group += groupSizes[grouping]) {
      const digits = line.slice(group, group + groupSizes[grouping]).map(twoDigits);
      cells.push(digits.join(""));
    }
    lines.push({ offset: start + first, cells, text: line.map(character).join("") });
  }
  return lines;
}

const twoDigits = (byte: number) => byte.toString(16).toUpperCase().padStart(2, "0");
const character = (byte: number) => (byte > 31 && byte < 127 ? String.fromCharCode(byte) : ".");

/** Shows the beginning of some bytes. */
export function HexEditor({ grouping, startOffset, value }: HexEditorProperties): ReactNode {
  const lines = hexLines(value, grouping, startOffset);
  return (
    <div className={`hexEditor lineWidth${lineWidth} ${grouping}`}>
      <div className="offsets">
        {lines.map(({ offset }) => (
          <div key={offset}>{offset.toString(16).toUpperCase().padStart(8, "0")}</div>
        ))}
      </div>
      <div className="main">
        {lines.flatMap(({ cells, offset }) =>
          // biome-ignore lint/suspicious/noArrayIndexKey: bytes stay where they are
          cells.map((cell, index) => <span key={`${offset}.${index * cell.length}`}>{cell}</span>),
        )}
      </div>
      <div className="text">
        {lines.map(({ offset, text }) => (
          <div key={offset}>{text}</div>
        ))}
      </div>
    </div>
  );
}
