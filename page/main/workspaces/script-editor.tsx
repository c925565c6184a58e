import { Component, createRef, type ReactNode } from "react";
import { Lifetime, MessageType } from "../../base";
import { Orientation, SplitContainer } from "../../controls";
import { requisitions } from "../../messaging";
import { ResultArea } from "../editor/results/result-area";
import { kindOf } from "../editor/results/result-data";
import { ResultTabView } from "../results/result-tab-view";
import type { EditorDocument } from "./editor-document";
import { caretText } from "./editor-status";
import { EditorView } from "./editor-view";
import "./script-editor.css";

/** A text that runs as one block, with its results in a pane below. */
export class ScriptEditor extends Component<{ document: EditorDocument }, { height: number }> {
  override state = { height: Number.POSITIVE_INFINITY };

  private readonly lifetime = new Lifetime();
  private readonly splitRef = createRef<HTMLDivElement>();

  override componentDidMount(): void {
    const split = this.splitRef.current!;
    const measure = () => split.clientHeight > 0 && this.setState({ height: split.clientHeight });
    const observer = new ResizeObserver(measure);
    observer.observe(split);
    // At once: the end of a long text would scroll less far in a pane that is still too high.
    measure();
    this.lifetime.own(
      () => observer.disconnect(),
      this.presentation.subscribe(() => this.forceUpdate()),
    );
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { document } = this.props;
    const { currentHeight = 300, maximizedResult: isMaximized } = this.presentation;
    // In a small or zoomed window, the status line would else lie below its edge. The rows need more
    // of what there is than the text: they stand between tabs, captions and buttons.
    const smallest = (part: number) => Math.min(200, this.state.height * part);
    const text = (
      <EditorView document={document} languageText={() => document.state.model.getLanguageId()} />
    );
    return (
      <SplitContainer
        innerRef={this.splitRef}
        className="scriptEditor"
        orientation={Orientation.TopDown}
        splitterSize={24}
        panes={[
          {
            id: "editorPane",
            minSize: isMaximized ? 0 : smallest(1 / 3),
            initialSize: isMaximized ? 0 : undefined,
            stretch: !isMaximized,
            resizable: !isMaximized,
            splitterPlacement: "after",
            splitterClassName: "scriptEditorStatusbarSash",
            splitterContent: <CaretStatus document={document} />,
            content: text,
          },
          {
            id: "resultPane",
            minSize: smallest(1 / 2),
            initialSize: currentHeight,
            stretch: isMaximized,
            content: this.renderResult(),
          },
        ]}
        onPaneResized={([, { currentSize }]) => {
          this.presentation.currentHeight = currentSize;
        }}
      />
    );
  }

  private get presentation() {
    return this.props.document.contexts.last.presentation;
  }

  private renderResult(): ReactNode {
    const { presentation } = this;
    const { contexts, resultHandlers, runner } = this.props.document;
    if (runner.isBusy || kindOf(presentation.data)) {
      return <ResultArea contextId={contexts.last.id} {...{ presentation, resultHandlers }} />;
    }
    return (
      <ResultTabView
        {...resultHandlers}
        resultSets={noResult}
        hideTabs="never"
        onSelectTab={() => {}}
        onRemoveResult={() => {}}
      />
    );
  }
}

const placeholder = "Results appear here. Ctrl+Enter runs the script.";
const noResult = { sets: [], output: [{ type: MessageType.Text, content: "", placeholder }] };

/** Lies on the sash between the text and its results. */
class CaretStatus extends Component<{ document: EditorDocument }> {
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    this.lifetime.own(
      requisitions.register("editorCaretMoved", () => {
        this.forceUpdate();
        return false;
      }),
    );
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { cursorPosition } = this.props.document.contexts;
    return <div id="scriptEditorEmbeddedStatusbar">{caretText(cursorPosition)}</div>;
  }
}
