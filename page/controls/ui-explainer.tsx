import { createRef, type ReactNode, type RefObject } from "react";
import { ComponentPlacement, KeyboardKeys, Lifetime } from "../base";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { IconButton } from "./icon-button";
import { IconGlyph } from "./icon-glyph";
import { Popup } from "./popups/popup";
import type { PortalOptions } from "./popups/portal";
import "./ui-explainer.css";

export interface ExplainerStep {
  id: string;
  /** What the step explains. Read when the step is shown. */
  target: RefObject<Element | null>;
  title?: string;
  content: ReactNode;
  placement?: ComponentPlacement;
}

export interface UIExplainerProperties extends Omit<ComponentProperties, "onClose"> {
  steps: ExplainerStep[];

  /** `completed` is true only when the user went through to the end. */
  onClose?(completed: boolean): void;
}

/** Room around the target that stays bright with it. */
const spotlightMargin = 6;

const focusableParts = "button, [href], input, select, textarea, [tabindex]:not([tabindex='-1'])";

/** Walks the user through parts of a page, one balloon after the other. */
export class UIExplainer extends ComponentBase<UIExplainerProperties, { stepIndex: number }> {
  override state = { stepIndex: 0 };

  private readonly popupRef = createRef<Popup>();
  private readonly balloonRef = createRef<HTMLDivElement>();

  private completed = false;
  private positionAnimationFrame?: number;
  /** While a balloon is there. */
  private readonly following = new Lifetime();
  private readonly sizeObserver = new ResizeObserver(() => this.schedulePositionUpdate());

  override componentDidUpdate(previous: UIExplainerProperties): void {
    if (previous.steps !== this.props.steps && this.isOpen) {
      if (this.target) {
        this.observeTarget(this.target);
        this.updatePosition();
      } else {
        this.cancel();
      }
    }
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    this.stopFollowing();
  }

  get isOpen(): boolean {
    return this.popupRef.current?.isOpen ?? false;
  }

  /** Starts at a step. Answers false, and shows nothing, when its target is not on the page. */
  start(index = 0): boolean {
    if (!connectedTarget(this.props.steps[index])) return false;

    this.completed = false;
    this.setState({ stepIndex: index }, this.showCurrentStep);
    return true;
  }

  override render(): ReactNode {
    const { steps } = this.props;
    const step = steps[this.state.stepIndex];

    return (
      <Popup
        ref={this.popupRef}
        className="uiExplainerPopup"
        placement={step?.placement ?? ComponentPlacement.BottomLeft}
        showArrow
        onOpen={this.handleOpen}
        onClose={this.handleClose}
      >
        {step && this.renderBalloon(step)}
      </Popup>
    );
  }

  private renderBalloon({ content, id, title }: ExplainerStep): ReactNode {
    const { stepIndex } = this.state;
    const count = this.props.steps.length;
    const titleId = `uiExplainer-${id}-title`;
    const contentId = `uiExplainer-${id}-content`;

    return (
      <div
        ref={this.balloonRef}
        className="uiExplainer"
        role="dialog"
        aria-modal="true"
        aria-describedby={contentId}
        aria-labelledby={title ? titleId : undefined}
        aria-label={title ? undefined : "User interface explanation"}
        tabIndex={-1}
      >
        <IconButton
          icon={IconGlyph.Close}
          tooltip="Close"
          className="close"
          onClick={this.cancel}
        />
        {title && (
          <div className="title" id={titleId}>
            {title}
          </div>
        )}
        <div className="content" id={contentId}>
          {content}
        </div>
        <div className="footer">
          <span className="progress">{`${stepIndex + 1} of ${count}`}</span>
          <div className="actions">
            <Button
              className="back"
              caption="Back"
              disabled={stepIndex === 0}
              onClick={() => this.moveToStep(stepIndex - 1)}
            />
            <Button
              className="next"
              caption={stepIndex === count - 1 ? "Finish" : "Next"}
              isDefault
              onClick={this.moveOn}
            />
          </div>
        </div>
      </div>
    );
  }

  private get target(): Element | undefined {
    return connectedTarget(this.props.steps[this.state.stepIndex]);
  }

