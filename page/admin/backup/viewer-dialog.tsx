import { Component, createRef, type ReactNode } from "react";
import { Button, Dialog } from "../../controls";

interface ViewerDialogProperties {
  caption: string;
  children: ReactNode;
  onClose(): void;
}

/** Shows something to read. Open as long as it is there. */
export class ViewerDialog extends Component<ViewerDialogProperties> {
  private readonly dialogRef = createRef<Dialog>();

  override componentDidMount(): void {
    this.dialogRef.current?.open();
  }

  override render(): ReactNode {
    const { caption, children, onClose } = this.props;
    return (
      <Dialog
        ref={this.dialogRef}
        className="backupViewer"
        caption={caption}
        content={children}
        actions={{
          end: [
            <Button
              key="close"
              caption="Close"
              isDefault
              onClick={() => this.dialogRef.current?.close(false)}
            />,
          ],
        }}
        onClose={onClose}
      />
    );
  }
}
