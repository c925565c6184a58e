import type { ReactNode } from "react";
import { isDesktopBackend } from "../../base";
import { Assets, ProgressIndicator } from "../../controls";
import "./waiting.css";

/** Stands in the window until the first screen is there. */
export function startupPlaceholder(children?: ReactNode): ReactNode {
  return (
    <div className="startupConnectionPlaceholder">
      <img src={Assets.db.ostraConnectionIcon} alt="" />
      {children}
    </div>
  );
}

export function startupProgress(): ReactNode {
  return <ProgressIndicator indicatorWidth={100} indicatorHeight={100} />;
}

export function waitingElement(): ReactNode {
  return isDesktopBackend() ? startupPlaceholder() : startupProgress();
}
