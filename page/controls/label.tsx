import type { CSSProperties, ReactNode, RefObject } from "react";
import { classNames, type MessageType, type TextAlignment } from "../base";
import { type AnsiRun, parseAnsiText } from "./ansi-text";
import { type CodeRun, colorizeCode } from "./code-colors";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./label.css";

export interface LabelProperties extends ComponentProperties {
  /** The text. It wins over the children. */
  caption?: ReactNode;
  textAlignment?: TextAlignment;
  quoted?: boolean;
  code?: boolean;
  heading?: boolean;
  wrap?: boolean;
  type?: MessageType;

  /** "ansi" for text with colour escape sequences, otherwise the language to highlight. */
  language?: string;
  htmlFor?: string;
  innerRef?: RefObject<HTMLLabelElement | null>;
}

interface LabelState {
  /** The coloured runs of the last conversion, and what was converted. */
  labelEntries?: ReactNode[];
  converted?: ReactNode;
}

/** Shows text: plain, with terminal colours or highlighted as code. */
export class Label extends ComponentBase<LabelProperties, LabelState> {
  override state: LabelState = {};

  constructor(props: LabelProperties) {
    super(props);

    this.addHandledProperties(
      "caption",
      "textAlignment",
      "quoted",
      "code",
      "heading",
      "wrap",
      "type",
      "language",
      "innerRef",
      "style",
    );
  }

  /** At once: who scrolls to the end of a text needs to know how long it is. */
  static getDerivedStateFromProps(props: LabelProperties, state: LabelState): LabelState | null {
    const content = contentOf(props);
    if (props.language !== "ansi" || state.converted === content) return null;
    return { labelEntries: parseAnsiText(textOf(content)).map(renderRun), converted: content };
  }

  override componentDidMount(): void {
    void this.convertContent();
  }

  override componentDidUpdate(previous: LabelProperties): void {
    if (contentOf(previous) !== contentOf(this.props)) {
      void this.convertContent();
    }
  }

  override render(): ReactNode {
    const { code, heading, innerRef, language, quoted, style } = this.props;
    const { textAlignment, type, wrap } = this.props;
    const { converted, labelEntries } = this.state;

    const content = contentOf(this.props);
    const isAnsi = language === "ansi";
    const isColored = isAnsi || (isCode(language) && converted === content);

    return (
      <label
        ref={innerRef}
        className={this.getEffectiveClassNames([
          isAnsi ? "resultText" : "label",
          this.classFromProperty(type, isAnsi ? ansiClasses : plainClasses),
          this.classFromProperty(quoted, "quote"),
          this.classFromProperty(code, "code"),
          this.classFromProperty(heading, "heading"),
          this.classFromProperty(wrap, "wrap"),
        ])}
        style={{ ...style, textAlign: textAlignment }}
        role={heading ? "heading" : undefined}
        aria-level={heading ? 1 : undefined}
        data-tooltip="expand"
        data-lang={isAnsi ? undefined : language}
        {...this.unhandledProperties}
      >
        {isColored ? labelEntries : content}
      </label>
    );
  }

  private async convertContent(): Promise<void> {
    const { language } = this.props;
    if (!isCode(language)) return;
    const content = contentOf(this.props);
    const runs = await colorizeCode(textOf(content), language);
    // Another text may have come meanwhile.
    if (runs && contentOf(this.props) === content) {
      this.setState({ labelEntries: runs.map(renderCode), converted: content });
    }
  }
}

export interface MessageProperties extends ComponentProperties {
  type?: MessageType;
}

/** Frames a message of a kind, e.g. the error under a form. */
export class Message extends ComponentBase<MessageProperties> {
  constructor(props: MessageProperties) {
    super(props);

    this.addHandledProperties("type");
  }

  override render(): ReactNode {
    return (
      <div
        className={this.getEffectiveClassNames([
          "message",
          this.classFromProperty(this.props.type, messageClasses),
        ])}
        {...this.unhandledProperties}
      >
        {this.props.children}
      </div>
    );
  }
}

const plainClasses = ["error", "warning", "info", "text", "response"];
const ansiClasses = [...plainClasses, "success", "log"];
const messageClasses = ["error", "warning", "info", "response", "interactive"];

function contentOf({ caption, children }: LabelProperties): ReactNode {
  return caption ?? children;
}

function isCode(language?: string): language is string {
  return language !== undefined && language !== "text" && language !== "ansi";
}

/** The text of plain content, which may come in pieces. */
function textOf(content: ReactNode): string {
  if (Array.isArray(content)) return content.map(textOf).join("");
  return typeof content === "boolean" ? "" : String(content ?? "");
}

function renderRun(run: AnsiRun, index: number): ReactNode {
  const has = (decoration: AnsiRun["decorations"][number]) => run.decorations.includes(decoration);
  const foreground = run.foreground && `rgba(${run.foreground})`;
  const background = run.background && `rgba(${run.background})`;
  const colors = has("reverse")
    ? {
        color: background ?? "var(--editor-background)",
        backgroundColor: foreground ?? "var(--editor-foreground)",
      }
    : { color: foreground, backgroundColor: background };

  const style: CSSProperties = {
    ...colors,
    fontWeight: has("bold") ? "bold" : undefined,
    fontStyle: has("italic") ? "italic" : undefined,
    textDecoration:
      classNames(has("underline") && "underline", has("strikethrough") && "line-through") ||
      undefined,
    opacity: has("dim") ? 0.7 : undefined,
    display: has("hidden") ? "none" : undefined,
  };

  return (
    <span
      key={index}
      className={classNames(has("bold") && "ansi-bold", has("blink") && "blink") || undefined}
      style={style}
      data-tooltip="inherit"
    >
      {piecesOf(run.content)}
    </span>
  );
}

/**
 * Browsers need minutes to break a line of some million characters, as of a table printed as JSON, and
 * a second for pieces of it that are laid out by themselves. Copied, they are one line again.
 */
function piecesOf(text: string): ReactNode[] {
  return text.split(/^([^\n]{20000}[^\n]*)/m).map((part, index) =>
    index % 2 === 0
      ? part
      : part.match(/.{1,20000}/gsu)!.map((piece, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no other name
          <span key={place} className="linePiece" data-tooltip="inherit">
            {piece}
          </span>
        )),
  );
}

function renderCode({ color, content }: CodeRun, index: number): ReactNode {
  return (
    <span key={index} style={{ color }} data-tooltip="inherit">
      {content}
    </span>
  );
}
