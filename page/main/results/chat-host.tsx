import type { ReactNode } from "react";
import { Assets, Button, Icon, Label } from "../../controls";
import { requisitions } from "../../messaging";
import "./panels.css";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    showChatOptions: undefined;
  }
}

export interface ChatHostProperties {
  answer?: string;
  info?: string;
  error?: string;
}

/** An answer of the chat. */
export function ChatHost({ answer, error, info }: ChatHostProperties): ReactNode {
  return (
    <div className="chatResultPanel">
      <div className="chatResultAreaContainer">
        <div className="chatResultTextContainer">
          <div className="scopeToolbar">
            <Button
              className="chatScopeBtn"
              imageOnly
              aria-label="Chat Options"
              data-tooltip="Chat Options"
              onClick={() => void requisitions.execute("showChatOptions")}
            >
              <Icon
                id="ChatOptionsIcon"
                src={Assets.tarnpool.chatOptionsIcon}
                data-tooltip="inherit"
              />
            </Button>
          </div>
          {answer && <Label className="chatResultText" wrap language="ansi" caption={answer} />}
        </div>
        {info && <Label className="chatResultInfo" wrap caption={info} />}
        {error && <Label className="chatResultError" wrap caption={error} />}
      </div>
    </div>
  );
}
