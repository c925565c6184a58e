import {
  Component,
  createRef,
  type ReactNode,
  type PointerEvent as ReactPointerEvent,
} from "react";
import { cleanSvg } from "../../../app/foreign-markup";
import { classNames, costColorScale, minimapMargin } from "../../../base";
import { Label } from "../../../controls";
import type { ImageResult, ResultSet } from "../result-set";
import { costLabel, type HeatMap, heatMapOf } from "./heat-map";
import { minimapGeometry, minimapPlace, type Place, type Size } from "./minimap";
import { addTooltips, planNodes } from "./plan-nodes";
import "./image-result-view.css";

export interface ImageResultViewProperties {
  resultSet: ResultSet;
}

/** What is shown of an image. Worked out once for each: a large picture takes its time. */
interface Picture {
  data: string;
  /** The plan as page elements, or an image of which nothing is known. */
  element: SVGSVGElement | HTMLImageElement;
  heatMap?: HeatMap;
}

export const zoomRange = { least: 0.25, most: 4, step: 0.25 };

export function zoomOf({ zoom = 1 }: ImageResult): number {
  return Math.min(zoomRange.most, Math.max(zoomRange.least, zoom));
}

/** The picture of a plan, to be zoomed, dragged and looked over in its minimap. */
export class ImageResultView extends Component<ImageResultViewProperties> {
  private readonly viewRef = createRef<HTMLDivElement>();
  private readonly minimapRef = createRef<HTMLElement>();
  private readonly frameRef = createRef<HTMLDivElement>();
  private readonly observer = new ResizeObserver(() => this.follow());

  private picture?: Picture;
  /** The picture has not been on the screen yet. */
  private isNew = true;
  /** Where the user has put the minimap. */
  private place?: Place;

  override componentDidMount(): void {
    if (this.viewRef.current) this.observer.observe(this.viewRef.current);
    this.componentDidUpdate();
  }

  override componentDidUpdate(): void {
    const { current: view } = this.viewRef;
    if (!view || !this.picture) return;
    if (view.firstChild !== this.picture.element) {
      view.replaceChildren(this.picture.element);
      // An image has no size before; it never fires for what is drawn already.
      this.picture.element.addEventListener("load", this.follow);
      this.isNew = true;
    }
    this.follow();
  }

  override componentWillUnmount(): void {
    this.observer.disconnect();
  }

  override render(): ReactNode {
    const { caption, image } = this.props.resultSet;
    if (!image) return <Label caption="No visual explain image generated." />;
    if (this.picture?.data !== image.data) this.picture = pictureOf(image);
    const name = image.caption ?? caption;
    return (
      <div className="imageResultView">
        <div
          ref={this.viewRef}
          className={classNames("planPicture", drawnFor(image))}
          role="img"
          aria-label={name ?? "Visual explain plan"}
          tabIndex={0}
          onScroll={this.follow}
          onPointerDown={this.startPanning}
        />
        {image.showMinimap !== false && this.renderMinimap(image, name)}
      </div>
    );
  }

  private renderMinimap(image: ImageResult, name?: string): ReactNode {
    const { heatMap } = this.picture!;
    return (
      <figure
        ref={this.minimapRef}
        className="minimap"
        data-tooltip="Drag to move. Click to select viewport."
        onPointerDown={this.startMoving}
      >
        <div className="map" data-tooltip="inherit">
          <img
            src={heatMap?.source ?? sourceOf(image)}
            alt={name ?? "Visual explain minimap"}
            draggable={false}
            data-tooltip="inherit"
          />
          <div ref={this.frameRef} className="seen" data-tooltip="inherit" />
        </div>
        {heatMap && (
          <figcaption aria-label="Low to high estimated cost">
            <span className="caption">Total est. cost</span>
            <span
              className="scale"
              style={{ background: `linear-gradient(to right, ${costColorScale.join()})` }}
            />
            <span>0</span>
            <span className="highest">{costLabel(heatMap.highestCost)}</span>
          </figcaption>
        )}
      </figure>
    );
  }

  private get size(): Size {
    const { image } = this.props.resultSet;
    const { element } = this.picture!;
    const zoom = zoomOf(image!);
    const natural =
      element instanceof HTMLImageElement
        ? { width: element.naturalWidth, height: element.naturalHeight }
        : naturalSize(element);
    return { width: natural.width * zoom, height: natural.height * zoom };
  }

  /** Writes styles and no state: scrolling renders nothing. */
  private readonly follow = (): void => {
    const { current: view } = this.viewRef;
    if (!view || !this.picture) return;
    const { size } = this;
    const { element } = this.picture;
    Object.assign(element.style, { width: `${size.width}px`, height: `${size.height}px` });
    const { clientHeight: height, clientWidth: width } = view;
    if (this.isNew && width > 0 && size.width > 0) {
      this.isNew = false;
      const startsRight = this.props.resultSet.image?.scrollToRight;
      view.scrollLeft = startsRight ? view.scrollWidth - width : 0;
    }

    const { scrollLeft: left, scrollTop: top } = view;
    const geometry = minimapGeometry({ width, height, left, top }, size);
    const minimap = this.minimapRef.current;
    if (!minimap) return;
    minimap.hidden = !geometry;
    if (!geometry) return;
    const { seen } = geometry;
    const first = { left: minimapMargin, top: minimapMargin };
    const place = minimapPlace(this.place ?? first, geometry.size, { width, height });
    moveTo(minimap, place);
    moveTo(minimap.firstElementChild as HTMLElement, geometry.size);
    moveTo(this.frameRef.current!, seen);
  };

