import type { ReactNode } from "react";
import { classNames } from "../../base";
import { Icon } from "../../controls";

interface HostCardProperties {
  icon: string;
  title: string;
  version: string;
  address: string;
  className?: string;
}

/** A server with its name, its version and where it is. */
export function HostCard(properties: HostCardProperties): ReactNode {
  const { address, className, icon, title, version } = properties;
  return (
    <div className={classNames("host-card", className)}>
      <Icon src={icon} width={24} height={24} />
      <div className="lines">
        <div className="line title">{title}</div>
        <div className="line">{version}</div>
        <div className="line">{address}</div>
      </div>
    </div>
  );
}

interface ResourceCardProperties {
  icon: string;
  title?: string;
  width?: number;
  height?: number;
  className?: string;
}

/** A small picture of something that takes part, with its name. */
export function ResourceCard(properties: ResourceCardProperties): ReactNode {
  const { className, height = 24, icon, title, width = 24 } = properties;
  return (
    <div className={classNames("resource-card", className)}>
      <Icon className="resource-card-icon" src={icon} width={width} height={height} />
      {title && <div className="title">{title}</div>}
    </div>
  );
}
