import type { ReactNode } from "react";
import { Assets, Button, ComponentBase, type ComponentProperties, Icon } from "../../../controls";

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
          <Button
            id={closeButtonId}
            className="connectionBrowserPanelCloseButton"
            imageOnly
            aria-label="Close"
            data-tooltip="Close"
            onClick={() => onClose()}
          >
            <Icon src={Assets.misc.closeIcon} data-tooltip="inherit" />
          </Button>
        )}
        {children}
      </section>
    );
  }
}
