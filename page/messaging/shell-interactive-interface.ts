import { isShellPromptResult, type ShellPromptReplyType, SpecialRequest } from "../base";
import { type BackendRequest, MessageScheduler, type Outcome } from "./message-scheduler";
import { type ShellPrompt, ShellPromptHandler } from "./shell-prompt-handler";

/** Sends requests during which the backend may ask the user something, and the answers. */
export class ShellInteractiveInterface {
  async sendReply(requestId: string, type: ShellPromptReplyType, reply: string): Promise<void> {
    const parameters = { requestId, type, reply };
    const request = { requestType: SpecialRequest.PromptReply, parameters };
    await MessageScheduler.get.sendRequest(request, false);
  }

  /** As `sendRequest` of the scheduler, but prompts are shown instead of handed to `onData`. */
  sendInteractiveRequest(request: BackendRequest, useExecute = true): Promise<Outcome> {
    const { onData } = request;
    const interactive: BackendRequest = {
      ...request,
      onData: (reply, requestId) => {
        if (isShellPromptResult(reply.result)) {
          return ShellPromptHandler.handleShellPrompt(reply.result as ShellPrompt, requestId, this);
        }
        return onData ? onData(reply, requestId) : false;
      },
    };
    return MessageScheduler.get.sendRequest(interactive, useExecute);
  }
}
