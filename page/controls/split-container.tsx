import {
  cloneElement,
  createRef,
  type KeyboardEvent,
  type PointerEvent,
  type ReactElement,
  type ReactNode,
  type RefObject,
} from "react";
import { classNames } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Divider } from "./divider";
import { ContentAlignment, Orientation } from "./layout";
import { layOutPanes, moveSash, type PaneRecord } from "./split-layout";
import "./split-container.css";

export type { PaneRecord } from "./split-layout";

export interface SplitPane {
  id?: string;
  content?: ReactNode;
  initialSize?: number;
  minSize?: number;
  maxSize?: number;
  /** The pane takes a share of the free space. */
  stretch?: boolean;
  /** The sash behind the pane can be dragged. */
  resizable?: boolean;
  collapsed?: boolean;
  snap?: boolean;
  /** On which side of the boundary the sash behind the pane lies. */
  splitterPlacement?: "before" | "after";
  splitterContent?: ReactNode;
  splitterClassName?: string;
}

export interface SplitContainerProperties extends ComponentProperties {
  panes?: SplitPane[];
  orientation?: Orientation;
  /** The thickness of the sashes. */
  splitterSize?: number;
  innerRef?: RefObject<HTMLDivElement | null>;

  /** Called at the end of a drag. The owner passes the sizes back as initial sizes. */
  onPaneResized?(panes: PaneRecord[]): void;
}

/** How long a container counts as being resized after the last change of its size. */
const resizingTime = 500;

/** Lays panes out in a row or column, with sashes between them to drag. */
export class SplitContainer extends ComponentBase<SplitContainerProperties> {
  private readonly ownRef = createRef<HTMLDivElement>();
  private readonly sashesRef = createRef<HTMLDivElement>();
  private readonly contentRef = createRef<HTMLDivElement>();

  private paneData: PaneRecord[] = [];
  private resizingTimer?: ReturnType<typeof setTimeout>;
  private readonly sizeObserver = new ResizeObserver(() => this.handleSizeChange());

  /** The sash being dragged, and where the pointer took hold of it. */
  private drag?: { sash: number; x: number; y: number };
  /** What had the focus in a pane that is hidden now. */
  private formerFocus?: HTMLElement;

  constructor(props: SplitContainerProperties) {
    super(props);

    this.addHandledProperties("panes", "orientation", "splitterSize", "innerRef", "onPaneResized");
    this.paneData = createPaneRecords(props.panes);
  }

  override componentDidMount(): void {
    this.markResizing();
    this.computeLayout();
    this.sizeObserver.observe(this.contentRef.current!);
  }

  override componentDidUpdate(): void {
    this.paneData = createPaneRecords(this.props.panes);
    this.computeLayout();
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    clearTimeout(this.resizingTimer);
    this.sizeObserver.disconnect();
    this.stopWatchingPointer();
  }

  getPaneSize(id: string): number | undefined {
    return this.paneData.find((pane) => pane.id === id)?.currentSize;
  }

  override render(): ReactNode {
    const { innerRef = this.ownRef, panes = [] } = this.props;

    return (
      <div
        ref={innerRef}
        className={this.getEffectiveClassNames(["splitContainer"])}
        {...this.unhandledProperties}
      >
        <div ref={this.sashesRef} className="sashContainer">
          {panes.slice(0, -1).map(this.renderSash)}
        </div>
        <div ref={this.contentRef} className="splitContentContainer">
          {panes.map(this.renderPane)}
        </div>
      </div>
    );
  }

  private renderPane = ({ content, id, stretch }: SplitPane, index: number): ReactNode => {
    const paneId = id ?? `pane${index}`;

    return (
      <Container
        key={paneId}
        id={`${paneId}Host`}
        className={stretch ? "splitHost stretch" : "splitHost"}
        orientation={this.props.orientation ?? Orientation.LeftToRight}
        mainAlignment={ContentAlignment.Stretch}
      >
        {content}
      </Container>
    );
  };

  private renderSash = (pane: SplitPane, index: number): ReactNode => {
    const { id = `pane${index}`, resizable, splitterClassName, splitterContent } = pane;

    return (
      <Sash
        key={id}
        id={`${id}Sash`}
        className={classNames("sash", !resizable && "disabled", splitterClassName)}
        vertical={this.isHorizontal}
        thickness={this.props.splitterSize}
        onPointerDown={(event) => this.startDrag(event, index)}
        onPointerMove={this.handlePointerMove}
        // Whoever types goes on where he was.
        onMouseDown={(event) => event.preventDefault()}
        role="separator"
        aria-orientation={this.isHorizontal ? "vertical" : "horizontal"}
        aria-label="Resize"
        tabIndex={resizable ? 0 : undefined}
        onKeyDown={(event) => this.moveByKey(event, index)}
      >
        {splitterContent && <div className="sashContent">{splitterContent}</div>}
      </Sash>
    );
  };

  private get isHorizontal(): boolean {
    const { orientation = Orientation.LeftToRight } = this.props;
    return orientation === Orientation.LeftToRight || orientation === Orientation.RightToLeft;
  }

