import { type CSSProperties, createRef, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { ComponentPlacement } from "../../base";
import { JsonParser } from "../../messaging";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { formatJson } from "../json-text";
import { Label } from "../label";
import { clampToScreen, computeFlippedPosition } from "./placement";
import "./tooltip.css";

export interface TooltipProviderProperties extends ComponentProperties {
  /** How long the pointer rests before the tooltip comes, in milliseconds. */
  showDelay?: number;
  /** Where the text of an expanded tooltip ends. */
  maxLength?: number;
  cursorWidth?: number;
  cursorHeight?: number;
}

interface TooltipState {
  target?: HTMLElement;
  tooltip: string;
  /** The tooltip lies over its element and shows the text that doesn't fit there. */
  expand: boolean;
  mouse: { x: number; y: number };
}

/**
 * Shows the tooltips of the whole page. An element declares its own with `data-tooltip`: a text,
 * "inherit" for that of its parent, or "expand" for its own text where that is cut off.
 */
export class TooltipProvider extends ComponentBase<TooltipProviderProperties, TooltipState> {
  override state: TooltipState = { tooltip: "", expand: false, mouse: { x: 0, y: 0 } };

  private readonly tooltipRef = createRef<HTMLDivElement>();
  private tooltipTimer?: ReturnType<typeof setTimeout>;
  private pointer?: string;
  /** Where the pointer was when a key or a button was last pressed. */
  private restingPlace?: string;
  private isPostponed = false;
  /** What a tooltip tells can change while somebody reads it. */
  private readonly changes = new MutationObserver(() => {
    const { expand, target, tooltip } = this.state;
    const next = target?.isConnected ? target.dataset.tooltip : undefined;
    if (!next) this.hide();
    else if (!expand && next !== tooltip) this.setState({ tooltip: next });
  });

  constructor(props: TooltipProviderProperties) {
    super(props);

    this.addHandledProperties("showDelay", "maxLength", "cursorWidth", "cursorHeight", "style");
  }

  override componentDidMount(): void {
    this.lifetime.listen(document.body, "mouseover", this.handleMouseOver);
    this.lifetime.listen(document.body, "focusin", this.handleFocus);
    this.lifetime.listen<MouseEvent>(document.body, "mousemove", (event) => {
      this.pointer = placeOf(event);
      if (this.isPostponed) this.handleMouseOver(event);
    });
    for (const type of useEvents) this.lifetime.listen(window, type, this.goOn, { capture: true });
    // Another window may have opened below the pointer. The host's menus lie beside the body.
    this.lifetime.listen(document.body, "mouseleave", this.hide);
  }

  override componentDidUpdate(_previous: TooltipProviderProperties, before: TooltipState): void {
    const { target } = this.state;
    if (target !== before.target) {
      this.changes.disconnect();
      if (target) {
        this.changes.observe(target, { attributeFilter: ["data-tooltip"] });
        // What it belongs to may go, and another one take its place.
        this.changes.observe(document.body, { childList: true, subtree: true });
      }
    }
    this.placeTooltip();
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    clearTimeout(this.tooltipTimer);
    this.changes.disconnect();
  }

  override render(): ReactNode {
    const { expand, target, tooltip } = this.state;
    if (!target || (expand && !isCutOff(target))) return null;

    return createPortal(
      <Container
        innerRef={this.tooltipRef}
        role="tooltip"
        className={this.getEffectiveClassNames(["tooltip", expand && "expand"])}
        fixedScrollbars={false}
        style={{ ...this.props.style, ...(expand ? textStyleOf(target) : undefined) }}
        {...this.unhandledProperties}
      >
        {target.dataset.tooltipLang === "json" ? (
          <Label language="json" code caption={tooltip} />
        ) : (
          tooltip
        )}
      </Container>,
      document.body,
    );
  }

  private handleMouseOver = (event: MouseEvent): void => {
    clearTimeout(this.tooltipTimer);
    if ((event.target as Element).closest(".tooltip")) return;
    // Nobody points at what has come below a resting pointer by itself.
    this.isPostponed = placeOf(event) === this.restingPlace;
    if (this.isPostponed) return;

    const [target, declared] = findDeclaration(event.target as Element);
    if (!target || !declared) {
      if (this.state.target) {
        this.setState({ target: undefined });
      }
      return;
    }

    this.showSoon(target, { x: event.clientX, y: event.clientY });
  };

  /** Nothing else tells somebody without a pointer what an icon does. */
  private readonly handleFocus = (event: FocusEvent): void => {
    const target = event.target as HTMLElement;
    if (!target.matches("[role=button]:focus-visible") || target.textContent) return;
    const { height, left, top } = target.getBoundingClientRect();
    clearTimeout(this.tooltipTimer);
    this.showSoon(target, { x: left, y: top + height / 2 });
  };

  private showSoon(target: HTMLElement, mouse: TooltipState["mouse"]): void {
    // Texts can be long and are looked at only if the pointer rests. By then they may be others.
    this.tooltipTimer = setTimeout(() => {
      const { tooltip: latest } = target.dataset;
      const expand = latest === "expand";
      const tooltip = expand ? this.expandedText(target) : latest;
      if (tooltip) this.setState({ target, tooltip, expand, mouse });
    }, this.props.showDelay ?? 300);
  }

  /** Whoever presses a key or a button, or drags, goes on, and what opens then must not be covered. */
  private goOn = (): void => {
    this.restingPlace = this.pointer;
    this.hide();
  };

  private hide = (): void => {
    clearTimeout(this.tooltipTimer);
    if (this.state.target) this.setState({ target: undefined });
  };

  private expandedText(target: HTMLElement): string {
    const { maxLength = 500 } = this.props;
    // biome-ignore lint/performance/useDomNodeTextContent: line breaks and hidden parts matter here
    const text = target.innerText;
    if (target.dataset.tooltipLang === "json") {
      try {
        const value = JsonParser.parseJson(text.replaceAll("\n", ""));
        return formatJson(value, 4).slice(0, maxLength);
      } catch {
        // No JSON after all: the text itself will do.
      }
    }

    return text.slice(0, maxLength);
  }

  private placeTooltip(): void {
    const { expand, mouse, target, tooltip } = this.state;
    const { cursorHeight = 16, cursorWidth = 16 } = this.props;
    const element = this.tooltipRef.current;
    if (!target || !element) return;

    let x: number;
    let y: number;
    if (expand) {
      const { left, top } = target.getBoundingClientRect();
      const { height, width } = measureText(tooltip, target, element);
      const { paddingLeft, paddingTop } = getComputedStyle(target);
      [x, y] = clampToScreen(
        { left, top, width, height },
        Number.parseInt(paddingLeft, 10) - 5,
        Number.parseInt(paddingTop, 10) - 2,
      );
    } else {
      // At the lower edge of the window it goes above the pointer, as far away as below.
      const pointer = new DOMRect(
        mouse.x + cursorWidth,
        mouse.y - cursorHeight,
        1,
        2 * cursorHeight + 1,
      );
      const { left, top } = computeFlippedPosition(
        ComponentPlacement.BottomLeft,
        element,
        pointer,
        0,
        true,
      );
      x = Math.min(left, window.innerWidth - element.offsetWidth);
      y = top;
    }
    element.style.transform = `translate(${x}px, ${y}px)`;
  }
}

const useEvents = ["keydown", "mousedown", "dragstart"] as const;

const placeOf = ({ screenX, screenY }: MouseEvent) => `${screenX} ${screenY}`;

/** Goes outwards from an element to the one whose tooltip holds for it. */
function findDeclaration(start: Element): [target?: HTMLElement, text?: string] {
  for (let element: Element | null = start; element; element = element.parentElement) {
    const text = element.getAttribute("data-tooltip");
    if (text !== "inherit") return [element as HTMLElement, text ?? undefined];
  }
  return [];
}

/** True when an element, or part of it, can't be seen for lack of room. */
function isCutOff(target: HTMLElement): boolean {
  const { height, left, right, width } = target.getBoundingClientRect();
  for (let ancestor = target.parentElement; ancestor; ancestor = ancestor.parentElement) {
    const box = ancestor.getBoundingClientRect();
    // Half a pixel is rounding, not lack of room.
    if (left < box.left - 0.5 || right > box.right + 0.5) return true;
  }
  return target.scrollWidth > Math.ceil(width) || target.scrollHeight > Math.ceil(height);
}

function textStyleOf(target: HTMLElement): CSSProperties {
  const { fontFamily, fontSize, fontWeight, lineHeight } = getComputedStyle(target);
  return { fontFamily, fontSize, fontWeight, lineHeight };
}

/** The room a text will take in the tooltip. */
function measureText(text: string, target: HTMLElement, tooltip: HTMLElement): DOMRect {
  const targetStyle = getComputedStyle(target);
  const tooltipStyle = getComputedStyle(tooltip);
  const block = document.createElement("div");
  block.textContent = text;
  Object.assign(block.style, {
    position: "absolute",
    visibility: "hidden",
    boxSizing: "border-box",
    width: "fit-content",
    height: "fit-content",
    whiteSpace: tooltipStyle.whiteSpace,
    overflowWrap: tooltipStyle.overflowWrap,
    maxWidth: tooltipStyle.maxWidth,
    maxHeight: tooltipStyle.maxHeight,
    padding: tooltipStyle.padding,
    font: targetStyle.font,
    lineHeight: targetStyle.lineHeight,
  });
  document.body.append(block);
  const rectangle = block.getBoundingClientRect();
  block.remove();

  return rectangle;
}
