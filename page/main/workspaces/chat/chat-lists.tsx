import type { ReactNode } from "react";
import {
  type CellComponent,
  cellButton,
  cellElement,
  IconGlyph,
  TreeGrid,
} from "../../../controls";
import type { ChatOptions } from "./chat-options";

type History = NonNullable<ChatOptions["chatHistory"]>;
type Documents = NonNullable<ChatOptions["documents"]>;

const options = { layout: "fitColumns", rowHeight: 20 } as const;

function text(cell: CellComponent): HTMLElement {
  const element = cellElement("ellipsis", String(cell.getValue() ?? ""));
  element.dataset.tooltip = String(cell.getValue() ?? "");
  return element;
}

/** The conversation so far. What is removed no longer goes with the next question. */
export function HistoryList(properties: {
  history: History;
  onRemove(chatQueryId: string): void;
}): ReactNode {
  const { history, onRemove } = properties;
  const message = (cell: CellComponent) =>
    cellElement(
      "cellContent chatMessage",
      text(cell),
      cellButton({
        icon: IconGlyph.Close,
        label: "Remove from the history",
        tooltip: "Remove from the history",
        onPress: () => onRemove((cell.getData() as History[number]).chatQueryId),
      }),
    );
  return (
    <TreeGrid
      aria-label="Chat History"
      tableData={history}
      columns={[
        { title: "User", field: "userMessage", formatter: message },
        { title: "Chatbot", field: "chatBotMessage", formatter: message },
      ]}
      options={{ ...options, index: "chatQueryId" }}
    />
  );
}

/** What the last answer was made from. */
export function DocumentList({ documents }: { documents: Documents }): ReactNode {
  return (
    <TreeGrid
      aria-label="Documents"
      tableData={documents.map((document, position) => ({ ...document, id: String(position) }))}
      columns={[
        { title: "Title", field: "title", formatter: text },
        { title: "Segment", field: "segment", formatter: text },
      ]}
      options={options}
    />
  );
}
