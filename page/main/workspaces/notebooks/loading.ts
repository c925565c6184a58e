import { ui } from "../../../base";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import type { EditorState } from "../../editor/editor-model";
import { noResult, type ResultData } from "../../editor/results/result-data";
import { ResultSet } from "../../results/result-set";
import {
  type NotebookBlock,
  type NotebookFile,
  type StoredPacket,
  soundImage,
} from "./notebook-file";

/** Fills an empty notebook from a file. Nothing of it runs. */
export function showNotebook(state: EditorState, file: NotebookFile, sqlDialect: string): void {
  const { model } = state;
  const contexts = model.executionContexts!;
  model.setValue(file.content.replaceAll("\r\n", "\n"));
  Object.assign(state.options, file.options);
  state.viewState = file.viewState;
  if (!coversText(file.contexts, model.getLineCount())) {
    if (file.contexts.some(({ state }) => state.result)) void ui.showWarningMessage(withoutResults);
    return;
  }
  contexts.replaceAll(
    file.contexts.map(({ state: { end, language, start } }) => ({
      startLine: start - 1,
      endLine: end - 1,
      language: languageHere(language, sqlDialect),
    })),
  );
  for (const [index, block] of [...contexts].entries()) showResult(block, file.contexts[index]);
}

const withoutResults =
  "The results in this notebook belong to another text, and are not shown. Saving it removes them for good.";

/** The file may come from another kind of server, or from a program that knows more languages. */
function languageHere(language: string, sqlDialect: string): string {
  if (language === "ostra" || language === "sql") return sqlDialect;
  return language === "javascript" || language === "typescript" ? language : "text";
}

/** Otherwise the text is divided as if it had been typed, and its results are lost. */
function coversText(blocks: readonly NotebookBlock[], lineCount: number): boolean {
  let next = 1;
  for (const { state } of blocks) {
    if (state.start !== next || state.end < state.start) return false;
    next = state.end + 1;
  }
  return next === lineCount + 1;
}

function showResult({ presentation }: ExecutionContext, { data, state }: NotebookBlock): void {
  const { currentHeight, currentSet, maximizeResultPane, result } = state;
  if (!result) return;
  const maximized = maximizeResultPane === true;
  const render = { currentSet, manualHeight: currentHeight, maximized, showIndexes: true };
  const show = (data: Partial<ResultData>) =>
    presentation.setResult({ ...noResult, ...data }, render);
  const { text: output = [], ...shown } = result;
  if (shown.type === "text") show({ output });
  else if (shown.type !== "resultIds") show({ panel: shown, output });
  else {
    const sets = shown.list.flatMap((resultId) => {
      const packets = (data ?? []).filter((packet) => packet.resultId === resultId);
      return packets.length > 0 ? [setOf(packets, presentation)] : [];
    });
    show({ sets, output });
  }
}

/** A new id keeps the rows apart from those of another notebook from the same file. */
function setOf(
  packets: readonly StoredPacket[],
  owner: ExecutionContext["presentation"],
): ResultSet {
  const { index, options = {}, repeatable = false, schema = "", sql = "", subIndex } = packets[0];
  const set = new ResultSet({ sql, index, subIndex, options, schema, repeatable }, owner);
  set.isFromFile = true;
  for (const {
    caption,
    columns,
    currentPage,
    executionInfo,
    hasMoreRows,
    image,
    rows,
  } of packets) {
    // The table by that name may be another one here: rows can be edited once they are read again.
    const picture = soundImage(image);
    set.add({ rows, columns, executionInfo, hasMoreRows, currentPage, caption, image: picture });
  }
  return set;
}
