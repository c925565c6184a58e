/**
 * What this layer asks of the browser and hears from it, as far as it is used here: the names are
 * those of the browser's debugging protocol.
 */
export interface Calls {
  "Browser.close": Call;
  "Browser.getVersion": Call<object, { product: string }>;
  "Browser.getWindowForTarget": Call<object, { windowId: number; bounds: WindowBounds }>;
  "Browser.getWindowBounds": Call<{ windowId: number }, { bounds: WindowBounds }>;
  "Browser.setWindowBounds": Call<{ windowId: number; bounds: Partial<WindowBounds> }>;
  "Browser.setPermission": Call<{
    permission: { name: string };
    setting: "granted";
    origin: string;
  }>;
  "DOM.getFileInfo": Call<{ objectId: string }, { path: string }>;
  "Emulation.getScreenInfos": Call<object, { screenInfos: ScreenInfo[] }>;
  "Emulation.setDefaultBackgroundColorOverride": Call<{ color: Color }>;
  "Extensions.loadUnpacked": Call<{ path: string }, { id: string }>;
  "Fetch.continueRequest": Call<{ requestId: string }>;
  "Fetch.enable": Call<{ patterns: { urlPattern: string; resourceType?: string }[] }>;
  "Fetch.failRequest": Call<{ requestId: string; errorReason: "Aborted" | "Failed" }>;
  "Fetch.fulfillRequest": Call<{
    requestId: string;
    responseCode: number;
    responseHeaders: Header[];
    body: Uint8Array;
  }>;
  "Input.dispatchKeyEvent": Call<{
    type: "rawKeyDown" | "keyUp";
    key: string;
    code: string;
    modifiers: number;
    windowsVirtualKeyCode: number;
    commands?: string[];
  }>;
  "Page.addScriptToEvaluateOnNewDocument": Call<{ source: string; worldName?: string }>;
  "Page.bringToFront": Call;
  "Page.enable": Call;
  "Page.handleJavaScriptDialog": Call<{ accept: boolean }>;
  "Page.navigate": Call<{ url: string }, { errorText?: string; loaderId?: string }>;
  "Page.resetNavigationHistory": Call;
  "Runtime.addBinding": Call<{ name: string; executionContextName?: string }>;
  "Runtime.enable": Call;
  "Runtime.evaluate": Call<
    Evaluation,
    { result: { value?: unknown; objectId?: string }; exceptionDetails?: Failure }
  >;
  "Runtime.runIfWaitingForDebugger": Call;
  "Target.closeTarget": Call<{ targetId: string }>;
  "Target.createTarget": Call<{ url: string; newWindow: boolean }, { targetId: string }>;
  "Target.openDevTools": Call<{ targetId: string }, { targetId: string }>;
  "Target.setAutoAttach": Call<{
    autoAttach: boolean;
    waitForDebuggerOnStart: boolean;
    flatten: boolean;
    filter: { type?: string; exclude?: boolean }[];
  }>;
  "Target.setDiscoverTargets": Call<{ discover: boolean }>;
}

export interface Events {
  "Fetch.requestPaused": PausedRequest;
  "Page.frameDetached": { frameId: string };
  "Page.frameNavigated": { frame: { id: string; url: string } };
  "Page.frameRequestedNavigation": { frameId: string; url: string; disposition: string };
  "Page.frameStartedNavigating": { frameId: string; url: string };
  "Page.frameStoppedLoading": { frameId: string };
  "Page.javascriptDialogClosed": object;
  "Page.javascriptDialogOpening": { type: string; hasBrowserHandler: boolean };
  "Page.loadEventFired": object;
  "Page.navigatedWithinDocument": { frameId: string; url: string };
  "Page.windowOpen": { url: string };
  "Runtime.bindingCalled": { name: string; payload: string; executionContextId: number };
  "Runtime.consoleAPICalled": {
    type: string;
    args: { value?: unknown; description?: string }[];
    stackTrace?: { callFrames: { url: string; lineNumber: number }[] };
  };
  "Runtime.exceptionThrown": { exceptionDetails: Failure };
  "Runtime.executionContextCreated": { context: ScriptContext };
  "Runtime.executionContextDestroyed": { executionContextId: number };
  "Runtime.executionContextsCleared": object;
  "Target.attachedToTarget": { sessionId: string; targetInfo: TargetInfo };
  "Target.detachedFromTarget": { sessionId: string };
  "Target.targetCrashed": { targetId: string; status: string; errorCode: number };
}

interface Call<Params = object, Result = object> {
  params: Params;
  result: Result;
}

interface Evaluation {
  expression: string;
  uniqueContextId?: string;
  returnByValue?: boolean;
  awaitPromise?: boolean;
  silent?: boolean;
  userGesture?: boolean;
}

interface ScriptContext {
  id: number;
  uniqueId: string;
  origin: string;
  auxData?: { frameId: string };
}

interface Failure {
  text: string;
  url?: string;
  lineNumber: number;
  exception?: { description?: string };
}

interface ScreenInfo {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
}

interface Color {
  r: number;
  g: number;
  b: number;
}

interface Header {
  name: string;
  value: string;
}

export interface PausedRequest {
  requestId: string;
  request: { url: string; method: string; postDataEntries?: { bytes: Uint8Array }[] };
  frameId: string;
  resourceType: string;
  redirectedRequestId?: string;
}

export interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

export interface WindowBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: "normal" | "minimized" | "maximized" | "fullscreen";
}
