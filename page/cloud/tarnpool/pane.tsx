import type { ReactNode } from "react";

/** A part of a tab, with what can be done to all of it beside its heading. */
export function Pane(properties: {
  heading: string;
  actions?: ReactNode;
  children: ReactNode;
}): ReactNode {
  const { actions, children, heading } = properties;
  return (
    <div className="pagePane">
      <div className="sectionHeader">
        <h2>{heading}</h2>
        {actions}
      </div>
      {children}
    </div>
  );
}
