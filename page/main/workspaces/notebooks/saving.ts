import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import type { EditorState } from "../../editor/editor-model";
import { incomplete, type ResultSet } from "../../results/result-set";
import {
  type NotebookBlock,
  type NotebookResult,
  type StoredPacket,
  writeNotebook,
} from "./notebook-file";

/**
 * The text of a notebook with all that its blocks have answered, as a file holds it; perhaps with only the
 * first packets of each result.
 */
export async function notebookText(
  caption: string,
  state: EditorState,
  mostPackets?: number,
): Promise<string> {
  const { model, options, viewState } = state;
  // All as it is now: while rows are read, the user may type on, run a block again or close the tab.
  const content = model.getValue();
  const blocks = Array.from(model.executionContexts ?? [], recordOf);
  const contexts = await Promise.all(
    blocks.map(async ({ sets, state }): Promise<NotebookBlock> => {
      const data = await Promise.all(sets.map((set) => packetsOf(set, mostPackets)));
      return { state, data: data.flat() };
    }),
  );
  return writeNotebook({ caption, content, options, viewState, contexts });
}

function recordOf(block: ExecutionContext) {
  const { endLine: end, language, presentation, startLine: start } = block;
  const { currentHeight, currentSet, data, maximizedResult } = presentation;
  const state: NotebookBlock["state"] = {
    start,
    end,
    language,
    result: resultOf(block),
    currentHeight,
    currentSet,
    maximizeResultPane: maximizedResult || undefined,
    statements: spansOf(block),
  };
  return { state, sets: data.sets };
}

function resultOf({ presentation }: ExecutionContext): NotebookResult | undefined {
  const { output, panel, sets } = presentation.data;
  if (panel) return output.length > 0 ? { ...panel, text: output } : panel;
  if (sets.length === 0) return output.length > 0 ? { type: "text", text: output } : undefined;
  const shown = [...sets, ...output].flatMap(({ resultId }) => resultId ?? []);
  return { type: "resultIds", list: [...new Set(shown)], text: output };
}

function spansOf(block: ExecutionContext): NotebookBlock["state"]["statements"] {
  if (!(block instanceof SQLExecutionContext)) return [];
  let start = 0;
  return block.statements.map(({ content, delimiter, length, state }) => {
    const span = { start, length };
    start += length;
    return { delimiter, span, contentStart: span.start + content, state };
  });
}

async function packetsOf(set: ResultSet, most?: number): Promise<StoredPacket[]> {
  // The last rows can arrive while the others are read.
  const hasEnded = set.executionInfo !== undefined || set.image !== undefined;
  const stored = await set.readPackets(most && most + 1);
  const packets = stored.slice(0, most);
  const isComplete = hasEnded && packets.length === stored.length;
  const { caption, columns, currentPage, hasMoreRows, image, origin } = set;
  const { fullTableName, readOnlyTitles, resultId } = set;
  const { executionInfo, updatable } = isComplete ? set : incomplete(packets.flat().length);
  const { index, options, repeatable, schema, sql, subIndex } = origin;
  const viewType = image && "image";
  return packets.map((rows, position) => ({
    tabId: set.tabId,
    resultId,
    rows,
    ...(position === 0 && { columns }),
    ...(position === packets.length - 1 && { executionInfo }),
    ...{ hasMoreRows, currentPage, index, subIndex, sql, options, schema, repeatable },
    ...{ updatable, fullTableName, readOnlyTitles, viewType, image, caption },
  }));
}