  private readonly startPanning = (event: ReactPointerEvent<HTMLElement>): void => {
    const view = event.currentTarget;
    const { clientHeight, clientWidth, scrollHeight, scrollLeft, scrollTop, scrollWidth } = view;
    if (event.button !== 0 || (scrollWidth <= clientWidth && scrollHeight <= clientHeight)) return;
    view.classList.add("panning");
    drag(event, {
      onMove: (x, y) => view.scrollTo(scrollLeft - x, scrollTop - y),
      onEnd: () => view.classList.remove("panning"),
    });
  };

  private readonly startMoving = (event: ReactPointerEvent<HTMLElement>): void => {
    const { offsetLeft: left, offsetTop: top } = event.currentTarget;
    let isMoved = false;
    const map = event.currentTarget.firstElementChild!.getBoundingClientRect();
    const x = Math.min(Math.max(event.clientX - map.left, 0), map.width) / map.width;
    const y = Math.min(Math.max(event.clientY - map.top, 0), map.height) / map.height;
    drag(event, {
      onMove: (right, down) => {
        isMoved ||= Math.abs(right) + Math.abs(down) >= 3;
        if (!isMoved) return;
        const { clientHeight: height, clientWidth: width } = this.viewRef.current!;
        const wanted = { left: left + right, top: top + down };
        this.place = minimapPlace(
          wanted,
          { width: map.width, height: map.height },
          { width, height },
        );
        this.follow();
      },
      onEnd: () => isMoved || this.showMiddle(x, y),
    });
  };

  /** A point of the picture, from 0 to 1 both ways. */
  private showMiddle(x: number, y: number): void {
    const view = this.viewRef.current!;
    const { height, width } = this.size;
    view.scrollTo(x * width - view.clientWidth / 2, y * height - view.clientHeight / 2);
  }
}

function pictureOf(image: ImageResult): Picture {
  const text = svgTextOf(image);
  const plan = text === undefined ? undefined : cleanSvg(text);
  if (plan && planNodes(plan).length > 0) {
    const { height, width } = naturalSize(plan);
    // Without this, a larger picture would show more room instead of larger things.
    if (!plan.hasAttribute("viewBox")) plan.setAttribute("viewBox", `0 0 ${width} ${height}`);
    const heatMap = heatMapOf(plan);
    addTooltips(plan);
    return { data: image.data, element: plan, heatMap };
  }
  const element = new Image();
  // The frame around it has the name.
  element.alt = "";
  element.draggable = false;
  element.src = sourceOf(image);
  return { data: image.data, element };
}

/** The theme that a plan has its colours for. */
function drawnFor({ visualExplainOptions }: ImageResult): string | undefined {
  return visualExplainOptions && (visualExplainOptions.darkMode ? "drawnDark" : "drawnLight");
}

function sourceOf({ data, mimeType }: ImageResult): string {
  if (data.startsWith("data:")) return data;
  return `data:${mimeType};charset=utf-8,${encodeURIComponent(data)}`;
}

function svgTextOf({ data, mimeType }: ImageResult): string | undefined {
  if (!data.startsWith("data:")) return /svg/i.test(mimeType) ? data : undefined;
  const [, type, header = "", payload] = /^data:([^;,]*)([^,]*),(.*)$/s.exec(data) ?? [];
  if (payload === undefined || !/svg/i.test(type || mimeType)) return undefined;
  try {
    if (!/;base64$/i.test(header)) return decodeURIComponent(payload);
    return new TextDecoder().decode(Uint8Array.from(atob(payload), (byte) => byte.charCodeAt(0)));
  } catch {
    return undefined;
  }
}

function naturalSize(picture: SVGSVGElement): Size {
  const lengthOf = (name: string) => Number.parseFloat(picture.getAttribute(name) ?? "");
  const box = (picture.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
  const isFixed = !/%/.test(`${picture.getAttribute("width")}${picture.getAttribute("height")}`);
  const [width, height] = isFixed ? [lengthOf("width"), lengthOf("height")] : [];
  return { width: width || box[2] || 0, height: height || box[3] || 0 };
}

/** Follows a pointer until it is released, wherever it goes. The distances are those from the start. */
function drag(
  start: ReactPointerEvent<HTMLElement>,
  { onEnd, onMove }: { onMove(x: number, y: number): void; onEnd(): void },
): void {
  const { clientX, clientY, pointerId } = start;
  const target: HTMLElement = start.currentTarget;
  start.preventDefault();
  target.setPointerCapture(pointerId);
  const ended = new AbortController();
  const { signal } = ended;
  target.addEventListener(
    "pointermove",
    (event) => onMove(event.clientX - clientX, event.clientY - clientY),
    { signal },
  );
  target.addEventListener(
    "lostpointercapture",
    () => {
      ended.abort();
      onEnd();
    },
    { signal },
  );
}

function moveTo(element: HTMLElement, place: Partial<Size & Place>): void {
  for (const [side, pixels] of Object.entries(place))
    element.style.setProperty(side, `${pixels}px`);
}
