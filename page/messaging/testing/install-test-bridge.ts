import { installBridges, TestBackendBridge, TestHostBridge } from "./test-bridge";

// The first script of the page that `npm run dev` serves.
installBridges({ backendBridge: new TestBackendBridge(), hostBridge: new TestHostBridge() });
