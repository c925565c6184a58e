import { type ConnectionDetails, ShellPromptReplyType } from "../../../base";
import { ShellInteractiveInterface, ShellInterfaceDbConnection } from "../../../messaging";

/** Opens a connection just to see whether it works. False when the user gave no password. */
export async function testConnection(record: ConnectionDetails): Promise<boolean> {
  const test = new ConnectionTest();
  await test.testConnection(record);
  return !test.interactive.isCancelled;
}

/** A request that the user cancels ends without an error, as if it had succeeded. */
class Prompts extends ShellInteractiveInterface {
  isCancelled = false;

  override sendReply(...reply: Parameters<ShellInteractiveInterface["sendReply"]>): Promise<void> {
    this.isCancelled ||= reply[1] === ShellPromptReplyType.Cancel;
    return super.sendReply(...reply);
  }
}

class ConnectionTest extends ShellInterfaceDbConnection {
  override readonly interactive = new Prompts();
}
