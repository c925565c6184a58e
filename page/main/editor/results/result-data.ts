import { MessageType } from "../../../base/protocol-enums";
import { QueryType } from "../../../base/statement-kinds";
import type { ResultSet } from "../../results/result-set";
import type { OutputItem, PanelRecord, ResultOptions, RowsRecord } from "./result-records";

/** What a result area shows. The rows are with the sets. */
export interface ResultData {
  readonly sets: readonly ResultSet[];
  readonly output: readonly OutputItem[];
  readonly panel?: PanelRecord;
}

export type ResultKind = "text" | "resultSets" | PanelRecord["type"];

export const noResult: ResultData = { sets: [], output: [] };

/** What a result area is made for. Nothing: there is none. */
export function kindOf({ output, panel, sets }: ResultData): ResultKind | undefined {
  if (panel) return panel.type;
  if (sets.length > 0) return "resultSets";
  return output.length > 0 ? "text" : undefined;
}

/** What a statement goes on to print joins what it printed last. Texts that come together stay apart. */
export function addOutput(data: ResultData, items: readonly OutputItem[]): ResultData {
  const last = data.output.at(-1);
  const continues = ({ index, language, type }: OutputItem) =>
    last !== undefined && last.index === index && last.language === language && last.type === type;
  const others = items.findIndex((item) => data.sets.length > 0 || !continues(item));
  const joined = others < 0 ? items : items.slice(0, others);
  if (!last || joined.length === 0) return { ...data, output: [...data.output, ...items] };
  const content = [last, ...joined].map((item) => item.content).join("");
  const output = [...data.output.slice(0, -1), { ...last, content }];
  return { ...data, output: [...output, ...items.slice(joined.length)] };
}

/** An UPDATE has no rows to show, only something to say. So has an empty result among texts. */
export function isOnlyText(data: ResultData, record: RowsRecord, queryType?: QueryType): boolean {
  if (record.rows.length > 0 || record.image || !record.executionInfo) return false;
  return queryType !== QueryType.Select || kindOf(data) === "text";
}

export function asOutput(
  { executionInfo }: RowsRecord,
  { origin, resultId }: ResultOptions,
): OutputItem {
  const { index, subIndex } = origin ?? {};
  const { text = "", type = MessageType.Info } = executionInfo ?? {};
  return { type, index, subIndex, resultId, content: text };
}

/** The texts go with the last set, unless they are all there was. */
export function without(data: ResultData, resultId: string): ResultData {
  const sets = data.sets.filter((set) => set.resultId !== resultId);
  const output = data.output.filter((item) => item.resultId !== resultId);
  if (data.panel || (data.sets.length > 0 && sets.length === 0)) return noResult;
  return { sets, output };
}
