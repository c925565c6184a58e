import { Component, createRef, type ReactNode } from "react";
import { classNames, sleep } from "../../base";
import { Button, Icon, IconGlyph } from "../../controls";
import { requisitions } from "../../messaging";
import "./log-box.css";

interface LogBoxProperties {
  title: string;
  /** When open. */
  height: number;
  collapsedText: string;
  /** The list may grow from one drawing to the next. */
  lines: readonly string[];
}

interface LogBoxState {
  isExpanded: boolean;
  copyCaption: string;
  scrollTop: number;
}

const lineHeight = 18;

/** The log of a task. Only the lines in view are drawn: there can be hundreds of thousands. */
export class LogBox extends Component<LogBoxProperties, LogBoxState> {
  override state: LogBoxState = { isExpanded: false, copyCaption: "Copy", scrollTop: 0 };

  private readonly bodyRef = createRef<HTMLDivElement>();
  private followsEnd = true;

  override componentDidUpdate(): void {
    const body = this.bodyRef.current;
    if (this.state.isExpanded && this.followsEnd && body) body.scrollTop = body.scrollHeight;
  }

  override render(): ReactNode {
    const { collapsedText, height, title } = this.props;
    const { copyCaption, isExpanded } = this.state;
    return (
      <div className="log-box-frame">
        <div className="log-box-header">
          <button
            type="button"
            className="log-box-toggle"
            aria-expanded={isExpanded}
            onClick={() => this.setState({ isExpanded: !isExpanded })}
          >
            <Icon src={isExpanded ? IconGlyph.ChevronDown : IconGlyph.ChevronRight} />
            <span className="log-box-caption">{title}</span>
          </button>
          <Button
            className="log-box-copy-btn"
            caption={copyCaption}
            data-tooltip="Copy log content to clipboard"
            onClick={this.copy}
          />
        </div>
        <div
          ref={this.bodyRef}
          className={classNames("log-box", !isExpanded && "collapsed")}
          style={{ height: isExpanded ? height : 20 }}
          onScroll={this.handleScroll}
        >
          {isExpanded ? this.renderLines() : collapsedText}
        </div>
      </div>
    );
  }

  private renderLines(): ReactNode {
    const { height, lines } = this.props;
    const spare = 20;
    const first = Math.max(0, Math.floor(this.state.scrollTop / lineHeight) - spare);
    const count = Math.ceil(height / lineHeight) + 2 * spare;
    return (
      <div style={{ height: lines.length * lineHeight }}>
        <div style={{ transform: `translateY(${first * lineHeight}px)` }}>
          {lines.slice(first, first + count).map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a log only grows at its end.
            <LogEntry key={first + index} line={line} />
          ))}
        </div>
      </div>
    );
  }

  private handleScroll = (): void => {
    const { clientHeight, scrollHeight, scrollTop } = this.bodyRef.current!;
    this.followsEnd = scrollTop + clientHeight > scrollHeight - lineHeight;
    if (this.state.isExpanded) this.setState({ scrollTop });
  };

  private copy = async (): Promise<void> => {
    const copied = await requisitions.writeToClipboard(this.props.lines.join("\n")).then(
      () => true,
      () => false,
    );
    this.setState({ copyCaption: copied ? "Copied" : "Failed to copy" });
    await sleep(2000);
    this.setState({ copyCaption: "Copy" });
  };
}

function LogEntry({ line }: { line: string }): ReactNode {
  const [, indent, level, rest] = /^(\s*)(ERROR|WARNING|NOTE)(.*)$/s.exec(line) ?? [];
  return (
    <div className="log-entry">
      {level ? (
        <>
          {indent}
          <span className={`log-${level.toLowerCase()}`}>{level}</span>
          {rest}
        </>
      ) : (
        line
      )}
    </div>
  );
}
