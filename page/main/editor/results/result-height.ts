import type { ResultKind } from "./result-data";
import type { OutputItem } from "./result-records";

/** No result area is higher. */
export const largestHeight = 800;

interface Heights {
  smallest: number;
  /** What the area takes as long as nobody has dragged it. */
  automatic: number;
  /** A short one leaves the rest to the text below. */
  fitsContent?: boolean;
}

export const resultHeights: Record<ResultKind, Heights> = {
  text: { smallest: 28, automatic: 352, fitsContent: true },
  resultSets: { smallest: 36, automatic: 352 },
  graphData: { smallest: 200, automatic: 300 },
  chat: { smallest: 40, automatic: 400, fitsContent: true },
  about: { smallest: 200, automatic: 200, fitsContent: true },
};

/** What texts take once they are drawn, unless a line is wrapped. Until then nothing else tells. */
export function heightOfTexts(texts: readonly Pick<OutputItem, "content">[]): number {
  return 8 + 18 * texts.reduce((lines, { content }) => lines + content.split("\n").length, 0);
}

/** The height of a result area: as the user has dragged it, else as the kind of result needs it. */
export function resultHeight(kind: ResultKind, dragged?: number, content?: number): number {
  const { automatic, fitsContent, smallest } = resultHeights[kind];
  const wanted = dragged ?? (fitsContent && content ? Math.min(content, automatic) : automatic);
  return Math.min(Math.max(wanted, smallest), largestHeight);
}