  private startDrag(event: PointerEvent, sash: number): void {
    if (this.paneData[sash].resizable) {
      event.currentTarget.setPointerCapture(event.pointerId);
      this.drag = { sash, x: event.clientX, y: event.clientY };
      document.addEventListener("pointerup", this.endDrag);
      document.addEventListener("pointercancel", this.endDrag);
    }
  }

  private handlePointerMove = (event: PointerEvent): void => {
    if (this.drag) {
      const { sash, x, y } = this.drag;
      this.markResizing();
      moveSash(this.paneData, sash, this.isHorizontal ? event.clientX - x : event.clientY - y);
      this.applyLayout();
    }
  };

  private moveByKey(event: KeyboardEvent, sash: number): void {
    const [back, forth] = this.isHorizontal
      ? ["ArrowLeft", "ArrowRight"]
      : ["ArrowUp", "ArrowDown"];
    const step = event.key === back ? -20 : event.key === forth ? 20 : 0;
    if (step === 0 || !this.paneData[sash].resizable) return;
    event.preventDefault();
    event.stopPropagation();
    this.markResizing();
    moveSash(this.paneData, sash, step);
    this.applyLayout();
    this.drag = { sash, x: 0, y: 0 };
    this.endDrag();
  }

  private endDrag = (): void => {
    this.stopWatchingPointer();
    if (this.drag) {
      this.drag = undefined;
      for (const pane of this.paneData) {
        pane.startSize = pane.currentSize;
      }
      this.props.onPaneResized?.(this.paneData);
    }
  };

  private stopWatchingPointer(): void {
    document.removeEventListener("pointerup", this.endDrag);
    document.removeEventListener("pointercancel", this.endDrag);
  }

  private handleSizeChange(): void {
    this.markResizing();
    this.computeLayout();
  }

  private computeLayout(): void {
    const { clientHeight = 0, clientWidth = 0 } = this.contentRef.current ?? {};
    const extent = this.isHorizontal ? clientWidth : clientHeight;
    // Without room, e.g. on a hidden page, all panes would shrink for good.
    if (extent > 0) {
      layOutPanes(this.paneData, extent);
      this.applyLayout();
    }
  }

  /** Writes sizes and places straight into the elements, so that a drag draws nothing anew. */
  private applyLayout(): void {
    const hosts = this.contentRef.current?.children ?? [];
    const sashes = this.sashesRef.current?.children ?? [];
    const [size, offset] = this.isHorizontal ? ["width", "left"] : ["height", "top"];

    const extent = this.paneData.reduce((sum, { currentSize }) => sum + currentSize, 0);
    let position = 0;
    this.paneData.forEach((pane, index) => {
      const host = hosts[index] as HTMLElement;
      host.style.inset = "";
      host.style.width = "";
      host.style.height = "";
      host.style.setProperty(size, `${pane.currentSize}px`);
      host.style.setProperty(offset, `${position}px`);
      this.hide(host, pane.currentSize === 0 && !this.drag);
      position += pane.currentSize;

      const sash = sashes[index] as HTMLElement | undefined;
      if (sash) {
        sash.classList.toggle("minimum", pane.className === "minimum");
        sash.classList.toggle("maximum", pane.className === "maximum");
        sash.style.inset = "";
        sash.ariaValueNow = String(Math.round((100 * position) / extent));
        sash.style.setProperty(offset, `${this.getSashPosition(index, position)}px`);
      }
    });
  }

  /** Nobody would see what is typed there. The container keeps the keys until the pane is back. */
  private hide(host: HTMLElement, isHidden: boolean): void {
    if (host.inert === isHidden) return;
    const content = this.contentRef.current!;
    const focused = document.activeElement as HTMLElement;
    if (isHidden && host.contains(focused)) {
      this.formerFocus = focused;
      content.tabIndex = -1;
      content.focus({ preventScroll: true });
    }
    host.inert = isHidden;
    if (isHidden) return;
    if (focused === content) this.formerFocus?.focus({ preventScroll: true });
    content.removeAttribute("tabindex");
  }

  private getSashPosition(index: number, boundary: number): number {
    const { panes = [], splitterSize = 4 } = this.props;
    switch (panes[index].splitterPlacement) {
      case "before":
        return boundary - splitterSize;
      case "after":
        return boundary;
      default:
        return boundary - 3;
    }
  }

  /** While the class is there, panes follow at once instead of gliding to their places. */
  private markResizing(): void {
    const { current: element } = this.props.innerRef ?? this.ownRef;
    clearTimeout(this.resizingTimer);
    element?.classList.add("resizing");
    this.resizingTimer = setTimeout(() => element?.classList.remove("resizing"), resizingTime);
  }
}

/** A divider that may hold something, e.g. a handle or a title. */
class Sash extends Divider {
  override render(): ReactNode {
    return cloneElement(super.render() as ReactElement, undefined, this.props.children);
  }
}

function createPaneRecords(panes: readonly SplitPane[] = []): PaneRecord[] {
  return panes.map((pane) => {
    const { collapsed, id = "", initialSize, maxSize = 1e101, minSize = 0 } = pane;
    const { resizable = false, snap = false, stretch = false } = pane;

    return {
      id,
      minSize,
      maxSize,
      startSize: collapsed ? Math.max(minSize, Math.min(0, maxSize)) : -1,
      currentSize: -1,
      initialSize,
      snap,
      resizable,
      stretch,
      className: "",
    };
  });
}
