import type { ReactNode } from "react";
import { ComponentBase, type ComponentProperties, IconButton, IconGlyph } from "../../../controls";

export interface ConnectionBrowserPanelProperties extends ComponentProperties {
  closeButtonId?: string;
  /** Gives the panel a close button. */
  onClose?(): void;
}

/** Frames a part of the home screen. */
export class ConnectionBrowserPanel extends ComponentBase<ConnectionBrowserPanelProperties> {
  constructor(props: ConnectionBrowserPanelProperties) {
    super(props);
    this.addHandledProperties("closeButtonId");
  }

  override render(): ReactNode {
    const { children, closeButtonId, onClose } = this.props;
    return (
      <section
        className={this.getEffectiveClassNames(["connectionBrowserPanel"])}
        {...this.unhandledProperties}
      >
        {onClose && (
          <IconButton
            id={closeButtonId}
            icon={IconGlyph.Close}
            tooltip="Close"
            className="connectionBrowserPanelCloseButton"
            onClick={() => onClose()}
          />
        )}
        {children}
      </section>
    );
  }
}
