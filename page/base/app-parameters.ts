/** The parameters of the page address by name, with the ones that steer the whole page as flags. */
export class AppParameters extends Map<string, string> {
  /** The page runs inside the desktop host or was asked to behave so. */
  embedded = false;
  hideStatusBar = false;
  /** An automated run has placed its configuration in the page's global scope. */
  testsRunning = false;
  inDevelopment = false;
  fontSize?: number;
  editorFontSize?: number;
  subApp?: string;

  /** Takes over the parameters of an address; for a repeated name the last value holds. */
  read(search: string): void {
    for (const [name, value] of new URLSearchParams(search)) {
      this.set(name, value);
      readFlag[name]?.(this, value);
    }
  }
}

const readFlag: Record<string, (parameters: AppParameters, value: string) => void> = {
  app: (parameters) => {
    parameters.embedded = true;
  },
  subApp: (parameters, value) => {
    parameters.subApp = value;
    if (value === "migration") parameters.hideStatusBar = true;
  },
  inDevelopment: (parameters, value) => {
    parameters.inDevelopment = value !== "false";
  },
  fontSize: (parameters, value) => {
    parameters.fontSize = leadingInteger(value) ?? parameters.fontSize;
  },
  editorFontSize: (parameters, value) => {
    parameters.editorFontSize = leadingInteger(value) ?? parameters.editorFontSize;
  },
};

function leadingInteger(text: string): number | undefined {
  const value = Number.parseInt(text, 10);
  return Number.isNaN(value) ? undefined : value;
}

/** True when the page runs in the desktop host. */
export function isDesktopHost(): boolean {
  return typeof window !== "undefined" && window.hostBridge !== undefined;
}

/** True when the page can reach a backend through the desktop host or a test bridge. */
export function isDesktopBackend(): boolean {
  return isDesktopHost() || (typeof window !== "undefined" && window.backendBridge !== undefined);
}

export function hasNativeMenus(): boolean {
  if (!isDesktopHost()) return false;
  const bridge = window.hostBridge;
  return (
    typeof bridge?.showNativeMenu === "function" &&
    typeof bridge.setNativeMenuHandler === "function"
  );
}

export const appParameters = new AppParameters();

if (typeof window !== "undefined" && window.location) {
  appParameters.embedded = isDesktopHost();
  appParameters.read(window.location.search);
  appParameters.testsRunning = "testConfig" in window;
}

export function isEmbedded(): boolean {
  return appParameters.embedded;
}
