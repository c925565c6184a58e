import { Component, type ReactNode } from "react";
import type { End } from "../../../base";
import { SplitContainer } from "../../../controls";
import type { ConnectionPage } from "../../documents/open-document";
import { Chat } from "./chat";
import { ChatPanel } from "./chat-panel";

/** Shows the options of the chat beside a document, while the user wants to see them. */
export class WithChat extends Component<{ page: ConnectionPage; children: ReactNode }> {
  private readonly chat = Chat.of(this.props.page);
  private stopListening?: End;
  private wasOpen = this.chat.isOpen;

  override componentDidMount(): void {
    this.stopListening = this.chat.subscribe(() => {
      if (this.wasOpen === this.chat.isOpen) return;
      this.wasOpen = this.chat.isOpen;
      this.forceUpdate();
    });
  }

  override componentWillUnmount(): void {
    this.stopListening?.();
  }

  override render(): ReactNode {
    const { children, page } = this.props;
    const { isOpen, panelWidth } = this.chat;
    return (
      <div className="withChat">
        <SplitContainer
          className={isOpen ? "hasChat" : undefined}
          onPaneResized={(panes) => {
            const panel = panes.find(({ id }) => id === "chatOptions");
            if (panel) this.chat.panelWidth = panel.currentSize;
          }}
          panes={[
            {
              id: "chatDocument",
              minSize: 350,
              stretch: true,
              resizable: isOpen,
              content: children,
            },
            ...(isOpen
              ? [
                  {
                    id: "chatOptions",
                    minSize: 340,
                    initialSize: panelWidth,
                    snap: true,
                    content: <ChatPanel page={page} />,
                  },
                ]
              : []),
          ]}
        />
      </div>
    );
  }
}
