import type { KeyboardEvent, MouseEvent, ReactElement, ReactNode } from "react";
import { defaultVisualExplainOptions, type VisualExplainOptions } from "../../../base";
import { Button, Divider, IconGlyph, Label, Toolbar } from "../../../controls";
import type { ImageResult, ResultSet } from "../result-set";
import { toolButton } from "../tool-button";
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
        {layouts.map(({ icon, id, layout, tooltip }) =>
          toolButton(id, tooltip, icon, {
            ...radio(options.layout === layout),
            disabled,
            onClick: () => onOptionsChange?.({ ...options, layout, topDown: layout === "topDown" }),
          }),
        )}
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
      {toolButton("visualExplainZoomOutButton", "Zoom Out", IconGlyph.ZoomOut, {
        disabled: zoom <= zoomRange.least,
        onClick: () => zoomTo(zoom - zoomRange.step),
      })}
      {toolButton("visualExplainResetZoomButton", "Reset Zoom", IconGlyph.ScreenNormal, {
        disabled: zoom === 1,
        onClick: () => zoomTo(1),
      })}
      {toolButton("visualExplainZoomInButton", "Zoom In", IconGlyph.ZoomIn, {
        disabled: zoom >= zoomRange.most,
        onClick: () => zoomTo(zoom + zoomRange.step),
      })}
      <Divider vertical thickness={1} />
      {toolButton("showActionMenu", "Show Action Menu", IconGlyph.Ellipsis, {
        onClick: onShowActionMenu,
      })}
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
