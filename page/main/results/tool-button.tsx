import type { ReactElement } from "react";
import { Button, type ButtonProperties, Icon, type IconGlyph } from "../../controls";

/** A button with nothing but its icon; the tooltip has its name. */
export function toolButton(
  id: string,
  tooltip: string,
  icon: string | IconGlyph,
  more: ButtonProperties,
): ReactElement {
  return (
    <Button key={id} id={id} imageOnly aria-label={tooltip} data-tooltip={tooltip} {...more}>
      <Icon src={icon} data-tooltip="inherit" />
    </Button>
  );
}
