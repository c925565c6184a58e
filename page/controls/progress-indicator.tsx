import type { CSSProperties, ReactNode } from "react";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { ContentAlignment, Orientation } from "./layout";
import "./progress-indicator.css";

export interface ProgressIndicatorProperties extends ComponentProperties {
  /** A bar instead of a circle. */
  linear?: boolean;
  /** How much is done, in percent. Without it the indicator only shows that work goes on. */
  position?: number;
  indicatorWidth?: number;
  indicatorHeight?: number;
  /** The line width of the circle. */
  stroke?: number;
  backgroundOpacity?: number;
}

/** Shows how far something is, or just that it has not finished. */
export class ProgressIndicator extends ComponentBase<ProgressIndicatorProperties> {
  override render(): ReactNode {
    const { backgroundOpacity = 1, id, linear = false, position, stroke = 5, style } = this.props;
    const { indicatorWidth = linear ? 400 : 80, indicatorHeight = linear ? 10 : 80 } = this.props;

    return (
      <Container
        id={id}
        className={this.getEffectiveClassNames(["progressIndicatorHost"])}
        role="progressbar"
        aria-label="Progress"
        aria-valuenow={position}
        orientation={Orientation.TopDown}
        mainAlignment={ContentAlignment.Center}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        style={
          {
            opacity: backgroundOpacity,
            "--position": position ?? 0,
            "--width": indicatorWidth,
            "--height": indicatorHeight,
            "--strokeWidth": stroke,
            ...style,
          } as CSSProperties
        }
      >
        {linear ? this.renderBar() : this.renderCircle(indicatorWidth, stroke)}
      </Container>
    );
  }

  private renderBar(): ReactNode {
    return (
      <div className="linearBackground">
        <div className={`linear ${this.animationClass}`} />
      </div>
    );
  }

  private renderCircle(width: number, stroke: number): ReactNode {
    const center = (width - stroke) / 2;
    const radius = (width - 2 * stroke) / 2;

    return (
      <svg className={`circleBackground ${this.animationClass}`} aria-hidden="true">
        <circle cx={center} cy={center} r={radius} />
        <circle cx={center} cy={center} r={radius} pathLength={100} />
      </svg>
    );
  }

  private get animationClass(): string {
    return this.props.position === undefined ? "animated" : "";
  }
}
