import type { ReactNode, RefObject } from "react";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { ContentAlignment, Orientation } from "./layout";
import "./toolbar.css";

export interface ToolbarProperties extends ComponentProperties {
  vibrant?: boolean;
  dropShadow?: boolean;
  innerRef?: RefObject<HTMLDivElement | null>;
}

/** A row of buttons. A child with the class "expander" pushes what follows it to the end. */
export class Toolbar extends ComponentBase<ToolbarProperties> {
  constructor(props: ToolbarProperties) {
    super(props);

    this.addHandledProperties("vibrant", "dropShadow", "innerRef");
  }

  override render(): ReactNode {
    const { children, dropShadow = true, innerRef, vibrant = false } = this.props;

    return (
      <Container
        innerRef={innerRef}
        role="toolbar"
        className={this.getEffectiveClassNames([
          "toolbar",
          "verticalCenterContent",
          this.classFromProperty(dropShadow, "dropShadow"),
          this.classFromProperty(vibrant, "vibrant"),
        ])}
        orientation={Orientation.LeftToRight}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {children}
      </Container>
    );
  }
}
