import type { CSSProperties, ReactNode } from "react";
import { convertPixelValue } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { type IconGlyph, iconGlyphNames } from "./icon-glyph";
import "./icon.css";

/** A small picture on top of an icon, e.g. for the state of what the icon stands for. */
export interface IconOverlay {
  /** The address of the small picture. */
  icon: string;

  /** The address of the shape that is cut out of the icon to make room for it. */
  mask: string;
}

export interface IconProperties extends ComponentProperties {
  /** The address of an image, or a glyph of the icon font. */
  src?: string | IconGlyph;
  overlays?: IconOverlay[];
  width?: string | number;
  height?: string | number;

  /** The colour of the shape. Without it the style sheet decides. */
  color?: string;
}

/** The style classes that draw a glyph of the icon font. */
export function glyphClassNames(glyph: IconGlyph | string): string {
  return `codicon codicon-${typeof glyph === "string" ? glyph : iconGlyphNames.get(glyph)}`;
}

/** Draws the shape of an image in one colour, or a glyph of the icon font. */
export class Icon extends ComponentBase<IconProperties> {
  constructor(props: IconProperties) {
    super(props);

    this.addHandledProperties("src", "overlays", "disabled", "style", "height", "width", "color");
  }

  override render(): ReactNode {
    const { disabled, overlays, src } = this.props;
    const isGlyph = typeof src === "number" && src > 0;

    const icon = (
      <div
        className={this.getEffectiveClassNames([
          "icon",
          this.classFromProperty(disabled, "overlayDisabled"),
          isGlyph && glyphClassNames(src),
          overlays?.length ? "withOverlay" : undefined,
        ])}
        style={isGlyph ? this.props.style : this.shapeStyle()}
        aria-hidden={!(this.props.role || this.props["aria-label"]) || undefined}
        {...this.unhandledProperties}
      />
    );

    if (!overlays) return icon;

    return (
      <div className="iconHost">
        {icon}
        {overlays.map((overlay) => (
          <div
            key={overlay.icon}
            className="overlay"
            style={{ backgroundImage: imageReference(overlay.icon) }}
          />
        ))}
      </div>
    );
  }

  private shapeStyle(): CSSProperties {
    const { color, height, overlays, src, style, width } = this.props;
    const box = { width: convertPixelValue(width), height: convertPixelValue(height) };
    if (!src) {
      // Without a shape the colour would fill the whole box.
      return { ...style, ...box, backgroundColor: "transparent" };
    }
    return { ...style, ...shapeMask(String(src), overlays), ...box, backgroundColor: color };
  }
}

/** The styles that cut an element to the shape of an image, less the shapes of all overlays. */
export function shapeMask(address: string, overlays: readonly IconOverlay[] = []) {
  const maskImage = [address, ...overlays.map((overlay) => overlay.mask)]
    .map(imageReference)
    .join(", ");
  const composite = overlays.length > 0 && {
    maskSize: ["100% 100%", ...overlays.map(() => "auto auto")].join(", "),
    maskComposite: ["subtract", ...overlays.map(() => "add")].join(", "),
  };
  return { maskImage, WebkitMaskImage: maskImage, ...composite };
}

export function imageReference(address: string): string {
  return `url(${JSON.stringify(address)})`;
}
