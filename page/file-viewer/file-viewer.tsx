import { Component, createRef, type ReactNode } from "react";
import type { FileViewerContent, FileViewerReadRequest } from "../../protocol/page-bridges";
import { type Command, commandButtons } from "../app/commands/commands";
import { errorText } from "../base";
import { IconButton, IconGlyph, Search } from "../controls";
import {
  addEarlier,
  addLatest,
  type FilePart,
  nothingRead,
  requestEarlier,
  requestLatest,
} from "./file-part";
import { findText } from "./find-text";
import { partText } from "./size-texts";
import "./file-viewer.css";

interface FileViewerState {
  held: FilePart;
  isReading: boolean;
  query: string;
  /** Stands in place of what is known about the file. */
  message?: string;
  wrapLines: boolean;
}

const commands: readonly Command<FileViewer>[] = [
  {
    id: "loadEarlier",
    title: "Load Earlier",
    icon: IconGlyph.ArrowUp,
    isEnabled: ({ state }) => !state.isReading && state.held.offset > 0,
    run: (viewer) => viewer.loadEarlier(),
  },
  {
    id: "refresh",
    title: "Refresh",
    icon: IconGlyph.Refresh,
    isEnabled: ({ state }) => !state.isReading,
    run: (viewer) => viewer.refresh(),
  },
  {
    id: "toggleLineWrap",
    title: "Toggle Line Wrap",
    icon: IconGlyph.WordWrap,
    isChecked: ({ state }) => state.wrapLines,
    run: (viewer) => viewer.toggleLineWrap(),
  },
  {
    id: "showInFolder",
    title: "Show in Folder",
    icon: IconGlyph.GoToFile,
    run: () => window.fileViewer?.browse(),
  },
];

/** Shows the end of a text file, and as much before it as the user asks for. */
export class FileViewer extends Component<object, FileViewerState> {
  override state: FileViewerState = {
    held: nothingRead,
    isReading: false,
    query: "",
    wrapLines: false,
  };

  private readonly textRef = createRef<HTMLTextAreaElement>();
  private matchPosition = -1;

  override componentDidMount(): void {
    void this.refresh();
  }

  override render(): ReactNode {
    const { held, isReading, message, query, wrapLines } = this.state;

    return (
      <div className="vyr fileViewer">
        <div className="fileViewerToolbar">
          <Search
            className="fileViewerSearch"
            values={{ value: query }}
            onChange={(_event, _props, { value }) => this.changeQuery(value)}
            onConfirm={this.findNext}
          />
          <IconButton icon={IconGlyph.Search} tooltip="Search" onClick={this.findNext} />
          <div className="fileViewerActions">{commandButtons(commands, this)}</div>
        </div>
        <textarea
          ref={this.textRef}
          className="fileViewerContent fixedScrollbar"
          aria-label="Text of the file"
          readOnly
          spellCheck={false}
          wrap={wrapLines ? "soft" : "off"}
          value={held.content}
          // The search has taken the focus from its field to the match.
          onKeyDown={({ key }) => key === "Enter" && this.findNext()}
        />
        <div className="fileViewerStatus" role="status">
          {isReading ? "Loading..." : (message ?? partText(held))}
        </div>
      </div>
    );
  }

  /** Adds what was appended to the file, and goes to its end. */
  async refresh(): Promise<void> {
    const { held, isReading } = this.state;
    if (isReading) return;

    this.setState({ isReading: true });
    const answer = await readFile(requestLatest(held));
    this.matchPosition = -1;
    if (answer.error) {
      this.setState({ held: nothingRead, isReading: false, message: answer.error });
      return;
    }
    document.title = answer.fileName || "File Viewer";
    this.setState(
      { held: addLatest(held, answer), isReading: false, message: undefined },
      this.goToEnd,
    );
  }

  async loadEarlier(): Promise<void> {
    const { held, isReading } = this.state;
    if (isReading || held.offset <= 0) return;

    this.setState({ isReading: true });
    const answer = await readFile(requestEarlier(held));
    if (answer.error) {
      this.setState({ isReading: false, message: answer.error });
      return;
    }
    this.matchPosition = -1;
    const grown = addEarlier(held, answer);
    if (!grown) {
      this.setState({ held: nothingRead, isReading: false }, () => void this.refresh());
      return;
    }
    const text = this.textRef.current;
    const below = text ? text.scrollHeight - text.scrollTop : 0;
    this.setState({ held: grown, isReading: false, message: undefined }, () => {
      // What was in view stays there.
      if (text) text.scrollTop = text.scrollHeight - below;
    });
  }

  toggleLineWrap(): void {
    this.setState(({ wrapLines }) => ({ wrapLines: !wrapLines }));
  }

  private changeQuery(query: string): void {
    this.matchPosition = -1;
    this.setState({ query, message: undefined });
  }

  private findNext = (): void => {
    const { held, query } = this.state;
    if (query === "") {
      this.matchPosition = -1;
      this.setState({ message: undefined }, this.goToEnd);
      return;
    }
    const from = this.matchPosition < 0 ? 0 : this.matchPosition + query.length;
    const position = findText(held.content, query, from);
    this.matchPosition = position;
    if (position < 0) {
      this.setState({ message: "No matches" });
      return;
    }
    this.setState({ message: `Match at character ${position + 1}` });
    this.showMatch(position, position + query.length);
  };

  private showMatch(start: number, end: number): void {
    const text = this.textRef.current;
    if (!text) return;
    text.focus();
    text.setSelectionRange(start, end);
    text.scrollTop = topOfRow(text, start) - 2 * rowHeight(text);
  }

  private goToEnd = (): void => {
    const text = this.textRef.current;
    if (!text) return;
    text.focus();
    text.setSelectionRange(text.value.length, text.value.length);
    text.scrollTop = text.scrollHeight;
  };
}

const rowHeight = (text: HTMLTextAreaElement) =>
  Number.parseFloat(getComputedStyle(text).lineHeight);

/** How far below the top of the text a position is shown. */
function topOfRow(text: HTMLTextAreaElement, position: number): number {
  const before = text.value.slice(0, position);
  if (text.wrap === "off") return (before.split("\n").length - 1) * rowHeight(text);

  // Only the browser knows how it wraps lines.
  const measure = text.cloneNode() as HTMLTextAreaElement;
  measure.value = before;
  measure.className += " measuring";
  measure.style.width = `${text.clientWidth}px`;
  text.after(measure);
  const height = measure.scrollHeight;
  measure.remove();
  const { paddingBottom, paddingTop } = getComputedStyle(text);
  return (
    height - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom) - rowHeight(text)
  );
}

async function readFile(request: FileViewerReadRequest): Promise<FileViewerContent> {
  const problem = "Unable to read file.";
  try {
    return (await window.fileViewer?.read(request)) ?? { error: problem };
  } catch (error) {
    return { error: errorText(error) || problem };
  }
}
