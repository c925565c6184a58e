import { Component, createRef, type ReactNode } from "react";

interface LongListProperties {
  count: number;
  /** In pixels, the same for all. */
  entryHeight: number;
  renderEntry(index: number): ReactNode;
}

/** Up to this length a list is drawn as a whole. */
const shortLength = 100;

/** How many entries are drawn of a longer one, and how many of them before those in view. */
const drawnLength = 60;
const drawnBefore = 20;

/** The entries of the element around it, which scrolls. Of a long list only those in view are drawn. */
export class LongList extends Component<LongListProperties, { first: number }> {
  override state = { first: 0 };

  /** Stands for the entries before those that are drawn. */
  private readonly startRef = createRef<HTMLDivElement>();

  override componentDidMount(): void {
    this.area?.addEventListener("scroll", this.follow, { passive: true });
  }

  override componentWillUnmount(): void {
    this.area?.removeEventListener("scroll", this.follow);
  }

  /** Scrolls an entry into view, drawn or not. */
  reveal(index: number): void {
    const { area } = this;
    const { entryHeight } = this.props;
    if (!area || index < 0) return;

    const { clientHeight, scrollTop } = area;
    const top = this.startRef.current!.offsetTop + index * entryHeight;
    area.scrollTop = Math.min(Math.max(scrollTop, top + entryHeight - clientHeight), top);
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

  private get area(): HTMLElement | null | undefined {
    return this.startRef.current?.parentElement;
  }

  private readonly follow = (): void => {
    const first = Math.floor((this.area?.scrollTop ?? 0) / this.props.entryHeight) - drawnBefore;
    // Some entries are drawn to spare, so not every step needs a drawing.
    if (this.props.count > shortLength && Math.abs(first - this.state.first) > drawnBefore / 2) {
      this.setState({ first });
    }
  };
}
