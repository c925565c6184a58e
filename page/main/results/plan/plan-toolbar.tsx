import type { KeyboardEvent, MouseEvent, ReactElement, ReactNode } from "react";
import { defaultVisualExplainOptions, type VisualExplainOptions } from "../../../base";
import { Button, Divider, IconButton, IconGlyph, Label, Toolbar } from "../../../controls";
import type { ImageResult, ResultSet } from "../result-set";
import { zoomOf, zoomRange } from "./image-result-view";

export interface PlanToolbarProperties {
  resultSet: ResultSet;
  maximizeButton?: ReactElement;
  /** Missing where a plan cannot be drawn anew. */
  onOptionsChange?(options: VisualExplainOptions): void;
  onShowActionMenu(event: MouseEvent | KeyboardEvent): void;
}

const layouts = [
  {
    layout: "topDown",
    id: "visualExplainLayoutTopDownButton",
    tooltip: "Top-Down Layout",
    icon: IconGlyph.TypeHierarchySuper,
  },
  {
    layout: "bottomUp",
    id: "visualExplainLayoutBottomUpButton",
    tooltip: "Bottom-Up Layout",
    icon: IconGlyph.TypeHierarchySub,
  },
];

const detailLevels = [
  { caption: "Minimal", compact: true, showDescription: false },
  { caption: "Medium", compact: false, showDescription: false },
  { caption: "Full", compact: false, showDescription: true },
];

/** How the picture of a plan is drawn and shown. */
export function PlanToolbar(properties: PlanToolbarProperties): ReactNode {
  const { maximizeButton, onOptionsChange, onShowActionMenu, resultSet } = properties;
  const image = resultSet.image!;
  const options = optionsOf(image);
  const zoom = zoomOf(image);
  const disabled = !onOptionsChange;
  const zoomTo = (factor: number) => {
    image.zoom = Math.min(zoomRange.most, Math.max(zoomRange.least, factor));
    resultSet.changed();
  };
  return (
    <Toolbar dropShadow={false}>
      <Label className="toolGroup" caption="Layout:" />
      <div role="radiogroup" aria-label="Visual Explain Layout" className="viewSelector">
        {layouts.map(({ icon, id, layout, tooltip }) => (
          <IconButton
            key={id}
            id={id}
            icon={icon}
            tooltip={tooltip}
            {...radio(options.layout === layout)}
            disabled={disabled}
            onClick={() => onOptionsChange?.({ ...options, layout, topDown: layout === "topDown" })}
          />
        ))}
      </div>
      <Label className="toolGroup" caption="Details:" />
      <div role="radiogroup" aria-label="Visual Explain Details" className="viewSelector">
        {detailLevels.map(({ caption, ...level }) => (
          <Button
            key={caption}
            id={`visualExplainDetails${caption}Button`}
            data-tooltip={`${caption} Details`}
            caption={caption}
            {...radio(
              options.compact
                ? level.compact
                : !level.compact && options.showDescription === level.showDescription,
            )}
            disabled={disabled}
            onClick={() => onOptionsChange?.({ ...options, ...level })}
          />
        ))}
      </div>
      <Divider vertical thickness={1} />
      <IconButton
        id="visualExplainZoomOutButton"
        icon={IconGlyph.ZoomOut}
        tooltip="Zoom Out"
        disabled={zoom <= zoomRange.least}
        onClick={() => zoomTo(zoom - zoomRange.step)}
      />
      <IconButton
        id="visualExplainResetZoomButton"
        icon={IconGlyph.ScreenNormal}
        tooltip="Reset Zoom"
        disabled={zoom === 1}
        onClick={() => zoomTo(1)}
      />
      <IconButton
        id="visualExplainZoomInButton"
        icon={IconGlyph.ZoomIn}
        tooltip="Zoom In"
        disabled={zoom >= zoomRange.most}
        onClick={() => zoomTo(zoom + zoomRange.step)}
      />
      <Divider vertical thickness={1} />
      <IconButton
        id="showActionMenu"
        icon={IconGlyph.Ellipsis}
        tooltip="Show Action Menu"
        onClick={onShowActionMenu}
      />
      {maximizeButton}
    </Toolbar>
  );
}

const radio = (isChosen: boolean) => ({
  role: "radio",
  "aria-checked": isChosen,
  toggled: isChosen,
});

function optionsOf({ visualExplainOptions }: ImageResult): VisualExplainOptions {
  const options = { ...defaultVisualExplainOptions, ...visualExplainOptions };
  if (visualExplainOptions?.layout) return options;
  return { ...options, layout: options.topDown ? "topDown" : "bottomUp" };
}
