import { Component, createRef, type ReactNode } from "react";
import { dbTypeToIconMap } from "../../../app";
import { connectionFolderKey, errorText, MessageType } from "../../../base";
import {
  Assets,
  Button,
  Container,
  Icon,
  IconGlyph,
  Label,
  Message,
  Orientation,
  ProgressIndicator,
} from "../../../controls";
import { requisitions } from "../../../messaging";
import { connectionAdvice } from "../editor/connection-advice";
import type { ConnectionDataModel } from "../tree/connection-data-model";
import type { ConnectionEntryImpl } from "../tree/connection-entry";
import { ConnectionTree, openCurrentTables } from "./connection-tree";

export interface OpenedConnectionProperties {
  /** A fresh one: the session in it belongs to this page alone. */
  entry: ConnectionEntryImpl;
  model: ConnectionDataModel;
  onClose(entry: ConnectionEntryImpl): void;
}

interface OpenedConnectionState {
  isOpen: boolean;
  progress?: string;
  error?: string;
}

/** Opens a connection and shows its tree, or says why it didn't open. */
export class OpenedConnection extends Component<OpenedConnectionProperties, OpenedConnectionState> {
  override state: OpenedConnectionState = { isOpen: false };

  private readonly treeRef = createRef<ConnectionTree>();

  override componentDidMount(): void {
    void this.open();
  }

  override componentWillUnmount(): void {
    void this.props.entry.close();
  }

  override render(): ReactNode {
    const { entry, model } = this.props;
    const { error, isOpen, progress } = this.state;
    return (
      <Container
        className="openedConnection"
        role="region"
        aria-label={entry.caption}
        orientation={Orientation.TopDown}
        fixedScrollbars={false}
      >
        <header>
          <Icon src={dbTypeToIconMap.get(entry.details.dbType)} />
          <Label caption={entry.caption} data-tooltip="expand" />
          {isOpen && headerButton("Refresh", IconGlyph.Refresh, this.refresh)}
          {headerButton("Close", Assets.misc.closeIcon, this.close)}
        </header>
        {isOpen && <ConnectionTree ref={this.treeRef} entry={entry} model={model} />}
        {!isOpen && error === undefined && (
          <div className="opening">
            <ProgressIndicator linear indicatorHeight={2} />
            <Label caption={progress} />
          </div>
        )}
        {error !== undefined && (
          <div className="problem">
            <Message type={MessageType.Error}>{error}</Message>
            <Button caption="Try Again" isDefault onClick={() => void this.open()} />
            <Button caption="Edit Connection…" onClick={this.edit} />
          </div>
        )}
      </Container>
    );
  }

  private open = async (): Promise<void> => {
    const { entry, onClose } = this.props;
    this.setState({ isOpen: false, error: undefined, progress: undefined });
    try {
      const isOpen = await entry.initialize((news) => {
        if (typeof news === "string" && news) this.setState({ progress: news });
      });
      if (isOpen) {
        await openCurrentTables(entry);
        this.setState({ isOpen });
      } else {
        // The user has cancelled the password.
        onClose(entry);
      }
    } catch (error) {
      this.setState({ error: errorText(error) + connectionAdvice(error, entry.details) });
    }
  };

  private refresh = (): void => {
    // The session has gone when the backend was started again meanwhile.
    void (this.props.entry.backend.hasSession ? this.treeRef.current?.reload() : this.open());
  };

  private edit = (): void => {
    void requisitions.execute("editConnection", connectionFolderKey(this.props.entry.details));
    this.close();
  };

  private close = (): void => this.props.onClose(this.props.entry);
}

function headerButton(tooltip: string, icon: string | IconGlyph, onClick: () => void): ReactNode {
  return (
    <Button imageOnly aria-label={tooltip} data-tooltip={tooltip} onClick={onClick}>
      <Icon src={icon} data-tooltip="inherit" />
    </Button>
  );
}
