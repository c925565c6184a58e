import { Component, createRef, type ReactNode, type RefObject } from "react";

interface LongListProperties {
  count: number;
  /** In pixels, the same for all. */
  entryHeight: number;
  /** What scrolls the entries. */
  area: RefObject<HTMLElement | null>;
  renderEntry(index: number): ReactNode;
}

/** Up to this length a list is drawn as a whole. */
const shortLength = 100;

/** How many entries are drawn of a longer one, and how many of them before those in view. */
const drawnLength = 60;
const drawnBefore = 20;

/** Entries below each other. Of a long list only those in view are drawn. */
export class LongList extends Component<LongListProperties, { first: number }> {
  override state = { first: 0 };

  /** Stands for the entries before those that are drawn. */
  private readonly startRef = createRef<HTMLDivElement>();

  override componentDidMount(): void {
    this.props.area.current?.addEventListener("scroll", this.follow, { passive: true });
  }

  override componentWillUnmount(): void {
    this.props.area.current?.removeEventListener("scroll", this.follow);
  }

  /** Scrolls an entry into view, drawn or not. */
  reveal(index: number): void {
    const { area, entryHeight } = this.props;
    if (!area.current || !this.startRef.current || index < 0) return;

    const { clientHeight, scrollTop } = area.current;
    const top = this.startRef.current.offsetTop + index * entryHeight;
    area.current.scrollTop = Math.min(Math.max(scrollTop, top + entryHeight - clientHeight), top);
    this.follow();
  }

  override render(): ReactNode {
    const { count, entryHeight, renderEntry } = this.props;
    const length = count <= shortLength ? count : drawnLength;
    const first = Math.max(0, Math.min(this.state.first, count - length));
    const heightOf = (entries: number) => ({ flex: "0 0 auto", height: entries * entryHeight });

    return (
      <>
        <div ref={this.startRef} style={heightOf(first)} />
        {Array.from({ length }, (_, position) => renderEntry(first + position))}
        <div style={heightOf(count - first - length)} />
      </>
    );
  }

  private readonly follow = (): void => {
    const { area, entryHeight } = this.props;
    const first = Math.floor((area.current?.scrollTop ?? 0) / entryHeight) - drawnBefore;
    // Some entries are drawn to spare, so not every step needs a drawing.
    if (Math.abs(first - this.state.first) > drawnBefore / 2) {
      this.setState({ first });
    }
  };
}
