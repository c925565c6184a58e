import { installBridges, TestBackendBridge, TestHostBridge } from "./test-bridge";

// The first script of the page that `npm run dev` serves.
// With "?classic" in its address the page is as in a browser of its own, without a desktop around it.
const isClassic = new URLSearchParams(window.location.search).has("classic");
installBridges({
  backendBridge: new TestBackendBridge(),
  ...(!isClassic && { hostBridge: new TestHostBridge() }),
});
