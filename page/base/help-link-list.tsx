import { Component, type ReactNode } from "react";

export interface HelpLinkListProperties {
  /** Captions with their addresses, in the order to show. */
  helpUrlMap?: Iterable<readonly [string, string]>;
}

/** Links to pages outside the application. */
export class HelpLinkList extends Component<HelpLinkListProperties> {
  override render(): ReactNode {
    const { helpUrlMap } = this.props;
    if (!helpUrlMap) return null;
    return Array.from(helpUrlMap, ([caption, address]) => (
      <a
        key={caption}
        className="vyr helpLink"
        href={address}
        target="_blank"
        rel="noopener noreferrer"
        tabIndex={0}
      >
        {caption} &gt;
      </a>
    ));
  }
}
