import type { ReactNode, RefObject } from "react";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { type ContentAlignment, type ContentWrap, Orientation } from "./layout";
import "./container.css";

export interface ContainerProperties extends ComponentProperties {
  orientation?: Orientation;
  mainAlignment?: ContentAlignment;
  crossAlignment?: ContentAlignment;
  wrap?: ContentWrap;

  /** Where the content scrolls to at every update. Needs `innerRef`. */
  scrollPosition?: number;
  fixedScrollbars?: boolean;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** A flex box: the layout element that pages and dialogs are built from. */
export class Container extends ComponentBase<ContainerProperties> {
  constructor(props: ContainerProperties) {
    super(props);

    this.addHandledProperties(
      "style",
      "orientation",
      "mainAlignment",
      "crossAlignment",
      "wrap",
      "scrollPosition",
      "fixedScrollbars",
      "innerRef",
    );
  }

  override componentDidUpdate(): void {
    const { innerRef, scrollPosition } = this.props;
    if (scrollPosition !== undefined) {
      innerRef?.current?.scrollTo(0, scrollPosition);
    }
  }

  override render(): ReactNode {
    const {
      children,
      crossAlignment,
      fixedScrollbars = true,
      innerRef,
      mainAlignment,
      orientation = Orientation.LeftToRight,
      style,
      wrap,
    } = this.props;

    return (
      <div
        ref={innerRef}
        className={this.getEffectiveClassNames([
          "container",
          this.classFromProperty(fixedScrollbars, "fixedScrollbar"),
        ])}
        style={{
          flexDirection: orientation,
          justifyContent: mainAlignment,
          alignItems: crossAlignment,
          flexWrap: wrap,
          ...style,
        }}
        {...this.unhandledProperties}
      >
        {children}
      </div>
    );
  }
}