  private moveOn = (): void => {
    const next = this.state.stepIndex + 1;
    if (next === this.props.steps.length) {
      this.completed = true;
      this.popupRef.current?.close(false);
    } else {
      this.moveToStep(next);
    }
  };

  private moveToStep(stepIndex: number): void {
    if (connectedTarget(this.props.steps[stepIndex])) {
      this.setState({ stepIndex }, () => {
        this.showCurrentStep();
        this.balloonRef.current?.focus();
      });
    }
  }

  private cancel = (): void => {
    this.completed = false;
    this.popupRef.current?.close(true);
  };

  private showCurrentStep = (): void => {
    const { target } = this;
    if (!target) return;

    target.scrollIntoView({ block: "nearest", inline: "nearest" });
    const anchor = target.getBoundingClientRect();
    const options: PortalOptions = {
      backgroundOpacity: 0.45,
      blockMouseEvents: true,
      closeOnEscape: true,
      closeOnPortalClick: false,
      spotlight: spotlightAround(anchor),
    };
    if (this.isOpen) {
      this.popupRef.current?.updatePosition(anchor, options);
    } else {
      this.popupRef.current?.open(anchor, options);
    }
    this.observeTarget(target);
    this.schedulePositionUpdate();
  };

  private observeTarget(target: Element): void {
    this.sizeObserver.disconnect();
    this.sizeObserver.observe(target);
  }

  /** However much happens in a frame, the balloon moves once. */
  private schedulePositionUpdate = (): void => {
    this.positionAnimationFrame ??= requestAnimationFrame(() => {
      this.positionAnimationFrame = undefined;
      this.updatePosition();
    });
  };

  private updatePosition(): void {
    if (this.isOpen && this.target) {
      const anchor = this.target.getBoundingClientRect();
      this.popupRef.current?.updatePosition(anchor, { spotlight: spotlightAround(anchor) });
    }
  }

  private handleOpen = (): void => {
    this.following.listen(window, "resize", this.schedulePositionUpdate);
    this.following.listen(window, "scroll", this.schedulePositionUpdate, { capture: true });
    this.following.listen(document, "keydown", this.handleKeys, { capture: true });
    this.balloonRef.current?.focus();
  };

  private handleClose = (): void => {
    const { completed } = this;
    this.completed = false;
    this.stopFollowing();
    this.props.onClose?.(completed);
  };

  private stopFollowing(): void {
    this.following.end();
    this.sizeObserver.disconnect();
    if (this.positionAnimationFrame !== undefined) {
      cancelAnimationFrame(this.positionAnimationFrame);
      this.positionAnimationFrame = undefined;
    }
  }

  /** Enter moves on. Tab goes round inside the balloon and never reaches the dimmed page. */
  private handleKeys = (event: KeyboardEvent): void => {
    const { current: balloon } = this.balloonRef;
    if (event.key === KeyboardKeys.Enter && document.activeElement === balloon) {
      event.preventDefault();
      this.moveOn();
    }
    if (event.key !== KeyboardKeys.Tab || !balloon) return;

    const parts = [...balloon.querySelectorAll<HTMLElement>(focusableParts)].filter(
      (element) => !element.matches("[disabled], .disabled"),
    );
    const { activeElement } = document;
    const isAtEdge =
      activeElement === balloon || activeElement === parts.at(event.shiftKey ? 0 : -1);
    if (isAtEdge || !balloon.contains(activeElement)) {
      event.preventDefault();
      event.stopImmediatePropagation();
      parts.at(event.shiftKey ? -1 : 0)?.focus();
    }
  };
}

function connectedTarget(step?: ExplainerStep): Element | undefined {
  const element = step?.target.current;
  return element?.isConnected ? element : undefined;
}

function spotlightAround({ height, left, top, width }: DOMRect): PortalOptions["spotlight"] {
  return {
    left: Math.max(left - spotlightMargin, 0),
    top: Math.max(top - spotlightMargin, 0),
    width: width + 2 * spotlightMargin,
    height: height + 2 * spotlightMargin,
  };
}
