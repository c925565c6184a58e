import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { type CommandLineArguments, parseCommandLineArguments } from "./command-line";
import { hasCommunicationDebugger } from "./ostrash-runtime";

export const appName = "Ostra Davenloft";

/** What the host works with, settled once during start-up. */
export interface HostConfiguration {
  commandLine: CommandLineArguments;
  appFolder: string;
  /** Page and backend lie in the app folder itself; otherwise two folders above the host's code. */
  packaged: boolean;
  pageBuildFolder: string;
  adminPagesFile: string;
  shellRuntimeFolder?: string;
  hasCommunicationDebugger: boolean;
  hideMainWindow: boolean;
  userDataFolder: string;
  windowStateFile: string;
  recentFilesFile: string;
  logFile: string;
  shellUserConfigFolder: string;
  /** Set in development mode only: pages then come from this address, not from the app scheme. */
  developmentPageAddress?: string;
}

type Environment = Readonly<Record<string, string | undefined>>;

/**
 * Settles options, environment and layout. Which of the two wins differs from setting to setting.
 * `hostFolder` is the folder of the running host code.
 */
export function settleConfiguration(
  argv: readonly string[],
  environment: Environment,
  hostFolder: string,
): HostConfiguration {
  const commandLine = parseCommandLineArguments(argv);
  const appFolder = dirname(hostFolder);
  const packaged = ["frontend/build", "shell/bin"].every((path) =>
    existsSync(join(appFolder, path)),
  );
  const pageRoot = packaged ? appFolder : resolve(hostFolder, "../..");
  const runtime =
    commandLine["ostrash-runtime-dir"] ||
    environment.DESKTOP_OSTRASH_RUNTIME_DIR ||
    (packaged ? join(appFolder, "shell") : undefined);
  const shellRuntimeFolder = runtime && resolve(runtime);
  const userDataFolder = resolve(
    commandLine["desktop-user-data-dir"] || defaultUserDataFolder(process.platform, environment),
  );
  return {
    commandLine,
    appFolder,
    packaged,
    pageBuildFolder: join(pageRoot, "frontend", "build"),
    adminPagesFile: join(pageRoot, "frontend", "src", "data-models", "admin-pages.json"),
    shellRuntimeFolder,
    hasCommunicationDebugger: hasCommunicationDebugger(shellRuntimeFolder),
    hideMainWindow:
      commandLine["desktop-e2e-background"] === "true" ||
      ["1", "true"].includes(environment.DESKTOP_E2E_BACKGROUND ?? ""),
    userDataFolder,
    windowStateFile: join(userDataFolder, "window-state.json"),
    recentFilesFile: join(userDataFolder, "recent-files.json"),
    logFile: join(userDataFolder, `${appName}-desktop.log`),
    shellUserConfigFolder: join(userDataFolder, "ostrash"),
    developmentPageAddress: webAddress(
      environment.DESKTOP_RENDERER_URL || commandLine["renderer-url"],
    ),
  };
}

function webAddress(text: string | undefined) {
  if (!text) return undefined;
  if (/^https?:\/\//i.test(text) && URL.canParse(text)) return text;
  throw new Error(`The development page address is no web address: ${text}`);
}

function defaultUserDataFolder(platform: string, environment: Environment) {
  const home = homedir();
  const parent =
    platform === "win32"
      ? environment.APPDATA || join(home, "AppData", "Roaming")
      : platform === "darwin"
        ? join(home, "Library", "Application Support")
        : environment.XDG_CONFIG_HOME || join(home, ".config");
  return join(parent, appName);
}

export function resolveDesktopIconPath(appFolder: string, platform: string) {
  const [icon, picture] = ["ico", "png"].map((type) =>
    join(appFolder, "images", `app-icon.${type}`),
  );
  return platform === "win32" && existsSync(icon) ? icon : picture;
}

/** Where the pages find the backend's log and the migration projects. */
export function buildApplicationData({ shellUserConfigFolder }: HostConfiguration) {
  return {
    logPath: join(shellUserConfigFolder, "ostrash.log"),
    projectsPath: join(shellUserConfigFolder, "plugin_data", "gui_plugin", "migration"),
  };
}

/** A page's address from its path: on the development server, else on the app scheme. */
export function buildRendererUrl(
  { developmentPageAddress }: Pick<HostConfiguration, "developmentPageAddress">,
  pathAndSearch = "/",
) {
  return developmentPageAddress
    ? new URL(pathAndSearch, developmentPageAddress).href
    : `app://renderer${pathAndSearch}`;
}

export const pageEntries = {
  main: "/",
  fileViewer: "/index.html?view=fileViewer",
  migration: "/index.html?subApp=migration",
} as const;

/** A server administration page, as far as the Database menu shows it. */
export interface AdminPage {
  desktopCommandId: string;
  label: string;
}

/** The records of "admin-pages.json"; throws when the file is missing or holds something else. */
export function readAdminPages(file: string): AdminPage[] {
  const pages: unknown = JSON.parse(readFileSync(file, "utf8"));
  const isPage = (page: AdminPage) =>
    typeof page?.desktopCommandId === "string" && typeof page.label === "string";
  if (!Array.isArray(pages) || !pages.every(isPage)) {
    throw new Error("It must hold a list of records with desktopCommandId and label.");
  }
  return pages;
}
