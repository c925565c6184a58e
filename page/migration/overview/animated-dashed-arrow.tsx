import { type CSSProperties, type ReactNode, useId } from "react";

export interface ArrowProperties {
  x1?: number;
  y1?: number;
  x2?: number;
  y2?: number;
  color?: string;
  strokeWidth?: number;
  dotLength?: number;
  gapLength?: number;
  /** How long the dots take to the place of the next one. */
  durationMs?: number;
  roundedDots?: boolean;
  /** In line widths. */
  arrowSize?: number;
  animateDirection?: "forward" | "backward";
  variant?: "dotted" | "solid";
  animated?: boolean;
  /** How far the line bends to its side. */
  curve?: number;
  className?: string;
  style?: CSSProperties;
}

/** An arrow whose dots can move, to show that something flows along it. */
export function AnimatedDashedArrow(properties: ArrowProperties): ReactNode {
  const { x1 = 10, y1 = 10, x2 = 290, y2 = 90, curve = 0, className, style } = properties;
  const { color = "#0b74ff", strokeWidth = 3, arrowSize = 8 } = properties;
  const { dotLength = 6, gapLength = 10, durationMs = 700, roundedDots = true } = properties;
  const { animateDirection = "forward", animated = true, variant = "dotted" } = properties;
  // Names in a picture hold for the whole page.
  const id = useId().replaceAll(":", "_");
  const marker = `arrow_${id}`;
  const movement = `dashShift_${id}`;
  const width = Math.max(x1, x2) + 40;
  const height = Math.max(y1, y2) + 40;
  const isDotted = variant === "dotted";
  const period = dotLength + gapLength;
  const shift = animateDirection === "forward" ? period : -period;
  return (
    <svg
      aria-hidden="true"
      className={className}
      style={style}
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
    >
      <defs>
        <marker
          id={marker}
          markerWidth={arrowSize}
          markerHeight={arrowSize}
          refX={0.6 * arrowSize}
          refY={0.5 * arrowSize}
          orient="auto-start-reverse"
          markerUnits="strokeWidth"
        >
          <path d={`M0,0 L${arrowSize},${arrowSize / 2} L0,${arrowSize} Z`} fill={color} />
        </marker>
      </defs>
      {animated && isDotted && (
        <style>{`@media (prefers-reduced-motion: no-preference) {
          @keyframes ${movement} { to { stroke-dashoffset: ${shift}; } }
        }`}</style>
      )}
      <path
        d={linePath(x1, y1, x2, y2, curve)}
        fill="none"
        stroke={color}
        strokeWidth={strokeWidth}
        strokeDasharray={isDotted ? `${dotLength} ${gapLength}` : undefined}
        strokeLinecap={isDotted && roundedDots ? "round" : "butt"}
        markerEnd={`url(#${marker})`}
        style={
          animated && isDotted
            ? { animation: `${movement} ${durationMs}ms linear infinite` }
            : undefined
        }
      />
    </svg>
  );
}

function linePath(x1: number, y1: number, x2: number, y2: number, curve: number): string {
  if (curve === 0) return `M${x1},${y1} L${x2},${y2}`;
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const x = (x1 + x2) / 2 - ((y2 - y1) / length) * curve;
  const y = (y1 + y2) / 2 + ((x2 - x1) / length) * curve;
  return `M${x1},${y1} Q${x},${y} ${x2},${y2}`;
}
