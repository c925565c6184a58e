import type { MessageType } from "../../../base";
import type { StatusInfo } from "../../../controls";
import type { IGraphOptions } from "../../results/graphs/graph-options";
import type { Origin, RowPacket } from "../../results/result-set";

/** A text that a run has printed. */
export interface OutputItem {
  type: MessageType;
  content: string;
  /** Position in the block of the statement that it belongs to, from 0. */
  index?: number;
  subIndex?: number;
  resultId?: string;
  /** How to read the text: "ansi" with the colours of a terminal, "markdown", or as it stands. */
  language?: string;
  tooltip?: string;
}

export interface TextRecord {
  type: "text";
  text?: readonly OutputItem[];
  executionInfo?: StatusInfo;
}

export interface RowsRecord extends RowPacket {
  type: "resultSetRows";
}

/** What stands alone in a result area, with nothing but texts below it. */
export type PanelRecord =
  | { type: "graphData"; options: IGraphOptions }
  | {
      type: "chat";
      chatQueryId?: string;
      info?: string;
      answer?: string;
      error?: string;
      options?: object;
      chatOptionsVisible?: boolean;
      updateOptions?: (options: object) => void;
    }
  | { type: "about"; title: string; info?: string };

/** What those who run a block hand to its result area, piece by piece. */
export type ResultRecord = TextRecord | RowsRecord | PanelRecord;

export interface ResultOptions {
  /** Rows with an id that is known already belong to that result. */
  resultId: string;
  /** For rows: of the first packet. */
  origin?: Origin;
  /** The rows take the place of those shown: another page, or the same one read again. */
  replaceData?: boolean;
}

/** How the result is to be shown from now on. What is left out stays. */
export interface RenderOptions {
  /** The tab, from 1; 0 is that of the texts. */
  currentSet?: number;
  manualHeight?: number;
  maximized?: boolean;
  /** Texts tell the number of their statement. */
  showIndexes?: boolean;
}
