import { Component, createRef, type ReactNode } from "react";
import { MessageType } from "../../../base";
import type { ResultSet } from "../../results/result-set";
import { ResultTabView } from "../../results/result-tab-view";
import type { PresentationInterface } from "./presentation-interface";
import { kindOf } from "./result-data";
import { resultHeights } from "./result-height";
import type { ResultZone } from "./result-zone";
import "./result-area.css";

interface ResultAreaProperties {
  presentation: PresentationInterface;
  /** For a result between the blocks of a text. */
  zone?: ResultZone;
  onCommitChanges(set: ResultSet): Promise<void>;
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
    const { onCommitChanges, presentation } = this.props;
    const { output, sets } = presentation.data;
    if (sets.length > 0) {
      return <ResultTabView results={presentation} onCommitChanges={onCommitChanges} />;
    }
    return (
      <div className="outputHost">
        {output.map(({ content, type }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: texts are only ever added.
          <pre key={index} className={MessageType[type]?.toLowerCase()}>
            {content}
          </pre>
        ))}
      </div>
    );
  }
}
