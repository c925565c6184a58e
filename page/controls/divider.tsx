import type { CSSProperties, MouseEvent, ReactNode, RefObject } from "react";
import { MouseEventType } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./divider.css";

export interface DividerProperties extends ComponentProperties {
  vertical?: boolean;
  thickness?: number;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** How long the pointer has to rest on a divider before it lights up. */
const hoverDelay = 300;

/** A rule between two things. It lights up under a resting pointer, not under a passing one. */
export class Divider extends ComponentBase<DividerProperties> {
  private hoverTimer?: ReturnType<typeof setTimeout>;

  constructor(props: DividerProperties) {
    super(props);

    this.addHandledProperties("vertical", "thickness", "innerRef", "style");
    this.connectEvents("onMouseEnter", "onMouseLeave");
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    clearTimeout(this.hoverTimer);
  }

  override render(): ReactNode {
    const { innerRef, style, thickness = 4, vertical = false } = this.props;

    return (
      <div
        ref={innerRef}
        className={this.getEffectiveClassNames([
          "divider",
          this.classFromProperty(vertical, ["horizontal", "vertical"]),
        ])}
        style={{ ...style, "--thickness": `${thickness}px` } as CSSProperties}
        {...this.unhandledProperties}
      />
    );
  }

  protected override handleMouseEvent(type: MouseEventType, event: MouseEvent): boolean {
    const element = event.currentTarget;
    if (type === MouseEventType.Enter) {
      clearTimeout(this.hoverTimer);
      this.hoverTimer = setTimeout(() => {
        this.hoverTimer = undefined;
        element.classList.add("hover");
      }, hoverDelay);
    } else if (type === MouseEventType.Leave) {
      clearTimeout(this.hoverTimer);
      this.hoverTimer = undefined;
      element.classList.remove("hover");
    }

    return true;
  }
}
