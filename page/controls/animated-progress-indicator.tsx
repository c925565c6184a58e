import { Component, type ReactNode } from "react";
import { Container } from "./container";
import "./animated-progress-indicator.css";

export interface AnimatedProgressIndicatorProperties {
  /** From 0 for an empty to 100 for a full bar. */
  progress: number;
  width?: number;
  /** Stripes run along the bar while the work goes on. */
  active?: boolean;
}

/** A bar that fills with the progress of some work. */
export class AnimatedProgressIndicator extends Component<AnimatedProgressIndicatorProperties> {
  override render(): ReactNode {
    const { active = true, progress, width = 150 } = this.props;

    return (
      <Container
        fixedScrollbars={false}
        role="progressbar"
        aria-label="Progress"
        aria-valuenow={progress}
        className={[
          "animated-progress-indicator progressBar loadingTaskItem",
          active ? "stripesLoader" : "stripesLoaderStopped",
        ].join(" ")}
        // The background is twice as wide as the bar: one half filled, the other empty.
        style={{ width, backgroundPositionX: `${-(progress * width) / 100}px` }}
      />
    );
  }
}
