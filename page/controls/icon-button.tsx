import type { ReactNode } from "react";
import { Button, type ButtonProperties } from "./button";
import { Icon } from "./icon";
import type { IconGlyph } from "./icon-glyph";

export interface IconButtonProperties
  extends Omit<ButtonProperties, "caption" | "children" | "imageOnly"> {
  icon?: string | IconGlyph;
  /** Names the button, too, unless there is an `aria-label`. */
  tooltip: string;
}

/** A button with nothing but its icon. */
export function IconButton({ icon, tooltip, ...more }: IconButtonProperties): ReactNode {
  return (
    <Button imageOnly aria-label={tooltip} data-tooltip={tooltip} {...more}>
      <Icon src={icon} data-tooltip="inherit" />
    </Button>
  );
}
