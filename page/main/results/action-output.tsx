import {
  type ClipboardEvent,
  Component,
  type CSSProperties,
  createRef,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
} from "react";
import type { MessageType } from "../../base";
import { CopyButton, JsonView, Label } from "../../controls";
import { JsonParser, requisitions } from "../../messaging";
import { linkKeys } from "./link-keys";
import "./action-output.css";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    editorSelectStatement: { contextId: string; statementIndex: number };
  }
}

/** A text that a block has answered: a message, an error, printed values. */
export interface ResultTextItem {
  type?: MessageType;
  content: string;
  /** Position of the statement in its block, from 0. */
  index?: number;
  subIndex?: number;
  resultId?: string;
  /** "ansi" when not given. */
  language?: string;
  tooltip?: string;
  /** Stands there while there is no content. */
  placeholder?: string;
}

export interface ActionOutputProperties {
  output: readonly ResultTextItem[];
  contextId?: string;
  /** Numbers the statements, when there are several items. */
  showIndexes?: boolean;
}

/** The text output of a block. A click on a text leads to the statement that it comes from. */
export class ActionOutput extends Component<ActionOutputProperties> {
  private readonly hostRef = createRef<HTMLDivElement>();
  /** Below a block, the texts are there before their place is. */
  private readonly firstSize = new ResizeObserver(([{ target }]) => {
    if (target.clientHeight === 0) return;
    this.firstSize.disconnect();
    this.showLast();
  });
  /** Where the pointer went down to select text. */
  private selectionStart?: { node: Node; offset: number };

  override componentDidMount(): void {
    this.showLast();
    this.firstSize.observe(this.boxes.at(-1)!);
  }

  override componentWillUnmount(): void {
    this.firstSize.disconnect();
  }

  override componentDidUpdate({ output }: ActionOutputProperties): void {
    const { output: current } = this.props;
    const lengthOf = (items: readonly ResultTextItem[]) => items.at(-1)?.content.length;
    if (output.length !== current.length) this.showLast();
    else if (lengthOf(output) !== lengthOf(current)) this.showEnd();
  }

  override render(): ReactNode {
    const { output, showIndexes = false } = this.props;
    const isNumbered = showIndexes && output.length > 1;
    // The last number is the longest one: "#1000: ".
    const { index: last = 0 } = output.findLast(({ index = -1 }) => index >= 0) ?? {};
    const numberWidth = `${Math.max(5, String(last + 1).length + 3)}ch`;
    return (
      <div className="actionOutput" onCopy={this.copy} onKeyDown={this.typeOn}>
        <div
          ref={this.hostRef}
          className="outputRows"
          role="group"
          aria-label="Output"
          tabIndex={0}
          style={{ "--number-width": numberWidth } as CSSProperties}
          onPointerDown={this.startSelection}
          onPointerMove={this.extendSelection}
          onPointerUp={this.endSelection}
          onLostPointerCapture={this.endSelection}
          // The browser would carry off what is being marked, and drop it into the code around.
          onDragStart={(event) => event.preventDefault()}
        >
          {Array.from({ length: Math.ceil(output.length / partLength) }, (_, part) => {
            const first = part * partLength;
            const items = output.slice(first, first + partLength);
            return (
              <OutputPart key={first} {...{ items, isNumbered }} renderText={this.renderText} />
            );
          })}
        </div>
        {output.some(({ content }) => content) && (
          // The keys copy without it.
          <CopyButton tabIndex={-1} value={this.copiedText} />
        )}
      </div>
    );
  }

  private readonly renderText = (item: ResultTextItem, index?: number): ReactNode => {
    const { content, language = "ansi", placeholder, tooltip, type } = item;
    if (placeholder && !content) return <p className="placeholder">{placeholder}</p>;
    const json = jsonOf(content);
    if (json !== undefined) return <JsonView json={json} />;
    const isLink = index !== undefined;
    return (
      <Label
        className={isLink ? "clickable" : ""}
        id={isLink ? String(index) : undefined}
        role={isLink ? "link" : undefined}
        tabIndex={isLink ? 0 : -1}
        type={type}
        language={language}
        caption={content}
        data-tooltip={tooltip}
        wrap
        onClick={() => isLink && this.selectStatement(index)}
        {...(isLink && linkKeys(() => this.selectStatement(index)))}
      />
    );
  };

  private selectStatement(statementIndex: number): void {
    // Who has just marked some text wants to copy it.
    if (this.markedText) return;
    const { contextId = "" } = this.props;
    void requisitions.execute("editorSelectStatement", { contextId, statementIndex });
  }

  /** Of a text that is longer than the box, the beginning. */
  private showLast(): void {
    const last = this.hostRef.current!.lastElementChild?.lastElementChild;
    if (!last) return;
    for (const box of this.boxes) {
      const top = last.getBoundingClientRect().top - rowsPadding;
      box.scrollTop += top - box.getBoundingClientRect().top;
    }
  }

