import { Component, createRef, type ReactNode } from "react";
import { AboutHost } from "../../results/about-host";
import { ActionOutput } from "../../results/action-output";
import { ChatHost } from "../../results/chat-host";
import { GraphHost } from "../../results/graphs/graph-host";
import { type ResultHandlers, ResultTabView } from "../../results/result-tab-view";
import type { PresentationInterface } from "./presentation-interface";
import { kindOf } from "./result-data";
import { resultHeights } from "./result-height";
import type { ResultZone } from "./result-zone";
import "./result-area.css";

interface ResultAreaProperties {
  presentation: PresentationInterface;
  /** For a result between the blocks of a text. */
  zone?: ResultZone;
  resultHandlers: ResultHandlers;
}

/** Draws what a block has answered. */
export class ResultArea extends Component<ResultAreaProperties> {
  private readonly contentRef = createRef<HTMLDivElement>();
  private unsubscribe?: () => void;

  override componentDidMount(): void {
    this.unsubscribe = this.props.presentation.subscribe(() => this.forceUpdate());
    this.componentDidUpdate();
  }

  override componentDidUpdate(): void {
    const { zone } = this.props;
    zone?.observe(this.fitsContent ? this.contentRef.current : null);
    zone?.updateHeight();
  }

  override componentWillUnmount(): void {
    this.unsubscribe?.();
  }

  override render(): ReactNode {
    return (
      <div className="resultArea">
        <div ref={this.contentRef} className={this.fitsContent ? "" : "fill"}>
          {this.renderContent()}
        </div>
      </div>
    );
  }

  private get fitsContent(): boolean {
    const { currentHeight, data } = this.props.presentation;
    const kind = kindOf(data);
    return kind !== undefined && currentHeight === undefined && !!resultHeights[kind].fitsContent;
  }

  private renderContent(): ReactNode {
    const { presentation, resultHandlers, zone } = this.props;
    const { currentSet, data, showIndexes } = presentation;
    const kind = kindOf(data);
    const { panel } = data;
    if (panel?.type === "graphData") return <GraphHost options={panel.options} />;
    if (panel?.type === "chat") return <ChatHost {...panel} />;
    if (panel?.type === "about") return <AboutHost {...panel} />;
    if (kind === "text" && zone) return <ActionOutput {...{ output: data.output, showIndexes }} />;
    if (!kind) return null;
    return (
      <ResultTabView
        {...resultHandlers}
        resultSets={data}
        currentSet={data.sets.length > 0 ? currentSet : 0}
        hideTabs={zone ? "single" : "never"}
        onSelectTab={(selected) => presentation.show({ currentSet: selected })}
        onRemoveResult={(resultId) => void presentation.clearResult(resultId)}
      />
    );
  }
}
