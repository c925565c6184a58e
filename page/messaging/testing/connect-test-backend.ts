import { MessageScheduler } from "../message-scheduler";
import { requisitions } from "../requisition-hub";
import type { TestBackendAddress } from "./test-backend";
import { installBridges, TestBackendBridge, TestHostBridge } from "./test-bridge";

/**
 * Connects the page of a browser test to a backend of its own, with an empty configuration.
 *
 *     const { folder } = await connectTestBackend();
 *     await ShellInterface.core.createDatabaseFile(`${folder}/shop.sqlite3`);
 */
export async function connectTestBackend(): Promise<TestBackendAddress> {
  const backendBridge = new TestBackendBridge();
  installBridges({ backendBridge });
  MessageScheduler.get.disconnect();
  await MessageScheduler.get.connect();
  return backendBridge.address!;
}

/** Lets the page of a browser test believe that it runs in the desktop host. */
export function installTestHost(): TestHostBridge {
  const hostBridge = new TestHostBridge();
  installBridges({ hostBridge });
  requisitions.setRemoteTarget();
  return hostBridge;
}
