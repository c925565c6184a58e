import type { ReactNode, RefObject } from "react";
import { ComponentBase, type ComponentProperties } from "./component-base";

export interface ImageProperties extends ComponentProperties {
  src?: string;
  alt?: string;
  width?: string | number;
  height?: string | number;
  innerRef?: RefObject<HTMLImageElement | null>;
}

/** Shows a picture in its own colours. */
export class Image extends ComponentBase<ImageProperties> {
  constructor(props: ImageProperties) {
    super(props);

    this.addHandledProperties("src", "alt", "width", "height", "innerRef", "disabled");
  }

  override render(): ReactNode {
    const { alt = "", disabled, height, innerRef, src, width } = this.props;

    return (
      <img
        ref={innerRef}
        src={src}
        alt={alt}
        width={width}
        height={height}
        className={this.getEffectiveClassNames([
          "image",
          this.classFromProperty(disabled, "disabled"),
        ])}
        {...this.unhandledProperties}
      />
    );
  }
}