  private showEnd(): void {
    for (const box of this.boxes) box.scrollTop = box.scrollHeight;
  }

  /** What scrolls: the rows or, below a block, the box around them. The notebook stays where it is. */
  private get boxes(): Element[] {
    const rows = this.hostRef.current!;
    return [rows, rows.closest(".scrolled")].filter((box) => box !== null);
  }

  /** Not what is marked elsewhere, as in the editor. */
  private get markedText(): string {
    const selection = document.getSelection();
    const isOwn = selection && this.hostRef.current!.contains(selection.anchorNode);
    return isOwn ? selection.toString() : "";
  }

  /** As the user sees it. For that, rows out of view are laid out, too: they would be left out. */
  private get allText(): string {
    const host = this.hostRef.current!;
    host.classList.add("copied");
    const rows = host.querySelectorAll<HTMLElement>(".outputRow");
    // biome-ignore lint/performance/useDomNodeTextContent: only the layout of a tree has line breaks
    const texts = Array.from(rows, (row) => row.innerText.replace(/\n$/, ""));
    host.classList.remove("copied");
    return texts.join("\n");
  }

  private readonly copiedText = (): string => {
    const text = this.markedText || this.allText;
    // A number stands in a column of its own.
    return text.replaceAll("\u00a0", " ").replaceAll(/^(#\d+: )\n/gm, "$1");
  };

  private readonly copy = (event: ClipboardEvent): void => {
    event.clipboardData.setData("text/plain", this.copiedText());
    event.preventDefault();
  };

  /** Nothing can be typed here, and who has marked a word goes on in the text. Space scrolls. */
  private readonly typeOn = ({ altKey, ctrlKey, key, metaKey }: KeyboardEvent): void => {
    if (key.length > 1 || key === " " || altKey || ctrlKey || metaKey) return;
    void requisitions.execute("editorTakeKeys");
  };

  // The code editor around the output keeps the browser from selecting by itself.

  private readonly startSelection = (event: PointerEvent<HTMLDivElement>): void => {
    const place = document.caretPositionFromPoint(event.clientX, event.clientY);
    if (event.buttons !== 1 || !place) return;
    this.selectionStart = { node: place.offsetNode, offset: place.offset };
    document.getSelection()?.collapse(place.offsetNode, place.offset);
  };

  private readonly extendSelection = (event: PointerEvent<HTMLDivElement>): void => {
    const place = document.caretPositionFromPoint(event.clientX, event.clientY);
    const { selectionStart: start } = this;
    if (!start || !place || !event.currentTarget.contains(place.offsetNode)) return;
    if (place.offsetNode === start.node && place.offset === start.offset) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const selection = document.getSelection();
    selection?.setBaseAndExtent(start.node, start.offset, place.offsetNode, place.offset);
  };

  private readonly endSelection = (): void => {
    this.selectionStart = undefined;
  };
}

/** In pixels. */
const rowsPadding = 4;
const lineHeight = 18;

const partLength = 100;

interface OutputPartProperties {
  items: readonly ResultTextItem[];
  isNumbered: boolean;
  renderText(item: ResultTextItem, index?: number): ReactNode;
}

/** Some texts of many. A long script adds to the last part alone: all others are neither drawn nor laid out again. */
class OutputPart extends Component<OutputPartProperties> {
  override shouldComponentUpdate({ isNumbered, items }: OutputPartProperties): boolean {
    const { props } = this;
    const isSame = (item: ResultTextItem, position: number) => item === props.items[position];
    return (
      isNumbered !== props.isNumbered || items.length !== props.items.length || !items.every(isSame)
    );
  }

  override render(): ReactNode {
    const { isNumbered, items, renderText } = this.props;
    const containIntrinsicHeight = `auto ${items.length * lineHeight}px`;
    return (
      <div className="outputPart" style={{ containIntrinsicHeight }}>
        {items.map((item, position) => {
          const index = item.index !== undefined && item.index >= 0 ? item.index : undefined;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: texts are only added
            <div key={position} className="outputRow">
              {isNumbered && index !== undefined && (
                <Label className="statementIndex" caption={`#${index + 1}: `} />
              )}
              {renderText(item, index)}
            </div>
          );
        })}
      </div>
    );
  }
}

/** In characters. The tree of a longer text would keep the window busy for seconds. */
const longestTree = 500_000;

/** Read with all digits of big numbers. */
function jsonOf(content: string): unknown {
  if (content.length > longestTree || !/^\s*\{/.test(content)) return undefined;
  try {
    return JsonParser.parseJson(content);
  } catch {
    return undefined;
  }
}
